/*
 * Builds the listings of a workspace from the account's SKUs that have an offer, plus a
 * per-workspace state that holds notes for each SKU and the last import. `createEntry` joins the
 * two into a status, issues and a read time, and the lists and lookups here go through it before
 * `toListingRecord` shapes the full record. Entries are computed on demand and never stored, so
 * one made before a note or import changes can be out of date. Importing compares entries made
 * beforehand with the offers, then clears what was awaited and replaces the last import.
 */
import type {
  Listing,
  ListingImport,
  ListingIssue,
  ListingStatus,
  OfferPayload,
} from "#core/api/records/listings.ts";
import { HOUR, toIsoString } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import { defineSwitch } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { getCalendar } from "#service/shop/days.ts";
import { centsToAmount } from "#service/shop/money.ts";
import type { ListedSku, Sku } from "#service/shop/sku.ts";
import { countErrors, ISSUES } from "./issues.ts";
import { getProductType } from "./product-types.ts";

/** Data about a listing that isn't stored with the account. */
interface ListingNotes {
  /** The offer as it was sent from Zanquill. */
  sent?: OfferPayload;
  /**
   * When set, even to an empty array, these replace the sample issues.
   */
  issues?: ListingIssue[];
  /**
   * Reads older than this don't count, because they can't have seen what was sent.
   */
  sentAt?: number;
  /** What Amazon hasn't confirmed yet: a change to the listing, or the offer itself if Amazon's response was lost. */
  awaits?: "offer" | "change";
  /**
   * Kept apart from the import time, so that a record can name the operation that read the listing
   * last.
   */
  individuallyReadAt?: number;
}

/**
 * The objects in here are changed in place: imports assign `lastImport` and delete `awaits` from
 * notes.
 */
interface StoredListings {
  notes: Map<string, ListingNotes>;
  lastImport: { at: number; items: number; message: string | null } | null;
}

/**
 * Narrows the type so that callers can use `offer` without null checks. A removed offer still
 * passes, because removal is a field of the offer.
 */
const hasOffer = (sku: Sku): sku is ListedSku => sku.offer !== null;

const getOfferedSkus = (workspace: Workspace) => getAccount(workspace).skus.filter(hasOffer);

/** Whether the workspace starts with a history of listings. */
export const hasListingHistory = ({ sample }: Workspace) =>
  sample === "live" || sample === "europe" || sample === "demo";

/**
 * A workspace with a history starts as if an import had finished three hours ago, covering the
 * offers that aren't removed. Others start with null, so their listings count as unread.
 */
const getStoredListings = defineState("listings.stored", (workspace: Workspace): StoredListings => {
  const items = getOfferedSkus(workspace).filter(({ offer }) => offer.removed === null).length;
  const at = workspace.clock.now() - 3 * HOUR;
  return { notes: new Map(), lastImport: hasListingHistory(workspace) ? { at, items, message: null } : null };
});

export const getImportTime = (workspace: Workspace) => getStoredListings(workspace).lastImport?.at ?? null;

/**
 * Merges shallowly: fields missing from `changes` stay, but a new `sent` replaces the old one as a
 * whole. The map gets a new object, so entries created earlier still hold the previous notes.
 */
export function updateListingNotes(workspace: Workspace, sku: string, changes: ListingNotes): void {
  const { notes } = getStoredListings(workspace);
  notes.set(sku, { ...notes.get(sku), ...changes });
}

/** The FBA prep that was chosen with the offer. Its category is "UNKNOWN" if only the types were chosen. */
export function findPrep(workspace: Workspace, sku: string): { category: string; types: string[] } | null {
  // A SKU without notes, or with notes but nothing sent, falls back to an empty object and ends up
  // as null below.
  const { prep_category: category, prep_types: types = [] } =
    getStoredListings(workspace).notes.get(sku)?.sent ?? {};
  return category || types.length > 0 ? { category: category ?? "UNKNOWN", types } : null;
}

/** The unit cost that was entered with the offer. */
export const findOfferedCost = (workspace: Workspace, sku: string) =>
  getStoredListings(workspace).notes.get(sku)?.sent?.cost ?? null;

export const getSource = ({ mode }: Workspace) => (mode === "demo" ? "demo" : "amazon_spapi");

/**
 * The bucket comes from the SKU's name, so a SKU keeps its issues between requests. For example,
 * bucket 3 without stock gets both the suppression and the origin issue, bucket 10 without stock
 * only the suppression, and bucket 10 with stock neither.
 */
function createSampleIssues({ name, available, product }: Sku): ListingIssue[] {
  const bucket = hash(`issues ${name}`) % 100;
  // Only suppress listings without stock. The others have sales, which a suppressed listing can't have.
  const isSuppressed = available === 0 && bucket < 15;
  // Conditions that don't hold leave falsy values in the array, which the filter drops.
  return [
    isSuppressed && ISSUES.suppressed,
    bucket < 6 && ISSUES.noOrigin,
    product?.hazmat && ISSUES.hazmat,
  ].filter((issue) => !!issue);
}

