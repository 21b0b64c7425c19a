/*
 * Keeps a React copy of the desktop host's update state and wraps the calls that change it. The
 * state arrives from the first read, from pushed changes and from the answers to calls, and each
 * arrival replaces the whole value. A failed read sets hasFailed, while failed actions end as
 * toasts.
 */
import { useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { useDownloadPageError } from "#core/page/app-info.ts";
import type { UpdateState } from "#shared/ipc.ts";
import { installResultNotice } from "./update-texts.ts";

export type Updater = ReturnType<typeof useUpdaterState>;

/** The latest state of the host's updater, and functions to control it. */
export function useUpdaterState() {
  const { updates } = desktopBridge();
  const downloadPageError = useDownloadPageError();
  const [state, setState] = useState<UpdateState>();
  const [hasFailed, setFailed] = useState(false);
  const [reloadCount, setReloadCount] = useState(0);
  const [isBusy, setBusy] = useState(false);
  // A ref, because overlapping calls must see the current count after their await, where a state
  // variable would still hold the value from an older render.
  const runningCount = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: changing `reloadCount` loads the state again
  useEffect(() => {
    // Cleanup clears this flag, so a read that answers after unmounting or a reload can't
    // overwrite newer state or report a failure.
    let isActive = true;
    const showState = (newState: UpdateState) => isActive && setState(newState);
    setFailed(false);
    updates.state().then(showState, () => isActive && setFailed(true));
    const unsubscribe = updates.onChange(showState);
    return () => {
      isActive = false;
      unsubscribe();
    };
  }, [updates, reloadCount]);

  // With two calls running, the first to finish lowers the count from 2 to 1 and isBusy stays true
  // until the second ends. Catching the rejection here makes sure that the count is lowered after
  // a failure too.
  async function runWhileBusy(call: () => Promise<unknown>, errorMessage: string): Promise<void> {
    runningCount.current++;
    setBusy(true);
    await call().catch(() => toast.error(errorMessage));
    runningCount.current--;
    setBusy(runningCount.current > 0);
  }
  const runUpdaterCall = (call: () => Promise<UpdateState>) =>
    runWhileBusy(() => call().then(setState), "Couldn't reach the updater. Try again.");

  // Handles refusals that come back as a result. A rejected call passes through to runWhileBusy,
  // which shows the restart message.
  async function install(force: boolean): Promise<void> {
    const notice = installResultNotice(await updates.install(force));
    if (notice) toast[notice.tone](notice.text);
  }

  // Treats a rejection like an answer of false, so both give the same toast. It leaves isBusy
  // alone.
  async function showErrorUnlessOpened(opening: Promise<boolean>, errorMessage: string): Promise<void> {
    if (!(await opening.catch(() => false))) toast.error(errorMessage);
  }

  return {
    state,
    hasFailed,
    isBusy,
    reload: () => setReloadCount(reloadCount + 1),
    check: () => runUpdaterCall(() => updates.check()),
    download: () => runUpdaterCall(() => updates.download()),
    setAutoDownload: (isEnabled: boolean) => runUpdaterCall(() => updates.setAutoDownload(isEnabled)),
    /** `force` also interrupts running tasks. */
    restart: ({ force }: { force: boolean }) =>
      runWhileBusy(
        () => install(force),
        "Zanquill couldn't confirm the restart. If it doesn't restart in a moment, choose Restart to update again.",
      ),
    openDownload: () =>
      showErrorUnlessOpened(
        updates.openDownload(),
        "Zanquill couldn't open the installer link. Check for the update again.",
      ),
    openDownloadPage: () => showErrorUnlessOpened(updates.openDownloadPage(), downloadPageError),
  };
}
