/*
 * Renders the bar that stays at the top of the frame, with the breadcrumb, search, assistant,
 * notifications, theme and account controls, and a data notice below them. It adapts to the width
 * with CSS classes alone, so alternative controls are all rendered and the unsuitable ones hidden.
 * Opening the navigation is left to the parent through a callback.
 */
import { Menu, Search } from "lucide-react";
import { useRef } from "react";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { Button } from "#ui/controls/button.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { AccountMenu } from "../account-menu.tsx";
import { AssistantToggle } from "../assistant/assistant-dock.tsx";
import { useCommandPalette } from "../command-palette/command-palette.tsx";
import { DataNotice } from "../data-notice.tsx";
import { NotificationBell } from "../notification-bell.tsx";
import { SearchButton } from "../search-button.tsx";
import { ThemeSwitch } from "../theme-switch.tsx";
import { useHeaderHeight } from "../use-header-height.ts";
import { Breadcrumb } from "./breadcrumb.tsx";

export function AuraHeader({ openNavigation }: { openNavigation: () => void }) {
  const header = useRef<HTMLElement>(null);
  // The ref is on the whole header, so the measured element includes the notice below the bar and
  // not just the row of fixed height.
  useHeaderHeight(header);
  // Only the notice uses this, as its fallback for whether demo data is shown.
  const { demoMode } = useAuth();
  // Needed for the icon button that replaces the search field below the md breakpoint. Exactly one
  // of the two is visible at a time, so a change to one breakpoint class needs the same change to
  // the other.
  const palette = useCommandPalette();
  // The bell, the account menu and the notice each have their own silent boundary, so if one fails
  // to render, the rest of the header, including the navigation button, keeps working.
  return (
    <header
      ref={header}
      data-app-header=""
      className="sticky top-0 z-30 border-rule border-b bg-page/85 backdrop-blur-lg"
    >
      <div className="flex h-14 items-center gap-2 px-4 lg:px-6">
        <Button
          variant="plain"
          size="icon"
          aria-label="Open navigation"
          onClick={openNavigation}
          className="-ml-2 lg:hidden"
        >
          <Menu aria-hidden="true" />
        </Button>
        <Breadcrumb />
        <div className="ml-auto flex shrink-0 items-center gap-2">
          <SearchButton className="h-9 w-48 max-md:hidden max-xl:gap-1.5 max-xl:pr-1 max-xl:pl-2 max-xl:tracking-tight xl:w-64 xl:text-body 2xl:w-80" />
          <Button
            variant="plain"
            size="icon"
            aria-label="Search pages and products"
            onClick={palette.open}
            className="md:hidden"
          >
            <Search aria-hidden="true" />
          </Button>
          <AssistantToggle openVariant="primary" className="max-xl:size-8 max-xl:px-0">
            <span className="max-xl:hidden">Ask</span>
            <span className="sr-only xl:hidden">Open assistant</span>
          </AssistantToggle>
          <RetryErrorBoundary silent>
            <NotificationBell />
          </RetryErrorBoundary>
          <ThemeSwitch />
          <span className="h-5 w-px bg-line max-sm:hidden" />
          <RetryErrorBoundary silent>
            <AccountMenu />
          </RetryErrorBoundary>
        </div>
      </div>
      <RetryErrorBoundary silent>
        <DataNotice fallbackDemo={demoMode} />
      </RetryErrorBoundary>
    </header>
  );
}
