/*
 * Mounts what accompanies every page, such as toasts, notices and dialogs. The two calls at module
 * level run once, when this chunk is first loaded; the hooks run with the component and last as
 * long as it is mounted.
 */
import { useKeptWorkNotice } from "#ui/form/cut-off-work.ts";
import { LayoutSync } from "#ui/layout/layout-sync.tsx";
import { Contained } from "#ui/status/contained.tsx";
import { useLostChangeNotice } from "../session/lost-change.ts";
import { useRecovery } from "../session/recovery.ts";
import { SignupNameSync } from "../session/signup-name-sync.tsx";
import { persistErrorToasts } from "../session/toasts.ts";
import { useRemovalNotice } from "../session/use-removal-notice.ts";
import { AppearanceReport } from "./appearance-report.tsx";
import { preloadPages } from "./preload-pages.ts";
import { Toaster } from "./toaster.tsx";
import { UpdateRequiredDialog } from "./update-required-dialog.tsx";
import { useDesktopNotifier } from "./use-desktop-notifier.ts";

persistErrorToasts();
preloadPages();

/**
 * A hook has no element to wrap. In a component of its own it runs inside `Contained`, apart from
 * the hooks of `DesktopScreens`.
 */
function DesktopNotifier() {
  useDesktopNotifier();
  return null;
}

/** What stands around every page without being part of the first picture. */
export default function DesktopScreens() {
  useRecovery();
  useRemovalNotice();
  useLostChangeNotice();
  useKeptWorkNotice();
  return (
    <>
      <Toaster />
      <Contained silent>
        <DesktopNotifier />
      </Contained>
      <Contained silent>
        <LayoutSync />
        <SignupNameSync />
      </Contained>
      <AppearanceReport />
      <UpdateRequiredDialog />
    </>
  );
}
