/*
 * Lays out the application around the current page: a sidebar, a header, the main region and the
 * assistant's dock. The same sidebar component appears twice, fixed at the side on wide screens
 * and inside a drawer on narrow ones. The frame owns the collapsed and open states and hands
 * callbacks to the parts that change them.
 */
import type { ReactNode } from "react";
import { mergeClasses } from "#ui/merge-classes.ts";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { AssistantDock } from "../assistant/assistant-dock.tsx";
import { MainRegion, SkipLink, useFrameServices } from "../frame-parts.tsx";
import { NavigationDrawer } from "../navigation/navigation-drawer.tsx";
import { useRecordRecentPages } from "../navigation/recent-pages.ts";
import { useOpenUntilNavigation } from "../use-open-until-navigation.ts";
import { AuraHeader } from "./aura-header.tsx";
import { AuraSidebar } from "./aura-sidebar.tsx";
import { useAuraSidebarCollapsed } from "./sidebar-state.ts";

export function AuraFrame({ children }: { children: ReactNode }) {
  const [isCollapsed, setCollapsed] = useAuraSidebarCollapsed();
  // The header opens the drawer, and a link in its sidebar closes it. The collapsed state is
  // separate and affects only the fixed sidebar, so the drawer shows the full one.
  const [isDrawerOpen, setDrawerOpen] = useOpenUntilNavigation();
  // The callback flips the value from the current render. The hook also returns the dialog as an
  // element, which must be rendered below or the shortcuts could not appear.
  const { openShortcuts, shortcutsDialog } = useFrameServices(() => setCollapsed(!isCollapsed));
  useRecordRecentPages();
  // The fixed sidebar disappears below Tailwind's lg breakpoint, which is 64rem by default, so the
  // drawer's breakpoint must stay in step with it. The error boundaries keep a failure in the
  // navigation or the dock from taking the page down.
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
            <RetryErrorBoundary contentName="the navigation">
              <AuraSidebar collapsed={isCollapsed} openShortcuts={openShortcuts} />
            </RetryErrorBoundary>
          </div>
        </aside>
        <NavigationDrawer breakpoint="64rem" open={isDrawerOpen} onOpenChange={setDrawerOpen}>
          <AuraSidebar onNavigate={() => setDrawerOpen(false)} openShortcuts={openShortcuts} />
        </NavigationDrawer>
        <div className="flex min-w-0 flex-1 flex-col">
          <AuraHeader openNavigation={() => setDrawerOpen(true)} />
          <div className="flex flex-1">
            <MainRegion className="pt-6 pb-10">{children}</MainRegion>
            <RetryErrorBoundary silent>
              <AssistantDock />
            </RetryErrorBoundary>
          </div>
        </div>
      </div>
      {shortcutsDialog}
    </>
  );
}
