/**
 * The changes that people make to the record, as plain data. They're saved with their day and applied again after a
 * restart.
 */
import { sumBy } from "#shared/arithmetic.ts";
import {
  addArrival,
  addConsignment,
  type Books,
  closeConsignment,
  type Deposit,
  insertLot,
  updateReceived,
} from "./books.ts";
import { type Day, FIRST_DAY } from "./days.ts";
import { createLine, type Line, type LineKind, NO_SKU } from "./ledger.ts";
import type { Cents } from "./money.ts";
import { getImportedOrderNumber, isSimulatedOrder } from "./orders.ts";
import { isFromAmazon } from "./settlements.ts";
import { findEnteredLot, isClaim, isListed, type Lot, type Prices, type Sku } from "./sku.ts";
import { reprice } from "./trade.ts";

/** A buy cost for a SKU. An unknown SKU is created without an offer. */
export interface NewLot extends Omit<Lot, "id"> {
  /** The ID of the lot to replace, if any. It must belong to this SKU. */
  id?: string;
  sku: string;
  asin?: string | null;
}

/** Creates a SKU, or lists an existing one again. */
export interface NewListing extends Partial<Prices> {
  sku: string;
  asin: string;
  channel: Sku["channel"];
  condition: string;
  price: Cents;
  /** FBM only. */
  quantity?: number;
}

/** A line of a settlement report. Amounts have the same sign as in the report. */
export interface ImportedLine {
  /** Identifies the line, so that uploading it again doesn't add a copy. Starts with a `createLineKey`. */
  key: string;
  day: Day;
  kind: Exclude<LineKind, "cancelled" | "reserve">;
  sku: string | null;
  order: string | null;
  units: number;
  amount: Cents;
  referral?: Cents;
  fulfilment?: Cents;
  promotion?: Cents;
}

/** `claim` is the ID of the buy cost that was, or will be, entered with these units. */
export type UnitsBySku = { sku: string; units: number; claim?: string | null }[];

/**
 * A series of price changes. A repricer changes most prices every day, so this saves each SKU as an index into the
 * saved names.
 */
export interface Repricing {
  type: "repricing";
  skus: number[];
  prices: Cents[];
}

/** `rate` is how many orders a day a new SKU is expected to get. */
export type Change =
  | { type: "lots"; lots: (NewLot & { id: string })[] }
  | { type: "lot removed"; id: string }
  | { type: "listing"; listing: NewListing; rate: number }
  | { type: "prices"; sku: string; prices: Partial<Prices> }
  | Repricing
  | { type: "removal"; sku: string }
  | { type: "sent"; id: string; items: UnitsBySku; fees?: Cents; leaves?: Day }
  | { type: "received"; id: string; items: UnitsBySku; closed: boolean }
  | { type: "recalled"; id: string }
  | { type: "import"; lines: ImportedLine[]; deposits?: Deposit[] };

/**
 * Returns the two unit counts that people may enter with their stock's first buy cost: the units that can be sold, and
 * all units.
 */
const getUnitCounts = ({ available, reserved, inbound }: Sku) => [available, available + reserved + inbound];

/** `day` is the first day that isn't on record yet. A change to something that no longer exists does nothing. */
export function applyChange(books: Books, change: Change, day: Day, names: readonly string[] = []): void {
  switch (change.type) {
    case "lots":
      addEnteredLots(books, change.lots, day);
      break;
    case "lot removed":
      removeEnteredLot(books, change.id, day);
      break;
    case "listing":
      saveListing(books, change, day);
      break;
    case "prices":
      setPrices(books, change.sku, change.prices, day);
      break;
    case "repricing":
      for (const [i, nameIndex] of change.skus.entries())
        setPrices(books, names[nameIndex]!, { price: change.prices[i]! }, day);
      break;
    case "removal":
      endListing(books, change.sku, day);
      break;
    case "sent":
      sendConsignment(books, change, day);
      break;
    case "received":
      receiveConsignment(books, change, day);
      break;
    case "recalled":
      recallConsignment(books, change.id);
      break;
    case "import":
      // Check the lines again. Amazon may have been connected since the upload, and may have provided them already.
      addImportedLines(books, findNewLines(books, change.lines));
      for (const deposit of findNewDeposits(books, change.deposits))
        books.deposits.set(deposit.settlement, deposit);
  }
}

function addEnteredLots(books: Books, lots: readonly (NewLot & { id: string })[], day: Day): void {
  for (const { sku: name, asin, ...lot } of lots) {
    const sku = books.getOrCreateSku(name);
    if (asin && !sku.asin) books.setAsin(sku, asin);
    addEnteredLot(sku, lot, day);
    books.skusToRecount.add(sku);
  }
}

