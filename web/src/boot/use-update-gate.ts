/*
 * Combines the shared update state with the local state of a dialog: what was dismissed, whether
 * an action is running and which note to show. The view is derived from the update state on each
 * render. `check` and `download` feed the updater's answer back through `acceptUpdateState`, while
 * the other actions report their result as text.
 */
import { useState } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { useDownloadPageError } from "#core/page/app-info.ts";
import { acceptUpdateState, useUpdateState } from "#core/page/update-state.ts";
import { updateViewOf } from "./update-view.ts";

/** The state of a required update, and the actions that the dialog offers. */
export function useUpdateGate() {
  const state = useUpdateState();
  const downloadPageFailure = useDownloadPageError();
  // Starts as undefined, not null, so a required update without a minimum version is still visible
  // until it is dismissed.
  const [dismissedMinimum, setDismissedMinimum] = useState<string | null>();
  const [pending, setPending] = useState(false);
  const [busyDetail, setBusyDetail] = useState("");
  const [note, setNote] = useState("");

  /** Runs an action, and shows a note if it fails. */
  async function run(action: () => Promise<void>, errorMessage: string) {
    setNote("");
    setPending(true);
    // The failure is caught here, so the next line runs either way and `pending` doesn't stay set.
    await action().catch(() => setNote(errorMessage));
    setPending(false);
  }

  // Until the state has loaded, these defaults keep the dialog hidden.
  const { required = false, force = false, minimumVersion = null } = state?.policy ?? {};
  return {
    state,
    view: state && updateViewOf(state),
    visible: required && (force || dismissedMinimum !== minimumVersion),
    force,
    pending,
    busyDetail,
    note,
    dismiss() {
      // Remembers the version, not just the dismissal: after 2.0.0 is dismissed, a minimum of
      // 2.1.0 shows the dialog again.
      if (!force) setDismissedMinimum(minimumVersion);
    },
    check: () =>
      run(
        async () => acceptUpdateState(await desktopBridge().updates.check()),
        "Couldn't reach the updater. Try again.",
      ),
    download: () =>
      run(
        async () => acceptUpdateState(await desktopBridge().updates.download()),
        "Couldn't reach the updater. Try again.",
      ),
    restart: (shouldInterrupt: boolean) =>
      run(async () => {
        // A refusal arrives as a normal result, so the `catch` in `run` doesn't see it and each
        // reason is handled here. "busy" fills `busyDetail` instead of the note.
        const result = await desktopBridge().updates.install(shouldInterrupt);
        if (result.ok) return;
        if (result.reason === "busy") setBusyDetail(result.detail ?? "A task is still running.");
        else if (result.reason === "install_disabled")
          setNote(result.detail ?? "This build can't install updates on its own.");
        else setNote("The update isn't ready yet.");
      }, "Zanquill couldn't confirm the restart. If it doesn't restart in a moment, choose Restart to update again."),
    // Doesn't use `run`, because success needs a note too. A rejected call counts as not opened.
    async openDownload() {
      setNote("");
      const hasOpened = await desktopBridge()
        .updates.openDownload()
        .catch(() => false);
      setNote(
        hasOpened
          ? "Your browser opened the download. When it finishes, quit Zanquill and open the file to install."
          : "Zanquill couldn't open the installer link. Check for the update again.",
      );
    },
    async openDownloadPage() {
      setNote("");
      const hasOpened = await desktopBridge()
        .updates.openDownloadPage()
        .catch(() => false);
      setNote(
        hasOpened
          ? "Your browser opened the download page. Install the latest version, then open Zanquill again."
          : downloadPageFailure,
      );
    },
  };
}

export type RequiredUpdate = ReturnType<typeof useUpdateGate>;
