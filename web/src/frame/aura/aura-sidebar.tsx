import { Bookmark, ChevronDown, ChevronsLeft, ChevronsRight } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { usePathname } from "#core/session/router-hooks.ts";
import { Button } from "#ui/button.tsx";
import { Link } from "#ui/link.tsx";
import { Logo, Wordmark } from "#ui/logo.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/tooltip.tsx";
import {
  ACCOUNT_PAGES,
  CATALOG_PAGES,
  type CatalogPage,
  currentCatalogPage,
  INBOX_PAGES,
  PAGE_AREAS,
  pageGroupLabel,
} from "../catalog.ts";
import { FrameFooter } from "../frame-footer.tsx";
import { KeyCombo } from "../key-combo.tsx";
import { formatKeyCombo } from "../keys.ts";
import { usePinnedPages } from "../recent-pages.ts";
import { useRovingFocus } from "../roving-focus.ts";
import { FADING_LIST, foldWithFocus, useCurrentRowInView } from "../sidebar-list.ts";
import { useAuraSidebarCollapsed, useOpenGroups } from "./sidebar-state.ts";
import { WorkspaceSwitcher } from "./workspace-switcher.tsx";

const ALWAYS_OPEN_AT_FIRST = ["Inbox & saved", "Pinned"];

interface AuraSidebarProps {
  collapsed?: boolean;
  onNavigate?: () => void;
  openShortcuts: () => void;
}

export function AuraSidebar({ collapsed = false, onNavigate, openShortcuts }: AuraSidebarProps) {
  const current = currentCatalogPage(usePathname());
  const sidebar = useRovingFocus<HTMLDivElement>();
  const [, setCollapsed] = useAuraSidebarCollapsed();
  const [openGroups, setOpen] = useOpenGroups();
  const [pinned, togglePin] = usePinnedPages();

  const list = useRef<HTMLDivElement>(null);
  useCurrentRowInView(list, current?.href);
  const fold = (next: boolean) => foldWithFocus(sidebar.current, () => setCollapsed(next));

  const pinnedPages = pinned.flatMap((pin) => CATALOG_PAGES.find(({ href }) => href === pin) ?? []);
  const currentGroup = current && pageGroupLabel.get(current.href);

  function group(label: string, pages: CatalogPage[], canPin = true) {
    const isOpen = openGroups[label] ?? (label === currentGroup || ALWAYS_OPEN_AT_FIRST.includes(label));
    return (
      <AuraNavGroup
        key={label}
        label={label}
        collapsed={collapsed}
        open={isOpen}
        onToggle={() => setOpen(label, !isOpen)}
      >
        {pages.map((page) => (
          <AuraNavRow
            key={page.href}
            page={page}
            active={page === current}
            collapsed={collapsed}
            onNavigate={onNavigate}
            pinned={pinned.includes(page.href)}
            onPin={canPin ? togglePin : undefined}
          />
        ))}
      </AuraNavGroup>
    );
  }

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
          <ToggleButton label="Collapse the sidebar" onClick={() => fold(true)}>
            <ChevronsLeft aria-hidden="true" />
          </ToggleButton>
        )}
      </div>
      <div className="shrink-0 px-2.5 pb-2">
        <WorkspaceSwitcher collapsed={collapsed} />
      </div>
      <nav aria-label="Main" className="flex min-h-0 flex-1 flex-col">
        {collapsed && (
          <ToggleButton label="Expand the sidebar" onClick={() => fold(false)}>
            <ChevronsRight aria-hidden="true" />
          </ToggleButton>
        )}
        <div
          ref={list}
          className={mergeClasses(
            FADING_LIST,
            "flex flex-col px-2.5 pt-1 pb-5",
            collapsed ? "gap-1" : "gap-2.5",
          )}
        >
          {group("Inbox & saved", INBOX_PAGES)}
          {pinnedPages.length > 0 && group("Pinned", pinnedPages)}
          {PAGE_AREAS.map(({ label, items }) => group(label, items))}
          {group("Account", ACCOUNT_PAGES, false)}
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
        <div className={mergeClasses("empty:hidden", !collapsed && "px-2.5")}>
          <FrameFooter layout="aura" compact={collapsed || undefined} />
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

interface AuraNavGroupProps {
  label: string;
  collapsed: boolean;
  open: boolean;
  onToggle: () => void;
  children: ReactNode;
}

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
  onPin?: (href: string) => void;
}

export function AuraNavRow({ page, active, collapsed, onNavigate, pinned, onPin }: AuraNavRowProps) {
  const { href, label, icon: Icon, child } = page;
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

  if (collapsed)
    return (
      <Tooltip>
        <TooltipTrigger asChild>{link}</TooltipTrigger>
        <TooltipContent side="right">{label}</TooltipContent>
      </Tooltip>
    );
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
