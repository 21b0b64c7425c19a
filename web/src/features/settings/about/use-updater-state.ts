import { useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import { useDownloadPageFailure } from "#core/page/app-info.ts";
import type { UpdateState } from "#shared/ipc.ts";
import { installResultNotice } from "./update-texts.ts";

export type Updater = ReturnType<typeof useUpdaterState>;

/** The latest state of the host's updater, and functions to control it. */
export function useUpdaterState() {
  const { updates } = desktopBridge();
  const downloadPageFailure = useDownloadPageFailure();
  const [state, setState] = useState<UpdateState>();
  const [hasFailed, setFailed] = useState(false);
  const [loads, setLoads] = useState(0);
  const [isBusy, setBusy] = useState(false);
  const running = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: changing `loads` loads the state again
  useEffect(() => {
    let isCurrent = true;
    const show = (heard: UpdateState) => isCurrent && setState(heard);
    setFailed(false);
    updates.state().then(show, () => isCurrent && setFailed(true));
    const unsubscribe = updates.onChange(show);
    return () => {
      isCurrent = false;
      unsubscribe();
    };
  }, [updates, loads]);

  async function whileBusy(call: () => Promise<unknown>, failure: string): Promise<void> {
    setBusy(++running.current > 0);
    await call().catch(() => toast.error(failure));
    setBusy(--running.current > 0);
  }
  const run = (call: () => Promise<UpdateState>) =>
    whileBusy(() => call().then(setState), "Couldn't reach the updater. Try again.");

  async function install(force: boolean): Promise<void> {
    const notice = installResultNotice(await updates.install(force));
    if (notice) toast[notice.tone](notice.text);
  }

  async function open(opening: Promise<boolean>, failure: string): Promise<void> {
    if (!(await opening.catch(() => false))) toast.error(failure);
  }

  return {
    state,
    hasFailed,
    isBusy,
    reload: () => setLoads(loads + 1),
    check: () => run(() => updates.check()),
    download: () => run(() => updates.download()),
    setAutoDownload: (on: boolean) => run(() => updates.setAutoDownload(on)),
    restart: (force: boolean) =>
      whileBusy(
        () => install(force),
        "Zanquill couldn't confirm the restart. If it doesn't restart in a moment, choose Restart to update again.",
      ),
    openDownload: () =>
      open(updates.openDownload(), "Zanquill couldn't open the installer link. Check for the update again."),
    openDownloadPage: () => open(updates.openDownloadPage(), downloadPageFailure),
  };
}
