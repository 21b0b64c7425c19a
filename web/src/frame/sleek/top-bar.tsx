/*
 * Renders the bar at the top of the page, with the breadcrumb on the left and the buttons for
 * assistant, page map and notifications on the right. In small windows, where the sidebar is
 * hidden, it also shows a menu button, a home link and a search button. The menu button opens a
 * drawer with the same SidebarPanel that the sidebar uses, in its drawer mode. The drawer state
 * lives here and ends when the path changes.
 */
import { ChevronRight, LayoutGrid, Menu, Search } from "lucide-react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Logo } from "#ui/display/logo.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { AssistantToggle } from "../assistant/assistant-dock.tsx";
import { useCommandPalette } from "../command-palette/command-palette.tsx";
import { formatKeyCombo } from "../keyboard/keys.ts";
import { NavigationDrawer } from "../navigation/navigation-drawer.tsx";
import { NotificationBell } from "../notification-bell.tsx";
import { usePageMap } from "../page-map/page-map.tsx";
import { useOpenUntilNavigation } from "../use-open-until-navigation.ts";
import { breadcrumbOf } from "./nav-groups.ts";
import { SidebarPanel } from "./sidebar-panel.tsx";

interface TopBarProps {
  openShortcuts: () => void;
}

export function TopBar({ openShortcuts }: TopBarProps) {
  // The drawer itself can also change this state through onOpenChange, so the button's
  // aria-expanded stays correct however the drawer is closed.
  const [isDrawerOpen, setDrawerOpen] = useOpenUntilNavigation();
  // Only the setter is needed, because this button just opens the map. Toggling it is left to the
  // callback in SleekFrame.
  const [, setMapOpen] = usePageMap();
  const palette = useCommandPalette();
  // Without a group, the separator is left out as well, and the page name stands alone. Small
  // windows show only the page name, which is cut off if it is too long.
  const { group, page } = breadcrumbOf(usePathname());
  // Also used for onNavigate, because useOpenUntilNavigation reacts only to a changed path and
  // would leave the drawer open if the path stays the same.
  const closeDrawer = () => setDrawerOpen(false);
  return (
    <div className="flex h-12 items-center gap-1 rounded-panel bg-rail pr-2 pl-2 inset-ring inset-ring-edge sm:pl-4">
      <Button
        variant="plain"
        size="icon"
        aria-label="Open navigation"
        aria-expanded={isDrawerOpen}
        onClick={() => setDrawerOpen(true)}
        className="sm:hidden"
      >
        <Menu aria-hidden="true" />
      </Button>
      <Link href="/" aria-label="Zanquill home" className="mr-2 rounded-ctl sm:hidden">
        <Logo title={null} className="size-6" />
      </Link>
      <p className="mr-auto flex min-w-0 items-center gap-1.5 text-control">
        {group && (
          <span className="flex shrink-0 items-center gap-1.5 text-ink-3 max-sm:hidden">
            {group}
            <ChevronRight aria-hidden="true" className="size-3.5" />
          </span>
        )}
        <span className="truncate font-medium">{page}</span>
      </p>
      <Button
        variant="plain"
        size="icon"
        aria-label="Search pages and products"
        title="Search"
        onClick={palette.open}
        className="sm:hidden"
      >
        <Search aria-hidden="true" />
      </Button>
      <AssistantToggle size="icon" aria-label="Open assistant" />
      <Button
        variant="plain"
        size="icon"
        aria-label="Open the page map"
        title={`Page map: every page (${formatKeyCombo("mod+B")})`}
        onClick={() => setMapOpen(true)}
      >
        <LayoutGrid aria-hidden="true" />
      </Button>
      <RetryErrorBoundary silent>
        <NotificationBell />
      </RetryErrorBoundary>
      <NavigationDrawer breakpoint="40rem" open={isDrawerOpen} onOpenChange={setDrawerOpen}>
        <SidebarPanel
          mode="drawer"
          openShortcuts={openShortcuts}
          onClose={closeDrawer}
          onNavigate={closeDrawer}
        />
      </NavigationDrawer>
    </div>
  );
}
