import type {
  Listing,
  ListingImport,
  ListingIssue,
  ListingStatus,
  OfferPayload,
} from "#core/api/records/listings.ts";
import { HOUR, iso } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { found } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import { switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf } from "#service/shop/days.ts";
import { money } from "#service/shop/money.ts";
import type { ListedSku, Sku } from "#service/shop/sku.ts";
import { errorCount, ISSUES } from "./issues.ts";
import { productTypeOf } from "./product-types.ts";

/** Data about a listing that isn't stored with the account. */
interface Notes {
  /** The offer as it was sent from Zanquill. */
  sent?: OfferPayload;
  issues?: ListingIssue[];
  sentAt?: number;
  /** What Amazon hasn't confirmed yet: a change to the listing, or the offer itself if Amazon's response was lost. */
  awaits?: "offer" | "change";
  checkedAt?: number;
}

interface Stored {
  notes: Map<string, Notes>;
  lastImport: { at: number; items: number; message: string | null } | null;
}

const hasOffer = (sku: Sku): sku is ListedSku => sku.offer !== null;

const offersOf = (workspace: Workspace) => accountOf(workspace).skus.filter(hasOffer);

/** Whether the workspace starts with a history of listings. */
export const hasPast = ({ sample }: Workspace) =>
  sample === "live" || sample === "europe" || sample === "demo";

const storedOf = stateOf("listings.stored", (workspace: Workspace): Stored => {
  const items = offersOf(workspace).filter(({ offer }) => offer.removed === null).length;
  const at = workspace.clock.now() - 3 * HOUR;
  return { notes: new Map(), lastImport: hasPast(workspace) ? { at, items, message: null } : null };
});

export const importedAt = (workspace: Workspace) => storedOf(workspace).lastImport?.at ?? null;

export function noteListing(workspace: Workspace, sku: string, changes: Notes): void {
  const { notes } = storedOf(workspace);
  notes.set(sku, { ...notes.get(sku), ...changes });
}

/** The FBA prep that was chosen with the offer. Its category is "UNKNOWN" if only the types were chosen. */
export function prepOf(workspace: Workspace, sku: string): { category: string; types: string[] } | null {
  const { prep_category: category, prep_types: types = [] } = storedOf(workspace).notes.get(sku)?.sent ?? {};
  return category || types.length > 0 ? { category: category ?? "UNKNOWN", types } : null;
}

/** The unit cost that was entered with the offer. */
export const offeredCost = (workspace: Workspace, sku: string) =>
  storedOf(workspace).notes.get(sku)?.sent?.cost ?? null;

export const sourceOf = ({ mode }: Workspace) => (mode === "demo" ? "demo" : "amazon_spapi");

function seededIssues({ sku, available, product }: Sku): ListingIssue[] {
  const lot = hash(`issues ${sku}`) % 100;
  // Only suppress listings without stock. The others have sales, which a suppressed listing can't have.
  const isSuppressed = available === 0 && lot < 15;
  return [
    isSuppressed && ISSUES.suppressed,
    lot < 6 && ISSUES.noOrigin,
    product?.hazmat && ISSUES.hazmat,
  ].filter((issue) => !!issue);
}

function statusOf({ offer, available, inbound }: ListedSku, { awaits }: Notes): ListingStatus {
  if (awaits) return "unknown";
  if (offer.removed !== null) return "inactive";
  if (available > 0) return "buyable";
  return inbound > 0 ? "discoverable" : "inactive";
}

const AMAZON_STATUSES = {
  buyable: ["BUYABLE", "DISCOVERABLE"],
  discoverable: ["DISCOVERABLE"],
  inactive: [],
  unknown: [],
};

/** A SKU with the fields that lists filter by. `listingRecord` creates the full record. */
export interface ListingEntry {
  sku: ListedSku;
  notes: Notes;
  status: ListingStatus;
  issues: ListingIssue[];
  /** When the offer was last read from Amazon after it was sent, or 0 if never. */
  readAt: number;
}

/** Recalculates the MAP warning, because the price may have changed since the offer was sent. */
function issuesOf(sku: ListedSku, notes: Notes): ListingIssue[] {
  const { price, map, removed } = sku.offer;
  if (removed !== null) return [];
  const others = (notes.issues ?? seededIssues(sku)).filter(({ code }) => code !== ISSUES.belowMap.code);
  return map !== null && price < map ? [...others, ISSUES.belowMap] : others;
}

function entryOf(sku: ListedSku, stored: Stored): ListingEntry {
  const notes = stored.notes.get(sku.sku) ?? {};
  const { checkedAt = 0, sentAt = 0 } = notes;
  const readAt = Math.max(stored.lastImport?.at ?? 0, checkedAt);
  return {
    sku,
    notes,
    status: statusOf(sku, notes),
    issues: issuesOf(sku, notes),
    readAt: readAt < sentAt ? 0 : readAt,
  };
}

