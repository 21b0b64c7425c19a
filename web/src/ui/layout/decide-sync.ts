import type { LayoutName } from "./layouts.ts";
import type { LayoutRecord } from "./store.ts";

export interface ServerLayout {
  layout: LayoutName | null;
  changedAt: number | null;
}

export type LayoutDecision =
  | { action: "push"; record: LayoutRecord }
  | { action: "adopt"; record: LayoutRecord }
  | { action: "none" }
  | { action: "choose" };

/**
 * Decides between the layout chosen on this device and the one on the server. This device's layout only wins if it was
 * chosen later.
 */
export function decideLayoutSync(local: LayoutRecord | null, server: ServerLayout): LayoutDecision {
  const hasLocalChoice = local !== null && local.changedAt > 0;
  const pending = hasLocalChoice && !local.synced ? local : null;
  const changedAt = server.changedAt ?? 0;
  if (pending && (!server.layout || pending.changedAt > changedAt))
    return { action: "push", record: pending };
  if (!server.layout) return { action: hasLocalChoice ? "none" : "choose" };
  if (local?.synced && local.layout === server.layout && local.changedAt === server.changedAt)
    return { action: "none" };
  return { action: "adopt", record: { layout: server.layout, changedAt, synced: true } };
}
