/*
 * Lays out the sleek frame: the sidebar on the left, and beside it a sticky header above the page
 * and the assistant dock. The sidebar, the data notice and the dock each have their own silent
 * error boundary, so a failure while rendering one of them leaves the page usable. The function
 * that opens the shortcuts dialog comes from the frame services and is passed down to the sidebar
 * and the top bar.
 */
import { type ReactNode, useRef } from "react";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { AssistantDock } from "../assistant/assistant-dock.tsx";
import { DataNotice } from "../data-notice.tsx";
import { MainRegion, SkipLink, useFrameServices } from "../frame-parts.tsx";
import { usePageMap } from "../page-map/page-map.tsx";
import { useHeaderHeight } from "../use-header-height.ts";
import { SleekSidebar } from "./sleek-sidebar.tsx";
import { TopBar } from "./top-bar.tsx";

export function SleekFrame({ children }: { children: ReactNode }) {
  const { demoMode } = useAuth();
  const [isMapOpen, setMapOpen] = usePageMap();
  // The callback flips the page map, using the open state of the latest render.
  const { openShortcuts, shortcutsDialog } = useFrameServices(() => setMapOpen(!isMapOpen));
  // Has to be on the header element itself, because useHeaderHeight measures it after mounting.
  // When the data notice makes the header taller, the published height follows.
  const header = useRef<HTMLElement>(null);
  useHeaderHeight(header);
  return (
    <>
      <SkipLink />
      <div className="flex min-h-dvh">
        <RetryErrorBoundary silent>
          <SleekSidebar openShortcuts={openShortcuts} />
        </RetryErrorBoundary>
        <div className="flex min-w-0 flex-1 flex-col">
          <header
            ref={header}
            data-app-header=""
            className="pointer-events-none sticky top-0 z-30 grid grid-cols-1 gap-2 bg-page pt-2 pr-2 *:pointer-events-auto *:mx-auto *:w-full *:max-w-[1680px] max-sm:pl-2"
          >
            <TopBar openShortcuts={openShortcuts} />
            <RetryErrorBoundary silent>
              <DataNotice fallbackDemo={demoMode} />
            </RetryErrorBoundary>
          </header>
          <div className="flex flex-1">
            <MainRegion className="pt-5 pb-8">{children}</MainRegion>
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