/** Adds a lot, or replaces the one with the same ID. */
function addEnteredLot(sku: Sku, lot: Lot, day: Day): void {
  const previousLot = sku.lots.find(({ id }) => id === lot.id);
  dropLot(sku, lot.id);
  const enteredOn = previousLot?.enteredOn ?? day;
  if (isClaim(lot)) {
    sku.claims.push({ ...lot, enteredOn });
    return;
  }
  const isOfStock = previousLot ? previousLot.isOfStock : isCountOfStock(sku, lot, day);
  insertLot(sku, { ...lot, enteredOn, ...(isOfStock && { isOfStock }) });
}

/** Whether a new lot is for the units that Amazon already has, rather than for a purchase. */
function isCountOfStock(sku: Sku, lot: Lot, day: Day): boolean {
  // Accept tomorrow's date too. Forms suggest the date in UTC, which can be a day ahead of the marketplace.
  const isDatedToday = lot.day === day || lot.day === day + 1;
  if (!isDatedToday || sku.channel !== "FBA") return false;
  const hasPurchases = !sku.lots.every(isClaim);
  const claimedUnits = sumBy(sku.claims, ({ units }) => units);
  if (hasPurchases || lot.units <= claimedUnits) return false;
  // Accept small differences, because people may enter a count that is a few days old.
  return getUnitCounts(sku).some((count) => Math.abs(count - lot.units) <= count / 10);
}

function dropLot(sku: Sku, lotId: string): void {
  sku.lots = sku.lots.filter(({ id }) => id !== lotId);
  sku.claims = sku.claims.filter(({ id }) => id !== lotId);
}

function removeEnteredLot(books: Books, lotId: string, day: Day): void {
  for (const sku of books.skus) {
    const lot = findEnteredLot(sku, lotId);
    if (!lot) continue;
    if (!isClaim(lot)) sku.removedLots.push({ ...lot, removedOn: day });
    dropLot(sku, lotId);
    books.skusToRecount.add(sku);
  }
}

export function findLot({ skus }: Books, id: string): { sku: Sku; lot: Lot } | undefined {
  for (const sku of skus) {
    const lot = sku.lots.find((it) => it.id === id);
    if (lot) return { sku, lot };
  }
  return undefined;
}

function sendConsignment(books: Books, change: Change & { type: "sent" }, day: Day): void {
  const { id, fees = 0, leaves } = change;
  const items = [...sumUnitsBySku(change.items)].map(([name, units]) => ({
    sku: books.getOrCreateSku(name),
    units,
    received: 0,
    claim: change.items.find((it) => it.sku === name)?.claim,
  }));
  for (const { sku, units } of items) sku.inbound += units;
  addConsignment(books, { id, sent: day, leaves, due: null, closed: false, fees, items });
  books.owedFees += fees;
}

const findOpenConsignment = ({ consignments }: Books, id: string) =>
  consignments.findLast((it) => it.id === id && !it.closed);

function receiveConsignment(books: Books, change: Change & { type: "received" }, day: Day): void {
  const consignment = findOpenConsignment(books, change.id);
  if (!consignment) return;
  const receivedUnits = sumUnitsBySku(change.items);
  for (const item of consignment.items) updateReceived(item, receivedUnits.get(item.sku.name) ?? 0, day);
  if (change.closed) closeConsignment(consignment);
}

function recallConsignment(books: Books, id: string): void {
  const consignment = findOpenConsignment(books, id);
  if (!consignment) return;
  for (const item of consignment.items) {
    item.sku.inbound -= Math.max(0, item.units - item.received);
    item.units = item.received;
    books.skusToRecount.add(item.sku);
  }
  books.owedFees -= consignment.fees ?? 0;
  closeConsignment(consignment);
}

function sumUnitsBySku(items: UnitsBySku): Map<string, number> {
  const unitsBySku = new Map<string, number>();
  for (const { sku, units } of items) unitsBySku.set(sku, (unitsBySku.get(sku) ?? 0) + units);
  return unitsBySku;
}

function saveListing(books: Books, change: Change & { type: "listing" }, day: Day): void {
  const { listing, rate } = change;
  const { price, min = null, max = null, map = null, quantity } = listing;
  const sku = books.getOrCreateSku(listing.sku);
  const habit = books.habits[sku.index]!;
  // If the seller has another SKU for this product, use that SKU's order rate.
  const otherSku = books.byAsin
    .get(listing.asin)
    ?.find(({ offer, marketplace }) => offer && marketplace === sku.marketplace);
  if (!sku.offer) {
    habit.rate = otherSku ? books.habits[otherSku.index]!.rate : rate || habit.rate;
    habit.isAdvertised = false;
  }
  if (sku.channel !== listing.channel) {
    // Units at Amazon are returned to the seller. Units that the seller already has stay with the seller.
    if (sku.channel === "FBA") sku.homeMoves.push({ day, units: sku.available + sku.reserved });
    Object.assign(sku, { available: 0, reserved: 0, arrivals: [] });
  }
  books.setAsin(sku, listing.asin);
  books.setChannel(sku, listing.channel);
  sku.condition = listing.condition;
  sku.offer = {
    price,
    min,
    max,
    map,
    firstListed: sku.offer?.firstListed ?? day,
    listed: isListed(sku) ? sku.offer.listed : day,
    lastEnded: sku.offer?.removed ?? sku.offer?.lastEnded,
    changed: day,
    removed: null,
  };
  setPrices(books, sku.name, { price }, day);
  if (sku.channel === "FBA" || quantity === undefined) return;
  if (quantity > sku.available) {
    addArrival(sku, quantity - sku.available, day);
  } else {
    sku.lost += sku.available - quantity;
    sku.available = quantity;
  }
}

