/*
 * Lays out the full Sleek sidebar: home link and close control, search button, scrolling page
 * groups, status rows and account menu. It reads the path, the closed groups and the unread count
 * from hooks and passes them down to the groups, while its parent decides how the sidebar is shown
 * and what closing it means.
 */
import { PanelLeftClose, X } from "lucide-react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Logo } from "#ui/display/logo.tsx";
import { Wordmark } from "#ui/display/wordmark.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { AccountMenu } from "../account-menu.tsx";
import { CompareButton } from "../compare/compare-tray.tsx";
import { FrameFooter } from "../frame-footer.tsx";
import { KeyCombo } from "../keyboard/key-combo.tsx";
import { useRovingFocus } from "../keyboard/use-roving-focus.ts";
import { currentCatalogPage } from "../navigation/catalog.ts";
import { FADING_LIST_STYLE, useScrollToCurrentRow } from "../navigation/sidebar-list.ts";
import { useUnreadNotificationCount } from "../notification-bell.tsx";
import { SearchButton } from "../search-button.tsx";
import { ThemeSwitch } from "../theme-switch.tsx";
import { SLEEK_NAV_GROUPS } from "./nav-groups.ts";
import { SidebarGroup } from "./sidebar-group.tsx";
import { useSleekNavClosed } from "./sidebar-state.ts";

interface SidebarPanelProps {
  /**
   * “inline” gets a collapse button that calls `onCollapse`; “float” and “drawer” get a cross that
   * calls `onClose`. A drawer also has another label for the cross and no key hint in the search
   * button.
   */
  mode: "inline" | "float" | "drawer";
  openShortcuts: () => void;
  onCollapse?: () => void;
  onClose?: () => void;
  /**
   * Runs on a click on the home link or a page row, for a parent that wants to close the sidebar
   * then.
   */
  onNavigate?: () => void;
}

/** The expanded sidebar, which shows the names of the pages. */
export function SidebarPanel({ mode, openShortcuts, onCollapse, onClose, onNavigate }: SidebarPanelProps) {
  // Undefined when the path has no catalog page. Then no row is marked, and no group is forced
  // open.
  const currentHref = currentCatalogPage(usePathname())?.href;
  // One ref serves both the roving focus and the scrolling to the current row. It covers just the
  // groups, not the search button or the footer.
  const list = useRovingFocus<HTMLDivElement>();
  // Groups are known by their label here, so labels must be unique, and renaming one drops the
  // user's choice for it.
  const [closedGroups, setGroupOpen] = useSleekNavClosed();
  const unreadCount = useUnreadNotificationCount();
  useScrollToCurrentRow(list, currentHref);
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
      <div ref={list} className={mergeClasses(FADING_LIST_STYLE, "px-2.5 pt-1 pb-4")}>
        {SLEEK_NAV_GROUPS.map((group) => (
          <SidebarGroup
            key={group.label}
            group={group}
            currentHref={currentHref}
            closed={closedGroups.includes(group.label)}
            onToggle={(open) => setGroupOpen(group.label, open)}
            onNavigate={onNavigate}
            unreadCount={unreadCount}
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

/**
 * Sits below the scrolling list and doesn't shrink, so the status and the shortcuts button keep
 * their place however long the list gets.
 */
const SidebarFooter = ({ openShortcuts }: { openShortcuts: () => void }) => (
  <footer role="group" aria-label="Status" className="grid shrink-0 gap-1.5 border-rule border-t px-3 py-2">
    <div className="flex min-h-[1lh] items-center justify-between gap-2 text-label">
      <CompareButton />
      <FrameFooter placement="sleek-panel" />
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
