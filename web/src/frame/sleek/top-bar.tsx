import { ChevronRight, LayoutGrid, Menu, Search, Sparkles } from "lucide-react";
import { useState } from "react";
import { usePathname } from "#core/session/router-hooks.ts";
import { Button } from "#ui/button.tsx";
import { Link } from "#ui/link.tsx";
import { Logo } from "#ui/logo.tsx";
import { Sheet, SheetContent, SheetTitle } from "#ui/sheet.tsx";
import { useAssistant } from "../assistant/assistant-state.tsx";
import { useCommandPalette } from "../command-palette/command-palette.tsx";
import { formatKeyCombo } from "../keys.ts";
import { NotificationBell } from "../notification-bell.tsx";
import { usePageMap } from "../page-map/page-map.tsx";
import { breadcrumbOf } from "./nav-groups.ts";
import { SidebarPanel } from "./sidebar-panel.tsx";

interface TopBarProps {
  openShortcuts: () => void;
}

export function TopBar({ openShortcuts }: TopBarProps) {
  const path = usePathname();
  const [drawerAt, setDrawerAt] = useState<string | null>(null);
  const { sheetOpen, setSheetOpen } = useAssistant();
  const [, setMapOpen] = usePageMap();
  const palette = useCommandPalette();
  const { group, page } = breadcrumbOf(path);
  const isDrawerOpen = drawerAt === path;
  const closeDrawer = () => setDrawerAt(null);
  return (
    <div className="flex h-12 items-center gap-1 rounded-panel bg-rail pr-2 pl-2 inset-ring inset-ring-edge sm:pl-4">
      <Button
        variant="plain"
        size="icon"
        aria-label="Open navigation"
        aria-expanded={isDrawerOpen}
        onClick={() => setDrawerAt(path)}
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
      {path !== "/assistant" && (
        <Button
          variant="plain"
          size="icon"
          aria-label="Open assistant"
          title={`Assistant (${formatKeyCombo("mod+J")})`}
          aria-expanded={sheetOpen}
          aria-controls="assistant-dock"
          onClick={() => setSheetOpen(!sheetOpen)}
        >
          <Sparkles aria-hidden="true" />
        </Button>
      )}
      <Button
        variant="plain"
        size="icon"
        aria-label="Open the page map"
        title={`Page map: every page (${formatKeyCombo("mod+B")})`}
        onClick={() => setMapOpen(true)}
      >
        <LayoutGrid aria-hidden="true" />
      </Button>
      <NotificationBell />
      <Sheet open={isDrawerOpen} onOpenChange={(open) => open || closeDrawer()}>
        <SheetContent
          side="left"
          showCloseButton={false}
          aria-describedby={undefined}
          className="w-72 max-w-[calc(100vw-3rem)] overflow-hidden bg-rail"
        >
          <SheetTitle className="sr-only">Navigation</SheetTitle>
          <SidebarPanel
            mode="drawer"
            openShortcuts={openShortcuts}
            onClose={closeDrawer}
            onNavigate={closeDrawer}
          />
        </SheetContent>
      </Sheet>
    </div>
  );
}