function endListing(books: Books, name: string, day: Day): void {
  const sku = books.byName.get(name);
  if (!sku || !isListed(sku)) return;
  sku.offer.removed = day;
  // The units are no longer on offer, but the seller still has them.
  if (sku.channel === "FBM") sku.available = 0;
}

function setPrices(books: Books, name: string, prices: Partial<Prices>, day: Day): void {
  const sku = books.byName.get(name);
  if (!sku || !isListed(sku)) return;
  const habit = books.habits[sku.index]!;
  Object.assign(sku.offer, prices, { changed: day });
  habit.markup = null;
  reprice(sku, habit, day);
}

/** The start of a line's key. Callers add a number to tell equal lines of a settlement apart. */
export const createLineKey = (settlement: string, description: string, line: Omit<ImportedLine, "key">) =>
  JSON.stringify([settlement, description, line]);

/** Reads the settlement and the description from the start of a key. */
function parseLineKey(key: string): { settlement?: string; description?: string } {
  const [, settlement, description] = /^\["((?:[^"\\]|\\.)*)","((?:[^"\\]|\\.)*)"/.exec(key) ?? [];
  return { settlement, description };
}

/** Returns the lines that can be added to the record and aren't on it yet. */
export function findNewLines(books: Books, lines: readonly ImportedLine[]): ImportedLine[] {
  const newLines = lines.filter(({ key, day, order }) => {
    const isOnRecord = day >= FIRST_DAY && day <= books.lastDay;
    if (!isOnRecord || books.importedLineKeys.has(key)) return false;
    const isAmazonOrder = books.hasAmazon && order !== null && isSimulatedOrder(books, order);
    return !isAmazonOrder && !isFromAmazon(books, parseLineKey(key).settlement ?? "");
  });
  const lineByKey = new Map(newLines.map((line) => [line.key, line]));
  return [...lineByKey.values()];
}

export const findNewDeposits = (books: Books, deposits: readonly Deposit[] = []) =>
  deposits.filter(({ settlement }) => !books.deposits.has(settlement) && !isFromAmazon(books, settlement));

function addImportedLines(books: Books, lines: readonly ImportedLine[]): void {
  for (const [day, dayLines] of Map.groupBy(lines, (line) => line.day)) {
    const postedLines = dayLines.map((line) => postImportedLine(books, line));
    addToUpload(books, day, postedLines);
    books.ledger.add(
      day,
      postedLines.sort((a, b) => a.order - b.order),
    );
  }
}

/** Returns the line for the ledger. Also reduces the stock if the line is a sale. */
function postImportedLine(books: Books, line: ImportedLine): Line {
  const { key, day, kind, order, units } = line;
  books.importedLineKeys.add(key);
  const sku = line.sku === null ? null : books.getOrCreateSku(line.sku);
  if (sku && kind === "sale") {
    // Only reduce the stock if Amazon's own count doesn't include this sale yet.
    if (!books.hasAmazon || day > books.lastAmazonDay) sku.available -= Math.min(units, sku.available);
    sku.reportedSold += units;
  }
  // Reserves are imported as "other", so recognize them by their description. Importing them as another kind would
  // change the keys of lines that were uploaded before.
  const isReserve = kind === "other" && /\breserve\b/i.test(parseLineKey(key).description ?? "");
  return {
    ...createLine(isReserve ? "reserve" : kind, line.amount, sku?.index ?? NO_SKU),
    order: order === null ? 0 : getImportedOrderNumber(books, order, day),
    units,
    referral: line.referral ?? 0,
    fulfilment: line.fulfilment ?? 0,
    promotion: line.promotion ?? 0,
  };
}

/** Adds lines to the totals of what was uploaded for a day. */
function addToUpload({ uploads }: Books, day: Day, lines: readonly Line[]): void {
  const previous = uploads.get(day) ?? { lines: 0, cash: 0, hasSales: false };
  uploads.set(day, {
    lines: previous.lines + lines.length,
    cash: previous.cash + sumBy(lines, (it) => it.amount + it.referral + it.fulfilment + it.promotion),
    hasSales: previous.hasSales || lines.some(({ kind }) => kind === "sale"),
  });
}
