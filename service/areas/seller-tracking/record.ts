import type { StorefrontEvent, StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { STOREFRONT_PREF_DEFAULTS } from "#features/seller-tracking/storefront-prefs.ts";
import { HOUR, MINUTE } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** A product in one seller's storefront. It is kept when it leaves, and is the same one when it returns. */
export interface Sighting {
  firstAt: number;
  lastAt: number;
  inBaseline: boolean;
  /** How many checks in a row went without it. */
  missed: number;
  removedAt: number | null;
}

export interface Check {
  id: string;
  at: number;
  status: "ok" | "baseline" | "inconclusive" | "error";
  trigger: "schedule" | "manual" | "import";
  /** Of the stored list, which holds a missing product until its removal is confirmed. */
  count: number | null;
  reported: number | null;
  added: string[];
  /** How many of the added had been there before. */
  returned?: number;
  removed: string[];
  tokens: number;
  notes: string[];
}

export interface Change extends Pick<StorefrontEvent, "kind" | "asin" | "line" | "details"> {
  id: string;
  at: number;
}

export interface Tracked {
  id: string;
  sellerId: string;
  name: string | null;
  tags: string[];
  notes: string | null;
  status: "active" | "paused";
  isWatched: boolean;
  prefs: Partial<StorefrontPrefs>;
  addedAt: number;
  isImported: boolean;
  nextAt: number;
  baselineAt: number | null;
  problem: string | null;
  /** When a check last found anything on offer. */
  activeAt: number | null;
  products: Map<string, Sighting>;
  /**
   * What the next check is compared with: as last told, else as first seen. Only what the last check looked at is
   * there, so whatever was gone or not asked for begins anew.
   */
  told?: { count?: number; prices: Map<string, number> };
  /** These two the oldest first. */
  checks: Check[];
  events: Change[];
  /** The changes that wait for a notification, and when the latest ones were sent. */
  untold: Pick<Change, "kind" | "asin">[];
  toldAt: number[];
}

export interface Tracking {
  /** In the order in which they were added. */
  sellers: Map<string, Tracked>;
  /** The products whose details Keepa has given. */
  detailed: Set<string>;
  budget: number;
}

export const newTracked = (
  given: Pick<Tracked, "id" | "sellerId" | "addedAt" | "nextAt"> & Partial<Tracked>,
): Tracked => ({
  name: null,
  tags: [],
  notes: null,
  status: "active",
  isWatched: true,
  prefs: {},
  isImported: false,
  baselineAt: null,
  problem: null,
  activeAt: null,
  products: new Map(),
  checks: [],
  events: [],
  untold: [],
  toldAt: [],
  ...given,
});

export const prefsOf = ({ prefs }: Tracked): StorefrontPrefs => ({ ...STOREFRONT_PREF_DEFAULTS, ...prefs });

export const isScheduled = ({ status, isWatched }: Tracked) => status === "active" && isWatched;

export const isComplete = ({ status }: Check) => status === "ok" || status === "baseline";

export const stateOfSighting = ({ missed, removedAt }: Sighting) =>
  removedAt !== null ? "removed" : missed > 0 ? "missing" : "observed";

/** What the latest list held. */
export function observedAsins({ products }: Tracked): string[] {
  const asins: string[] = [];
  for (const [asin, { missed }] of products) if (missed === 0) asins.push(asin);
  return asins;
}

/** Keepa's name comes with the first check. */
export const keepaNameOf = ({ world }: Workspace, { sellerId, baselineAt }: Tracked) =>
  baselineAt === null ? null : (world.seller(sellerId)?.name ?? null);

export const nameOf = (workspace: Workspace, seller: Tracked) =>
  seller.name || keepaNameOf(workspace, seller) || seller.sellerId;

/** Later checks follow the one before; a seller that was resting goes on at once. */
export function changeTracked(seller: Tracked, changes: Partial<Tracked>, now: number): void {
  const [wasScheduled, hours] = [isScheduled(seller), prefsOf(seller).interval_hours];
  Object.assign(seller, changes, { prefs: { ...seller.prefs, ...changes.prefs } });
  const longer = seller.baselineAt === null ? 0 : (prefsOf(seller).interval_hours - hours) * HOUR;
  if (longer !== 0 || !wasScheduled) seller.nextAt = Math.max(seller.nextAt + longer, now + MINUTE);
}
