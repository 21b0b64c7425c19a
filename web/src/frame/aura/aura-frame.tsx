import type { ReactNode } from "react";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Contained } from "#ui/status/contained.tsx";
import { AssistantDock } from "../assistant/assistant-dock.tsx";
import { MainRegion, SkipLink, useFrameServices } from "../frame-parts.tsx";
import { NavigationDrawer } from "../navigation/navigation-drawer.tsx";
import { useRecordRecentPages } from "../navigation/recent-pages.ts";
import { useOpenOnPage } from "../use-open-on-page.ts";
import { AuraHeader } from "./aura-header.tsx";
import { AuraSidebar } from "./aura-sidebar.tsx";
import { useAuraSidebarCollapsed } from "./sidebar-state.ts";

export function AuraFrame({ children }: { children: ReactNode }) {
  const [isCollapsed, setCollapsed] = useAuraSidebarCollapsed();
  const [isDrawerOpen, setDrawerOpen] = useOpenOnPage();
  const { openShortcuts, shortcutsDialog } = useFrameServices(() => setCollapsed(!isCollapsed));
  useRecordRecentPages();
  return (
    <>
      <SkipLink />
      <div className="flex min-h-dvh">
        <aside
          aria-label="Sidebar"
          className={mergeClasses(
            "sticky top-0 h-dvh shrink-0 overflow-hidden border-rule border-r bg-rail transition-[width] duration-200 ease-out max-lg:hidden",
            isCollapsed ? "w-18" : "w-62",
          )}
        >
          {/* The content always has the sidebar's final width, so that it doesn't move while the sidebar expands or
              collapses. */}
          <div className={mergeClasses("h-full", isCollapsed ? "w-18" : "w-62")}>
            <Contained thing="the navigation">
              <AuraSidebar collapsed={isCollapsed} openShortcuts={openShortcuts} />
            </Contained>
          </div>
        </aside>
        <NavigationDrawer until="64rem" open={isDrawerOpen} onOpenChange={setDrawerOpen}>
          <AuraSidebar onNavigate={() => setDrawerOpen(false)} openShortcuts={openShortcuts} />
        </NavigationDrawer>
        <div className="flex min-w-0 flex-1 flex-col">
          <AuraHeader openNavigation={() => setDrawerOpen(true)} />
          <div className="flex flex-1">
            <MainRegion className="pt-6 pb-10">{children}</MainRegion>
            <Contained silent>
              <AssistantDock />
            </Contained>
          </div>
        </div>
      </div>
      {shortcutsDialog}
    </>
  );
}
