import type { ZanquillBridge } from "#shared/ipc.ts";

declare global {
  var zanquill: ZanquillBridge | undefined;
}

/** The page's one handle on the host. */
export function desktopBridge(): ZanquillBridge {
  if (!globalThis.zanquill) throw new Error("Zanquill desktop bridge is unavailable");
  return globalThis.zanquill;
}
