/*
 * Mounts the parts of the desktop window that surround its pages. Importing the module already
 * does work: it sets up the error toasts and starts preloading pages before the component renders.
 * The component then runs its three hooks and renders the toaster, notifier, sync parts and update
 * dialog, with two separate silent boundaries so that a failure in one group leaves the other
 * mounted.
 */
import { useAutoRefetch } from "#core/page/recovery.ts";
import { persistErrorToasts } from "#core/page/toasts.ts";
import { SignupNameSync } from "#core/session/signup-name-sync.tsx";
import { useRemovalNotice } from "#core/session/use-removal-notice.ts";
import { useSavedDraftNotice } from "#ui/form/draft-recovery.ts";
import { LayoutSync } from "#ui/layout/layout-sync.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { AppearanceReport } from "./appearance-report.tsx";
import { preloadPages } from "./preload-pages.ts";
import { Toaster } from "./toaster.tsx";
import { UpdateRequiredDialog } from "./update-required-dialog.tsx";
import { useDesktopNotifier } from "./use-desktop-notifier.ts";

persistErrorToasts();
preloadPages();

/**
 * Wraps the hook in a component of its own, because an error boundary catches errors only from
 * components rendered below it.
 */
function DesktopNotifier() {
  useDesktopNotifier();
  return null;
}

/** Everything outside the pages that isn't needed for the first render. */
export default function DesktopScreens() {
  useAutoRefetch();
  useRemovalNotice();
  useSavedDraftNotice();
  return (
    <>
      <Toaster />
      <RetryErrorBoundary silent>
        <DesktopNotifier />
      </RetryErrorBoundary>
      <RetryErrorBoundary silent>
        <LayoutSync />
        <SignupNameSync />
      </RetryErrorBoundary>
      <AppearanceReport />
      <UpdateRequiredDialog />
    </>
  );
}
