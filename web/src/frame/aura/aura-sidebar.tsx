/*
 * Builds the Aura frame's sidebar: the home link, the workspace menu, the groups of page links and
 * the footer. The path gives the current page, which decides the highlighted row, a group that is
 * open by default and the row to scroll to. The parent's collapsed prop chooses the narrow or the
 * wide form, while the toggle buttons write the stored choice, so a click shows once the parent
 * passes the new value down. Elements marked data-roving-item are stops for the arrow keys, which
 * useRovingFocus handles from the root element.
 */
import { ChevronsLeft, ChevronsRight } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Logo } from "#ui/display/logo.tsx";
import { Wordmark } from "#ui/display/wordmark.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { FrameFooter } from "../frame-footer.tsx";
import { KeyCombo } from "../keyboard/key-combo.tsx";
import { formatKeyCombo } from "../keyboard/keys.ts";
import { useRovingFocus } from "../keyboard/use-roving-focus.ts";
import {
  ACCOUNT_PAGES,
  CATALOG_PAGES,
  type CatalogPage,
  currentCatalogPage,
  INBOX_PAGES,
  PAGE_AREAS,
  pageGroupLabel,
} from "../navigation/catalog.ts";
import { usePinnedPages } from "../navigation/recent-pages.ts";
import { FADING_LIST_STYLE, toggleWithFocus, useScrollToCurrentRow } from "../navigation/sidebar-list.ts";
import { AuraNavGroup, AuraNavRow } from "./nav-list.tsx";
import { useAuraSidebarCollapsed, useOpenGroups } from "./sidebar-state.ts";
import { WorkspaceSwitcher } from "./workspace-switcher.tsx";

/**
 * These must equal the labels passed to renderGroup below, or the groups start closed.
 */
const INITIALLY_OPEN_GROUPS = ["Inbox & saved", "Pinned"];

interface AuraSidebarProps {
  collapsed?: boolean;
  /**
   * Runs on a click on the home link or on a page's link, but not when a group is toggled or a
   * page is pinned.
   */
  onNavigate?: () => void;
  openShortcuts: () => void;
}

