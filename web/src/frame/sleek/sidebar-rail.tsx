/*
 * Renders the collapsed sidebar as a column with a home link, icon buttons, the page links by
 * group and a footer. The current path is turned into the href of a catalog page, which decides
 * both the link marked as current and where the list scrolls. The rail keeps no open or collapsed
 * state: clicks go up through the callbacks, and isFloating comes back down only to be announced
 * on the expand button.
 */
import { Keyboard, PanelLeftOpen, Search } from "lucide-react";
import type { ComponentProps } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Logo } from "#ui/display/logo.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { AccountMenu } from "../account-menu.tsx";
import { useCommandPalette } from "../command-palette/command-palette.tsx";
import { FrameFooter } from "../frame-footer.tsx";
import { formatKeyCombo } from "../keyboard/keys.ts";
import { useRovingFocus } from "../keyboard/use-roving-focus.ts";
import { currentCatalogPage } from "../navigation/catalog.ts";
import { FADING_LIST_STYLE, useScrollToCurrentRow } from "../navigation/sidebar-list.ts";
import { SidebarTip } from "../navigation/sidebar-tip.tsx";
import { useUnreadNotificationCount } from "../notification-bell.tsx";
import { SLEEK_NAV_GROUPS } from "./nav-groups.ts";

/**
 * Takes the native button attributes too, so that callers can add ARIA state, data attributes and
 * click handlers.
 */
interface RailButtonProps extends ComponentProps<"button"> {
  /**
   * The accessible name. It is required because the button shows nothing but an icon.
   */
  label: string;
  /**
   * The text of the tooltip, if it should differ from the label, for example to mention a
   * shortcut.
   */
  tip?: string;
}

/**
 * Without a tip, the tooltip repeats the label. The other attributes are spread last, so an
 * aria-label or size passed by a caller would replace the one set here.
 */
const RailButton = ({ label, tip = label, ...attributes }: RailButtonProps) => (
  <SidebarTip text={tip}>
    <Button variant="plain" size="icon" aria-label={label} {...attributes} />
  </SidebarTip>
);

interface SidebarRailProps {
  /** Called with the clicked button, so that the focus can return to it later. */
  onExpand: (opener: HTMLElement) => void;
  /**
   * Whether the floating panel is open. The rail stays mounted beside it, and its expand button
   * refers to the panel by the id "sleek-sidebar".
   */
  isFloating: boolean;
  openShortcuts: () => void;
}

/** The collapsed sidebar, which only shows icons. */
export function SidebarRail({ onExpand, isFloating, openShortcuts }: SidebarRailProps) {
  // Undefined if the path belongs to no catalog page. No link is marked as current then.
  const currentHref = currentCatalogPage(usePathname())?.href;
  // The same ref serves the roving focus and the scrolling, so it has to stay on the nav element
  // that contains the links.
  const pageList = useRovingFocus<HTMLElement>();
  useScrollToCurrentRow(pageList, currentHref);
  const palette = useCommandPalette();
  const unreadCount = useUnreadNotificationCount();
  return (
    <div className="flex h-full flex-col items-center">
      <Link
        href="/"
        aria-label="Zanquill home"
        title="Zanquill"
        className="flex h-14 shrink-0 items-center rounded-ctl"
      >
        <Logo title={null} className="size-7" />
      </Link>
      <RailButton
        label="Expand the sidebar"
        aria-expanded={isFloating}
        aria-controls="sleek-sidebar"
        data-sidebar-toggle=""
        onClick={(event) => onExpand(event.currentTarget)}
      >
        <PanelLeftOpen aria-hidden="true" />
      </RailButton>
      <RailButton
        label="Search pages and products"
        tip={`Search (${formatKeyCombo("mod+K")})`}
        onClick={palette.open}
      >
        <Search aria-hidden="true" />
      </RailButton>
      <nav
        ref={pageList}
        aria-label="Pages"
        className={mergeClasses(FADING_LIST_STYLE, "flex w-full flex-col items-center pt-1 pb-4")}
      >
        {SLEEK_NAV_GROUPS.map((group) => (
          <div key={group.label} className="contents">
            <hr aria-label={group.label} className="my-1 w-5 shrink-0 border-line" />
            {group.items.map(({ href, label, icon: Icon, child }) => {
              // The rail has no room for a visible count, so the count becomes part of the tooltip
              // and the accessible name: 3 unread gives "Notifications, 3 unread". Both 0 and null
              // leave the plain label.
              const name =
                href === "/notifications" && unreadCount ? `${label}, ${unreadCount} unread` : label;
              return (
                <SidebarTip key={href} text={name}>
                  <Link
                    href={href}
                    aria-label={name}
                    data-roving-item=""
                    aria-current={href === currentHref ? "page" : undefined}
                    className="grid size-7.5 shrink-0 place-items-center rounded-ctl text-ink-3 transition-colors hover:bg-hover hover:text-ink aria-[current=page]:bg-row-on aria-[current=page]:text-ink"
                  >
                    <Icon
                      aria-hidden="true"
                      strokeWidth={1.75}
                      className={mergeClasses("size-4", child && "size-3.5")}
                    />
                  </Link>
                </SidebarTip>
              );
            })}
          </div>
        ))}
      </nav>
      <footer className="grid shrink-0 justify-items-center gap-2 py-2.5">
        <RailButton label="Keyboard shortcuts" tip="Keyboard shortcuts (?)" onClick={openShortcuts}>
          <Keyboard aria-hidden="true" />
        </RailButton>
        <FrameFooter placement="sleek-rail" />
        <AccountMenu variant="rail" />
      </footer>
    </div>
  );
}