/** The SKUs whose listings Amazon has suppressed. */
export function suppressedSkus(workspace: Workspace): Set<string> {
  const stored = storedOf(workspace);
  const isSuppressed = ({ enforcement_actions: actions }: ListingIssue) =>
    actions.includes("LISTING_SUPPRESSED");
  return new Set(
    offersOf(workspace).flatMap((sku) => (entryOf(sku, stored).issues.some(isSuppressed) ? sku.sku : [])),
  );
}

/** The stored listings, newest first. */
export function listingsOf(workspace: Workspace): ListingEntry[] {
  const stored = storedOf(workspace);
  return offersOf(workspace)
    .map((sku) => entryOf(sku, stored))
    .filter(({ notes, readAt }) => notes.awaits !== "offer" && (readAt || notes.sentAt))
    .sort((a, b) => b.sku.offer.listed - a.sku.offer.listed || b.sku.index - a.sku.index);
}

/** Includes offers that were sent but not checked yet, so that the user doesn't create them again. */
export const listingsOn = (workspace: Workspace, asin: string) =>
  accountOf(workspace)
    .skusOf(asin)
    .filter(hasOffer)
    .map((sku) => entryOf(sku, storedOf(workspace)));

const idOf = ({ id }: Workspace, { index }: Sku) => `L${hash(id)}-${index + 1}`;

export const findListing = (workspace: Workspace, id: string) =>
  entryOf(
    found(
      offersOf(workspace).find((sku) => idOf(workspace, sku) === id),
      "This listing doesn't exist.",
    ),
    storedOf(workspace),
  );

export function listingRecord(
  workspace: Workspace,
  { sku, notes, status, issues, readAt }: ListingEntry,
): Listing {
  const { offer, product, channel } = sku;
  const { sent, awaits } = notes;
  const isFbm = channel === "FBM";
  return {
    id: idOf(workspace, sku),
    sku: sku.sku,
    asin: sku.asin,
    item_name: sku.title,
    image_url: product?.image ?? null,
    condition_type: sku.condition,
    fulfillment: channel,
    fulfillment_channel: isFbm ? "DEFAULT" : "AMAZON_NA",
    price: money(offer.price),
    currency: sku.marketplace.currency,
    quantity: isFbm ? sku.available : null,
    status,
    statuses: AMAZON_STATUSES[status],
    error_count: errorCount(issues),
    warning_count: issues.filter(({ severity }) => severity === "WARNING").length,
    issues,
    min_price: money(offer.min),
    max_price: money(offer.max),
    map_price: money(offer.map),
    handling_time_days: isFbm ? (sent?.handling_time_days ?? 2) : null,
    product_type: product && productTypeOf(product),
    fnsku: sku.fnsku,
    prep_category: sent?.prep_category ?? null,
    prep_types: sent?.prep_types ?? [],
    created_at_amazon: iso(calendarOf(workspace).startOf(offer.listed)),
    updated_at_amazon: iso(calendarOf(workspace).startOf(offer.changed)),
    removed_at: offer.removed === null || awaits ? null : iso(calendarOf(workspace).startOf(offer.removed)),
    source: sourceOf(workspace),
    synced_at: readAt ? iso(readAt) : null,
    synced_operation: !readAt ? null : readAt === notes.checkedAt ? "getListingsItem" : "searchListingsItems",
  };
}

export function lastImportOf(workspace: Workspace): ListingImport | null {
  const last = storedOf(workspace).lastImport;
  return (
    last && { items: last.items, complete: !last.message, message: last.message, finished_at: iso(last.at) }
  );
}

const importMode = switchOf("listings.import", ["complete", "stops"]);
const STOPPED = "Amazon throttled the import before it was complete. Import again to get the rest.";

/** Imports all listings from Amazon. Only a complete import can detect deleted listings. */
export function importListings(workspace: Workspace, now: number): ListingImport {
  const stored = storedOf(workspace);
  const isComplete = importMode(workspace) === "complete";
  const known = new Set(listingsOf(workspace).map(({ sku }) => sku));
  const all = offersOf(workspace).map((sku) => entryOf(sku, stored));

  const live = all.filter(({ sku }) => sku.offer.removed === null);
  const read = isComplete ? live : live.slice(0, Math.ceil(live.length / 2));
  const gone = all.filter(({ sku, notes }) => isComplete && sku.offer.removed !== null && notes.awaits);
  const counts = {
    created: read.filter(({ sku }) => !known.has(sku)).length,
    updated: read.filter(
      ({ sku, notes, readAt }) =>
        known.has(sku) && (notes.awaits || sku.offer.changed > calendarOf(workspace).dayAt(readAt)),
    ).length,
    removed: gone.length,
  };
  for (const { notes } of [...read, ...gone]) delete notes.awaits;
  const message = isComplete ? null : STOPPED;
  stored.lastImport = { at: now, items: read.length, message };
  return { ...counts, items: read.length, complete: isComplete, message, finished_at: iso(now) };
}