/**
 * The order matters: an unconfirmed change hides the stock and removal state until it is
 * confirmed. After that, 0 available and 5 inbound gives "discoverable", and 0 of both gives
 * "inactive".
 */
function getStatus({ offer, available, inbound }: ListedSku, { awaits }: ListingNotes): ListingStatus {
  if (awaits) return "unknown";
  if (offer.removed !== null) return "inactive";
  if (available > 0) return "buyable";
  return inbound > 0 ? "discoverable" : "inactive";
}

/**
 * "inactive" and "unknown" both map to an empty list, so only the record's `status` tells them
 * apart.
 */
const AMAZON_STATUSES = {
  buyable: ["BUYABLE", "DISCOVERABLE"],
  discoverable: ["DISCOVERABLE"],
  inactive: [],
  unknown: [],
};

/** A SKU with the fields that lists filter by. `toListingRecord` creates the full record. */
export interface ListingEntry {
  listedSku: ListedSku;
  /**
   * The stored object itself if the SKU has notes, which lets an import clear `awaits` through the
   * entry. Otherwise it's a new empty object that isn't in the map.
   */
  notes: ListingNotes;
  status: ListingStatus;
  issues: ListingIssue[];
  /** When the offer was last read from Amazon after it was sent, or 0 if never. */
  readAt: number;
}

/** Recalculates the MAP warning, because the price may have changed since the offer was sent. */
function getIssues(sku: ListedSku, notes: ListingNotes): ListingIssue[] {
  const { price, map, removed } = sku.offer;
  if (removed !== null) return [];
  // Drops a MAP warning that came with the stored issues, so that it can't appear twice or outlive
  // a price increase.
  const otherIssues = (notes.issues ?? createSampleIssues(sku)).filter(
    ({ code }) => code !== ISSUES.belowMap.code,
  );
  // A price equal to the MAP is fine: with a MAP of 2000 cents, 1999 adds the warning and 2000
  // doesn't.
  return map !== null && price < map ? [...otherIssues, ISSUES.belowMap] : otherIssues;
}

function createEntry(listedSku: ListedSku, stored: StoredListings): ListingEntry {
  const notes = stored.notes.get(listedSku.name) ?? {};
  const { individuallyReadAt = 0, sentAt = 0 } = notes;
  // An import covers the listing as well as an individual read does, so the later of the two
  // counts.
  const lastReadAt = Math.max(stored.lastImport?.at ?? 0, individuallyReadAt);
  // With an import at 400 and an offer sent at 500, `readAt` becomes 0 until a read at 500 or
  // later. If nothing was sent, `sentAt` is 0 and the last read counts.
  const wasReadSinceSent = lastReadAt >= sentAt;
  return {
    listedSku,
    notes,
    status: getStatus(listedSku, notes),
    issues: getIssues(listedSku, notes),
    readAt: wasReadSinceSent ? lastReadAt : 0,
  };
}

/** The SKUs whose listings Amazon has suppressed. */
export function getSuppressedSkus(workspace: Workspace): Set<string> {
  const stored = getStoredListings(workspace);
  const isSuppressed = ({ enforcement_actions: actions }: ListingIssue) =>
    actions.includes("LISTING_SUPPRESSED");
  // Removed offers never appear here, because their entries have no issues.
  const suppressedSkus = getOfferedSkus(workspace).filter((listedSku) =>
    createEntry(listedSku, stored).issues.some(isSuppressed),
  );
  return new Set(suppressedSkus.map(({ name }) => name));
}

/** The stored listings, newest first. */
export function getListings(workspace: Workspace): ListingEntry[] {
  const stored = getStoredListings(workspace);
  // Leaves out offers that still await their first confirmation, and SKUs that were neither read
  // nor sent. Listings from the same day are ordered by index, highest first.
  return getOfferedSkus(workspace)
    .map((sku) => createEntry(sku, stored))
    .filter(({ notes, readAt }) => notes.awaits !== "offer" && (readAt || notes.sentAt))
    .sort(
      (a, b) => b.listedSku.offer.listed - a.listedSku.offer.listed || b.listedSku.index - a.listedSku.index,
    );
}

/** Includes offers that were sent but not checked yet, so that the user doesn't create them again. */
export const getListingsByAsin = (workspace: Workspace, asin: string) =>
  getAccount(workspace)
    .getSkusByAsin(asin)
    .filter(hasOffer)
    .map((sku) => createEntry(sku, getStoredListings(workspace)));

/**
 * The ID isn't stored but derived from the workspace and the SKU's position, so index 0 ends in
 * "-1". It stays valid only as long as a SKU keeps its index.
 */
const getListingId = ({ id }: Workspace, { index }: Sku) => `L${hash(id)}-${index + 1}`;

/**
 * Finds the SKU by computing the ID of one after another. Unlike `getListings`, it also accepts
 * offers that await confirmation or were never read.
 */
export const requireListing = (workspace: Workspace, id: string) =>
  createEntry(
    requireFound(
      getOfferedSkus(workspace).find((sku) => getListingId(workspace, sku) === id),
      "This listing doesn't exist.",
    ),
    getStoredListings(workspace),
  );

