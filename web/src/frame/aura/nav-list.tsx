/*
 * Draws the sidebar's groups and page rows in a wide and a narrow form. Both components keep no
 * state: the parent passes in what is open, active and pinned, and gets clicks back through
 * callbacks. The data-roving attributes mark the elements that the arrow keys move between, so
 * they must stay on the focusable elements and their row.
 */
import { Bookmark, ChevronDown } from "lucide-react";
import type { ReactNode } from "react";
import { Link } from "#ui/controls/link.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import type { CatalogPage } from "../navigation/catalog.ts";
import { SidebarTip } from "../navigation/sidebar-tip.tsx";

interface AuraNavGroupProps {
  label: string;
  collapsed: boolean;
  /**
   * Has an effect in the wide form only. The narrow form has no heading to click, so it shows its
   * rows even if the group is closed.
   */
  open: boolean;
  onToggle: () => void;
  children: ReactNode;
}

/**
 * A closed group doesn't render its rows at all, so neither the Tab key nor the arrow keys can
 * land on a hidden link. In the narrow form, a line separates the groups in place of the headings.
 */
export const AuraNavGroup = ({ label, collapsed, open, onToggle, children }: AuraNavGroupProps) =>
  collapsed ? (
    <div className="grid shrink-0 justify-items-center gap-0.5 border-rule not-first:border-t not-first:pt-1">
      {children}
    </div>
  ) : (
    <div className="grid shrink-0 gap-px">
      <button
        type="button"
        data-roving-item=""
        title={label}
        aria-expanded={open}
        onClick={onToggle}
        className="flex h-8 items-center justify-between rounded-ctl px-2.5 font-semibold text-ink-3 text-label transition-colors hover:text-ink"
      >
        <span className="truncate">{label}</span>
        <ChevronDown
          aria-hidden="true"
          className={mergeClasses("size-4 shrink-0 transition-[rotate]", !open && "-rotate-90")}
        />
      </button>
      {open && children}
    </div>
  );

interface AuraNavRowProps {
  page: CatalogPage;
  active: boolean;
  collapsed: boolean;
  onNavigate?: () => void;
  pinned: boolean;
  /**
   * Receives the page's href for pinning and unpinning alike. Without it, the row has no pin
   * button.
   */
  onPin?: (href: string) => void;
}

export function AuraNavRow({ page, active, collapsed, onNavigate, pinned, onPin }: AuraNavRowProps) {
  const { href, label, icon: Icon, child } = page;
  // Both forms share this link. The narrow one leaves out the visible label and its icon is hidden
  // from assistive technology, so aria-label has to name it. In the wide form, the right padding
  // keeps a long label clear of the pin button.
  const link = (
    <Link
      href={href}
      onClick={onNavigate}
      data-roving-item=""
      aria-current={active ? "page" : undefined}
      aria-label={collapsed ? label : undefined}
      className={mergeClasses(
        "group/link flex min-w-0 items-center gap-2.5 rounded-ctl text-ink-2 transition-colors hover:text-ink aria-[current=page]:font-semibold aria-[current=page]:text-ink",
        !collapsed && "h-9 flex-1 pr-9 pl-1.5 text-body hover:bg-hover aria-[current=page]:bg-row-on",
        !collapsed && child && "h-8 pl-6 text-control",
      )}
    >
      <span
        className={mergeClasses(
          "grid shrink-0 place-items-center rounded-[calc(var(--round-ctl)-2px)] transition-colors",
          collapsed
            ? "size-9 group-hover/link:bg-hover group-aria-[current=page]/link:bg-row-on"
            : "size-6.5",
          active && "text-accent-text",
        )}
      >
        <Icon aria-hidden="true" strokeWidth={1.75} className="size-4.5" />
      </span>
      {!collapsed && <span className="truncate">{label}</span>}
    </Link>
  );

  // The narrow form ends here, so pages can't be pinned or unpinned from it.
  if (collapsed) return <SidebarTip text={label}>{link}</SidebarTip>;
  // The pin button sits beside the link, not inside it, so that a click on it doesn't open the
  // page. It is transparent rather than removed until the row is hovered or the button has visible
  // focus, which keeps it reachable with the keyboard.
  return (
    <div data-roving-row="" className="group/row relative flex">
      {link}
      {onPin && (
        <button
          type="button"
          data-roving-secondary=""
          aria-label={`${pinned ? "Unpin" : "Pin"} ${label}`}
          title={pinned ? "Unpin" : "Pin to the top"}
          onClick={() => onPin(href)}
          className="absolute inset-y-1.5 right-1.5 grid w-6 place-items-center rounded-tag text-ink-3 opacity-0 transition-[opacity,color] hover:text-ink focus-visible:opacity-100 group-hover/row:opacity-100"
        >
          <Bookmark aria-hidden="true" className={mergeClasses("size-3.5", pinned && "fill-current")} />
        </button>
      )}
    </div>
  );
}
