import type { ZanquillBridge } from "#shared/ipc.ts";

declare global {
  var zanquill: ZanquillBridge | undefined;
}

/** Returns the object through which the page reaches the host. */
export function desktopBridge(): ZanquillBridge {
  if (!globalThis.zanquill) throw new Error("Zanquill desktop bridge is unavailable");
  return globalThis.zanquill;
}