export function AuraSidebar({ collapsed = false, onNavigate, openShortcuts }: AuraSidebarProps) {
  const currentPage = currentCatalogPage(usePathname());
  const sidebar = useRovingFocus<HTMLDivElement>();
  const [, setCollapsed] = useAuraSidebarCollapsed();
  const [openGroups, setGroupOpen] = useOpenGroups();
  const [pinnedHrefs, togglePin] = usePinnedPages();

  const list = useRef<HTMLDivElement>(null);
  useScrollToCurrentRow(list, currentPage?.href);
  // The pressed toggle button is removed when the form changes, and the other one appears
  // elsewhere. The change therefore goes through toggleWithFocus with the root element instead of
  // calling the setter directly.
  const updateCollapsed = (next: boolean) => toggleWithFocus(sidebar.current, () => setCollapsed(next));

  // Going from the hrefs to the pages keeps the order of the pins. A saved href that matches no
  // catalog page is dropped here, but stays in pinnedHrefs.
  const pinnedPages = pinnedHrefs
    .map((pinnedHref) => CATALOG_PAGES.find(({ href }) => href === pinnedHref))
    .filter((page) => page !== undefined);
  const currentGroup = currentPage && pageGroupLabel.get(currentPage.href);

  // This is a plain function because a component defined here would be a new type on each render,
  // so React would remount the rows and lose their focus. A row is active by object identity, so
  // the lists must hold the same page objects that currentCatalogPage returns.
  function renderGroup(label: string, pages: CatalogPage[], { canPin = true } = {}) {
    // A saved choice comes first, and ?? lets a saved false through. With nothing saved on
    // /settings/account, Account is open as the current group and "Inbox & saved" as an initial
    // one. The toggle saves the opposite of what is shown, even if that was a default.
    const isOpen = openGroups[label] ?? (label === currentGroup || INITIALLY_OPEN_GROUPS.includes(label));
    return (
      <AuraNavGroup
        key={label}
        label={label}
        collapsed={collapsed}
        open={isOpen}
        onToggle={() => setGroupOpen(label, !isOpen)}
      >
        {pages.map((page) => (
          <AuraNavRow
            key={page.href}
            page={page}
            active={page === currentPage}
            collapsed={collapsed}
            onNavigate={onNavigate}
            pinned={pinnedHrefs.includes(page.href)}
            onPin={canPin ? togglePin : undefined}
          />
        ))}
      </AuraNavGroup>
    );
  }

  // The wide form has its toggle beside the logo, the narrow form above the list. The Pinned group
  // is left out while it would be empty, and the Account pages get no pin buttons.
  return (
    <div ref={sidebar} className="flex h-full flex-col">
      <div
        className={mergeClasses(
          "flex h-14 shrink-0 items-center",
          collapsed ? "justify-center" : "justify-between pr-2.5 pl-4",
        )}
      >
        <Link
          href="/"
          aria-label="Zanquill home"
          data-roving-item=""
          onClick={onNavigate}
          className="flex items-center gap-2.5 rounded-ctl"
        >
          <Logo title={null} />
          {!collapsed && <Wordmark />}
        </Link>
        {!collapsed && (
          <ToggleButton label="Collapse the sidebar" onClick={() => updateCollapsed(true)}>
            <ChevronsLeft aria-hidden="true" />
          </ToggleButton>
        )}
      </div>
      <div className="shrink-0 px-2.5 pb-2">
        <WorkspaceSwitcher collapsed={collapsed} />
      </div>
      <nav aria-label="Main" className="flex min-h-0 flex-1 flex-col">
        {collapsed && (
          <ToggleButton label="Expand the sidebar" onClick={() => updateCollapsed(false)}>
            <ChevronsRight aria-hidden="true" />
          </ToggleButton>
        )}
        <div
          ref={list}
          className={mergeClasses(
            FADING_LIST_STYLE,
            "flex flex-col px-2.5 pt-1 pb-5",
            collapsed ? "gap-1" : "gap-2.5",
          )}
        >
          {renderGroup("Inbox & saved", INBOX_PAGES)}
          {pinnedPages.length > 0 && renderGroup("Pinned", pinnedPages)}
          {PAGE_AREAS.map(({ label, items }) => renderGroup(label, items))}
          {renderGroup("Account", ACCOUNT_PAGES, { canPin: false })}
        </div>
      </nav>
      <div className="grid shrink-0 gap-1 border-rule border-t p-2.5">
        {!collapsed && (
          <button
            type="button"
            data-roving-item=""
            onClick={openShortcuts}
            className="flex h-8 items-center justify-between rounded-ctl px-2.5 text-control text-ink-2 transition-colors hover:bg-hover hover:text-ink"
          >
            Keyboard shortcuts
            <KeyCombo combo="?" />
          </button>
        )}
        <div className={mergeClasses("min-h-[1lh] text-label", !collapsed && "px-2.5")}>
          <FrameFooter placement={collapsed ? "aura-rail" : "aura-foot"} />
        </div>
      </div>
    </div>
  );
}

interface ToggleButtonProps {
  label: string;
  onClick: () => void;
  children: ReactNode;
}

/**
 * The button shows just an icon, so the text with the key combination serves as both its
 * accessible name and its tooltip. Below the lg breakpoint, CSS hides it.
 */
function ToggleButton({ label, onClick, children }: ToggleButtonProps) {
  const text = `${label} (${formatKeyCombo("mod+B")})`;
  return (
    <Button
      variant="plain"
      size="icon"
      data-roving-item=""
      data-sidebar-toggle=""
      aria-label={text}
      title={text}
      onClick={onClick}
      className="shrink-0 self-center max-lg:hidden"
    >
      {children}
    </Button>
  );
}
