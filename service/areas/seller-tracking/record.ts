import type { StorefrontEvent, StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { STOREFRONT_PREF_DEFAULTS } from "#features/seller-tracking/storefront-prefs.ts";
import { getFoundSellers } from "#service/areas/sellers/found.ts";
import { HOUR, MINUTE } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** A product in a seller's storefront. The record is kept when the product leaves, and reused when it returns. */
export interface Sighting {
  firstAt: number;
  lastAt: number;
  inBaseline: boolean;
  /** How many checks in a row didn't find it. */
  missedChecks: number;
  removedAt: number | null;
}

export interface Check {
  id: string;
  at: number;
  status: "ok" | "baseline" | "inconclusive" | "error";
  trigger: "schedule" | "manual" | "import";
  /** The size of the stored list, which includes missing products until their removal is confirmed. */
  count: number | null;
  reported: number | null;
  added: string[];
  /** How many of the added products had been there before. */
  returned?: number;
  removed: string[];
  tokens: number;
  notes: string[];
}

export interface StorefrontChange extends Pick<StorefrontEvent, "kind" | "asin" | "line" | "details"> {
  id: string;
  at: number;
}

export interface SellerRecord {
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
  /** When a check last found any products. */
  activeAt: number | null;
  products: Map<string, Sighting>;
  /**
   * The values that the next check compares with: those in the last notification, or else the first ones seen. If a
   * check doesn't read a value, the next comparison of that value starts over.
   */
  lastReported?: { count?: number; prices: Map<string, number> };
  /** Checks and events are sorted from oldest to newest. */
  checks: Check[];
  events: StorefrontChange[];
  /** Changes that are waiting for a notification, and when today's notifications were sent. */
  unreportedChanges: Pick<StorefrontChange, "kind" | "asin">[];
  notificationTimes: number[];
}

export interface TrackingState {
  /** In the order in which they were added. */
  sellers: Map<string, SellerRecord>;
  /** The ASINs of products whose details Keepa has returned. */
  asinsWithDetails: Set<string>;
  budget: number;
}

export const createSellerRecord = (
  fields: Pick<SellerRecord, "id" | "sellerId" | "addedAt" | "nextAt"> & Partial<SellerRecord>,
): SellerRecord => ({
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
  unreportedChanges: [],
  notificationTimes: [],
  ...fields,
});

export const getPrefs = ({ prefs }: SellerRecord): StorefrontPrefs => ({
  ...STOREFRONT_PREF_DEFAULTS,
  ...prefs,
});

export const isScheduled = ({ status, isWatched }: SellerRecord) => status === "active" && isWatched;

export const isComplete = ({ status }: Check) => status === "ok" || status === "baseline";

export function getSightingState({ missedChecks, removedAt }: Sighting) {
  if (removedAt !== null) return "removed";
  return missedChecks > 0 ? "missing" : "observed";
}

/** Returns the products in the latest list. */
export function getObservedAsins({ products }: SellerRecord): string[] {
  const asins: string[] = [];
  for (const [asin, { missedChecks }] of products) if (missedChecks === 0) asins.push(asin);
  return asins;
}

/** Returns null until a search or the first check has fetched the name from Keepa. */
export function getKeepaName(workspace: Workspace, { sellerId, baselineAt }: SellerRecord): string | null {
  const isNameKnown = baselineAt !== null || getFoundSellers(workspace).has(sellerId);
  return isNameKnown ? (workspace.world.findSeller(sellerId)?.name ?? null) : null;
}

export const getSellerName = (workspace: Workspace, seller: SellerRecord) =>
  seller.name || getKeepaName(workspace, seller) || seller.sellerId;

/**
 * Changes a seller's settings. A different interval moves the next check. When checks resume, the first one runs right
 * away.
 */
export function applySellerChanges(seller: SellerRecord, changes: Partial<SellerRecord>, now: number): void {
  const wasScheduled = isScheduled(seller);
  const previousHours = getPrefs(seller).interval_hours;
  Object.assign(seller, changes, { prefs: { ...seller.prefs, ...changes.prefs } });
  const extraDelay =
    seller.baselineAt === null ? 0 : (getPrefs(seller).interval_hours - previousHours) * HOUR;
  if (extraDelay !== 0 || !wasScheduled) seller.nextAt = Math.max(seller.nextAt + extraDelay, now + MINUTE);
}
