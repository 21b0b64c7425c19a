import { ChevronDown, PanelLeftClose, X } from "lucide-react";
import { usePathname } from "#core/session/router-hooks.ts";
import { CountBadge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { Link } from "#ui/link.tsx";
import { Logo, Wordmark } from "#ui/logo.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { AccountMenu } from "../account-menu.tsx";
import { type CatalogPage, currentCatalogPage } from "../catalog.ts";
import { CompareButton } from "../compare/compare-tray.tsx";
import { FrameFooter } from "../frame-footer.tsx";
import { KeyCombo } from "../key-combo.tsx";
import { useUnreadNotificationCount } from "../notification-bell.tsx";
import { useRovingFocus } from "../roving-focus.ts";
import { SearchButton } from "../search-button.tsx";
import { FADING_LIST, useCurrentRowInView } from "../sidebar-list.ts";
import { ThemeSwitch } from "../theme-switch.tsx";
import { type NavGroup, SLEEK_NAV_GROUPS } from "./nav-groups.ts";
import { useSleekNavClosed } from "./sidebar-state.ts";

interface SidebarPanelProps {
  mode: "inline" | "float" | "drawer";
  openShortcuts: () => void;
  onCollapse?: () => void;
  onClose?: () => void;
  onNavigate?: () => void;
}

/** The sidebar with every page by name. */
export function SidebarPanel({ mode, openShortcuts, onCollapse, onClose, onNavigate }: SidebarPanelProps) {
  const currentHref = currentCatalogPage(usePathname())?.href;
  const list = useRovingFocus<HTMLDivElement>();
  const [closed, toggleGroup] = useSleekNavClosed();
  const unread = useUnreadNotificationCount();
  useCurrentRowInView(list, currentHref);
  return (
    <div className="flex h-full flex-col">
      <div className="flex h-14 shrink-0 items-center justify-between pr-2 pl-3.5">
        <Link
          href="/"
          aria-label="Zanquill home"
          onClick={onNavigate}
          className="flex items-center gap-2.5 rounded-ctl"
        >
          <Logo title={null} className="size-7" />
          <Wordmark />
        </Link>
        {mode === "inline" ? (
          <Button
            variant="plain"
            size="icon-sm"
            aria-label="Collapse the sidebar"
            title="Collapse the sidebar"
            data-sidebar-toggle=""
            onClick={onCollapse}
          >
            <PanelLeftClose aria-hidden="true" />
          </Button>
        ) : (
          <Button
            variant="plain"
            size="icon-sm"
            aria-label={mode === "drawer" ? "Close navigation" : "Close the sidebar"}
            title="Close (Esc)"
            onClick={onClose}
          >
            <X aria-hidden="true" />
          </Button>
        )}
      </div>
      <SearchButton showKey={mode !== "drawer"} className="mx-2.5 mb-1.5 shrink-0" />
      <div ref={list} className={mergeClasses(FADING_LIST, "px-2.5 pt-1 pb-4")}>
        {SLEEK_NAV_GROUPS.map((group) => (
          <SidebarGroup
            key={group.label}
            group={group}
            currentHref={currentHref}
            closed={closed.includes(group.label)}
            onToggle={(open) => toggleGroup(group.label, open)}
            onNavigate={onNavigate}
            unread={unread}
          />
        ))}
      </div>
      <SidebarFooter openShortcuts={openShortcuts} />
      <div className="shrink-0 border-rule border-t p-1.5">
        <AccountMenu variant="row" />
      </div>
    </div>
  );
}

interface SidebarGroupProps {
  group: NavGroup;
  currentHref: string | undefined;
  closed: boolean;
  onToggle: (open: boolean) => void;
  onNavigate?: () => void;
  unread: number | null;
}

export function SidebarGroup({
  group: { label, summary, items },
  currentHref,
  closed,
  onToggle,
  onNavigate,
  unread,
}: SidebarGroupProps) {
  const holdsCurrent = items.some(({ href }) => href === currentHref);
  const isOpen = holdsCurrent || !closed;
  const listId = `sk-group-${label.replace(/\W+/g, "-").toLowerCase()}`;
  return (
    <nav aria-label={`${label} pages`} className="not-first:mt-2.5">
      <button
        type="button"
        data-roving-item=""
        aria-expanded={isOpen}
        aria-controls={listId}
        aria-disabled={holdsCurrent || undefined}
        title={holdsCurrent ? `${summary} (holds the page you are on)` : summary}
        onClick={() => holdsCurrent || onToggle(!isOpen)}
        className="group/head flex h-6.5 w-full items-center justify-between rounded-ctl px-2 font-medium text-ink-3 text-label transition-colors not-aria-disabled:hover:text-ink"
      >
        <span className="truncate">{label}</span>
        <ChevronDown
          aria-hidden="true"
          className={mergeClasses(
            "size-3.5 opacity-0 transition-[rotate,opacity] group-hover/head:opacity-100 group-focus-visible/head:opacity-100",
            !isOpen && "-rotate-90 opacity-100",
            holdsCurrent && "invisible",
          )}
        />
      </button>
      <ul id={listId} hidden={!isOpen} className="grid gap-px">
        {items.map((page) => (
          <li key={page.href}>
            <SidebarRow
              page={page}
              active={page.href === currentHref}
              count={page.href === "/notifications" ? unread : null}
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
    {Boolean(count) && <CountBadge unread count={count! > 99 ? "99+" : count} className="ml-auto" />}
  </Link>
);

const SidebarFooter = ({ openShortcuts }: { openShortcuts: () => void }) => (
  <footer role="group" aria-label="Status" className="grid shrink-0 gap-1.5 border-rule border-t px-3 py-2">
    <div className="flex items-center justify-between gap-2 empty:hidden">
      <CompareButton />
      <FrameFooter layout="tide" />
    </div>
    <div className="flex items-center justify-between gap-2">
      <ThemeSwitch />
      <button
        type="button"
        title="Keyboard shortcuts (?)"
        aria-label="Keyboard shortcuts"
        onClick={openShortcuts}
        className="flex h-7 items-center gap-1.5 rounded-ctl px-1.5 text-ink-3 text-label transition-colors hover:text-ink"
      >
        Shortcuts
        <KeyCombo combo="?" />
      </button>
    </div>
  </footer>
);