/**
 * Quantity and handling time are only given for FBM, where the handling time is 2 days unless
 * another was sent. Offer dates are stored as days and become the start of that day. `removed_at`
 * stays null while something is awaited, in line with the "unknown" status.
 */
export function toListingRecord(
  workspace: Workspace,
  { listedSku, notes, status, issues, readAt }: ListingEntry,
): Listing {
  const { offer, product, channel } = listedSku;
  const { sent, awaits } = notes;
  const isFbm = channel === "FBM";
  // True only if the individual read is the last one that counts. If it has the same time as the
  // import, the individual read wins.
  const wasReadIndividually = readAt === notes.individuallyReadAt;
  const readOperation = wasReadIndividually ? "getListingsItem" : "searchListingsItems";
  return {
    id: getListingId(workspace, listedSku),
    sku: listedSku.name,
    asin: listedSku.asin,
    item_name: listedSku.title,
    image_url: product?.image ?? null,
    condition_type: listedSku.condition,
    fulfillment: channel,
    fulfillment_channel: isFbm ? "DEFAULT" : "AMAZON_NA",
    price: centsToAmount(offer.price),
    currency: listedSku.marketplace.currency,
    quantity: isFbm ? listedSku.available : null,
    status,
    statuses: AMAZON_STATUSES[status],
    error_count: countErrors(issues),
    warning_count: issues.filter(({ severity }) => severity === "WARNING").length,
    issues,
    min_price: centsToAmount(offer.min),
    max_price: centsToAmount(offer.max),
    map_price: centsToAmount(offer.map),
    handling_time_days: isFbm ? (sent?.handling_time_days ?? 2) : null,
    product_type: product && getProductType(product),
    fnsku: listedSku.fnsku,
    prep_category: sent?.prep_category ?? null,
    prep_types: sent?.prep_types ?? [],
    created_at_amazon: toIsoString(getCalendar(workspace).startOf(offer.listed)),
    updated_at_amazon: toIsoString(getCalendar(workspace).startOf(offer.changed)),
    removed_at:
      offer.removed === null || awaits ? null : toIsoString(getCalendar(workspace).startOf(offer.removed)),
    source: getSource(workspace),
    synced_at: readAt ? toIsoString(readAt) : null,
    synced_operation: readAt ? readOperation : null,
  };
}

/**
 * Completeness isn't stored: an import without a message was complete.
 */
export function getLastImport(workspace: Workspace): ListingImport | null {
  const lastImport = getStoredListings(workspace).lastImport;
  return (
    lastImport && {
      items: lastImport.items,
      complete: !lastImport.message,
      message: lastImport.message,
      finished_at: toIsoString(lastImport.at),
    }
  );
}

const getImportMode = defineSwitch("listings.import", ["complete", "stops"]);
const STOPPED_MESSAGE = "Amazon throttled the import before it was complete. Import again to get the rest.";

/** Imports all listings from Amazon. Only a complete import can detect deleted listings. */
export function importListings(workspace: Workspace, now: number): ListingImport {
  const stored = getStoredListings(workspace);
  const isComplete = getImportMode(workspace) === "complete";
  // Must run before the notes and `lastImport` change below, since `getListings` depends on both.
  // The set compares SKU objects by identity, not by name.
  const knownSkus = new Set(getListings(workspace).map(({ listedSku }) => listedSku));
  const entries = getOfferedSkus(workspace).map((sku) => createEntry(sku, stored));

  const activeEntries = entries.filter(({ listedSku }) => listedSku.offer.removed === null);
  // A stopped import rounds up, so 5 active offers give 3 imported ones and a single offer is
  // still imported.
  const importedEntries = isComplete
    ? activeEntries
    : activeEntries.slice(0, Math.ceil(activeEntries.length / 2));
  // A removal is reported once: it needs `awaits`, which is deleted below.
  const removedEntries = entries.filter(
    ({ listedSku, notes }) => isComplete && listedSku.offer.removed !== null && notes.awaits,
  );
  // Changes are stored by day, so one made on the day of the last read doesn't count unless it is
  // still awaited.
  const hasChangedSinceRead = ({ listedSku, notes, readAt }: ListingEntry) =>
    notes.awaits !== undefined || listedSku.offer.changed > getCalendar(workspace).getDayAt(readAt);
  const counts = {
    created: importedEntries.filter(({ listedSku }) => !knownSkus.has(listedSku)).length,
    updated: importedEntries.filter((entry) => knownSkus.has(entry.listedSku) && hasChangedSinceRead(entry))
      .length,
    removed: removedEntries.length,
  };
  // Confirms what was awaited, in the stored notes. This has to follow the counts, which read
  // `awaits`. SKUs that a stopped import didn't reach keep theirs.
  for (const { notes } of [...importedEntries, ...removedEntries]) delete notes.awaits;
  const message = isComplete ? null : STOPPED_MESSAGE;
  stored.lastImport = { at: now, items: importedEntries.length, message };
  return {
    ...counts,
    items: importedEntries.length,
    complete: isComplete,
    message,
    finished_at: toIsoString(now),
  };
}
