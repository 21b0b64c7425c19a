/*
 * Shows one group of the sidebar as a heading that folds a list of page links. The parent owns the
 * closed state, and the group asks for a change through `onToggle`. The group with the current
 * page stays open whatever that state says.
 */
import { ChevronDown } from "lucide-react";
import { Link } from "#ui/controls/link.tsx";
import { CountBadge } from "#ui/display/badge.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import type { CatalogPage } from "../navigation/catalog.ts";
import type { NavGroup } from "./nav-groups.ts";

interface SidebarGroupProps {
  group: NavGroup;
  currentHref: string | undefined;
  /**
   * The user's own choice. Visiting a page in the group doesn't change it, so a closed group folds
   * again when the current page moves elsewhere.
   */
  closed: boolean;
  /**
   * Receives the wanted state, not the present one.
   */
  onToggle: (open: boolean) => void;
  onNavigate?: () => void;
  /**
   * Handed to every group, though only the `/notifications` row shows it.
   */
  unreadCount: number | null;
}

export function SidebarGroup({
  group: { label, summary, items },
  currentHref,
  closed,
  onToggle,
  onNavigate,
  unreadCount,
}: SidebarGroupProps) {
  // While this holds, a click on the heading does nothing. The button is marked `aria-disabled`
  // instead of `disabled`, so it can still take the focus.
  const hasCurrentPage = items.some(({ href }) => href === currentHref);
  const isOpen = hasCurrentPage || !closed;
  // Ties the button to its list. “Workspace” becomes `sk-group-workspace`, and a run of spaces or
  // punctuation becomes one hyphen, so labels must differ in more than that or their case.
  const listId = `sk-group-${label.replace(/\W+/g, "-").toLowerCase()}`;
  return (
    <nav aria-label={`${label} pages`} className="not-first:mt-2.5">
      <button
        type="button"
        data-roving-item=""
        aria-expanded={isOpen}
        aria-controls={listId}
        aria-disabled={hasCurrentPage || undefined}
        title={hasCurrentPage ? `${summary} (holds the page you are on)` : summary}
        onClick={() => hasCurrentPage || onToggle(!isOpen)}
        className="group/head flex h-6.5 w-full items-center justify-between rounded-ctl px-2 font-medium text-ink-3 text-label transition-colors not-aria-disabled:hover:text-ink"
      >
        <span className="truncate">{label}</span>
        <ChevronDown
          aria-hidden="true"
          className={mergeClasses(
            "size-3.5 opacity-0 transition-[rotate,opacity] group-hover/head:opacity-100 group-focus-visible/head:opacity-100",
            !isOpen && "-rotate-90 opacity-100",
            hasCurrentPage && "invisible",
          )}
        />
      </button>
      <ul id={listId} hidden={!isOpen} className="grid gap-px">
        {items.map((page) => (
          <li key={page.href}>
            <SidebarRow
              page={page}
              active={page.href === currentHref}
              count={page.href === "/notifications" ? unreadCount : null}
              onNavigate={onNavigate}
            />
          </li>
        ))}
      </ul>
    </nav>
  );
}

interface SidebarRowProps {
  page: CatalogPage;
  active: boolean;
  /**
   * Null and 0 both show no badge. From 100 on, the badge reads “99+”, while the `aria-label`
   * keeps the exact number.
   */
  count: number | null;
  onNavigate?: () => void;
}

export const SidebarRow = ({ page, active, count, onNavigate }: SidebarRowProps) => (
  <Link
    href={page.href}
    title={page.description}
    onClick={onNavigate}
    data-roving-item=""
    aria-current={active ? "page" : undefined}
    aria-label={count ? `${page.label}, ${count} unread` : undefined}
    className={mergeClasses(
      "flex h-7.5 items-center gap-2.5 rounded-ctl px-2 text-control text-ink-2 transition-colors hover:bg-hover hover:text-ink",
      "aria-[current=page]:bg-row-on aria-[current=page]:font-medium aria-[current=page]:text-ink",
      page.child && "pl-[1.625rem]",
    )}
  >
    <page.icon aria-hidden="true" strokeWidth={1.75} className="size-4 shrink-0" />
    <span className="truncate">{page.label}</span>
    {Boolean(count) && " "}
    {Boolean(count) && <CountBadge unread count={count! > 99 ? "99+" : count} className="ml-auto" />}
  </Link>
);
