/**
 * The changes that people make to the record, as plain data. They're saved with their day and applied again after a
 * restart.
 */
import { sumOf } from "#shared/arithmetic.ts";
import { arrive, type Books, checkIn, close, type Deposit, fileLot, leave } from "./books.ts";
import { type Day, FIRST_DAY } from "./days.ts";
import { charge, type Kind, NO_SKU } from "./ledger.ts";
import type { Cents } from "./money.ts";
import { importedOrder, isTraded } from "./orders.ts";
import { isOwn } from "./settlements.ts";
import { enteredLot, isClaim, isListed, type Lot, type Prices, type Sku } from "./sku.ts";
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
  /** Identifies the line, so that uploading it again doesn't add a copy. Starts with a `lineKey`. */
  key: string;
  day: Day;
  kind: Exclude<Kind, "cancelled" | "reserve">;
  sku: string | null;
  order: string | null;
  units: number;
  amount: Cents;
  referral?: Cents;
  fulfilment?: Cents;
  promotion?: Cents;
}

/** `claim` is the ID of the buy cost that was, or will be, entered with these units. */
export type Units = { sku: string; units: number; claim?: string | null }[];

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
  | { type: "sent"; id: string; items: Units; fees?: Cents; leaves?: Day }
  | { type: "received"; id: string; items: Units; closed: boolean }
  | { type: "recalled"; id: string }
  | { type: "import"; lines: ImportedLine[]; deposits?: Deposit[] };

/**
 * Returns the two unit counts that people may enter with their stock's first buy cost: the units that can be sold, and
 * all units.
 */
const countsOf = ({ available, reserved, inbound }: Sku) => [available, available + reserved + inbound];

/** `day` is the first day that isn't on record yet. A change to something that no longer exists does nothing. */
export function apply(books: Books, change: Change, day: Day, names: readonly string[] = []): void {
  const open = (id: string) => books.consignments.findLast((it) => it.id === id && !it.closed);
  switch (change.type) {
    case "lots":
      for (const { sku: name, asin, ...lot } of change.lots) {
        const sku = books.skuFor(name);
        if (asin && !sku.asin) books.setAsin(sku, asin);
        fileEntered(sku, lot, day);
        books.uncounted.add(sku);
      }
      return;
    case "lot removed":
      for (const sku of books.skus) {
        const lot = enteredLot(sku, change.id);
        if (!lot) continue;
        if (!isClaim(lot)) sku.removedLots.push({ ...lot, removedOn: day });
        sku.lots = sku.lots.filter(({ id }) => id !== change.id);
        sku.claims = sku.claims.filter(({ id }) => id !== change.id);
        books.uncounted.add(sku);
      }
      return;
    case "listing":
      list(books, change, day);
      return;
    case "prices":
      setPrices(books, change.sku, change.prices, day);
      return;
    case "repricing":
      for (const [i, place] of change.skus.entries())
        setPrices(books, names[place]!, { price: change.prices[i]! }, day);
      return;
    case "removal": {
      const sku = books.byName.get(change.sku);
      if (!sku || !isListed(sku)) return;
      sku.offer.removed = day;
      // The units are no longer on offer, but the seller still has them.
      if (sku.channel === "FBM") sku.available = 0;
      return;
    }
    case "sent": {
      const items = [...merged(change.items)].map(([name, units]) => ({
        sku: books.skuFor(name),
        units,
        received: 0,
        claim: change.items.find((it) => it.sku === name)?.claim,
      }));
      for (const { sku, units } of items) sku.inbound += units;
      const { id, fees = 0, leaves } = change;
      leave(books, { id, sent: day, leaves, due: null, closed: false, fees, items });
      books.owed += fees;
      return;
    }
    case "received": {
      const consignment = open(change.id);
      if (!consignment) return;
      const counted = merged(change.items);
      for (const item of consignment.items) checkIn(item, counted.get(item.sku.sku) ?? 0, day);
      if (change.closed) close(consignment);
      return;
    }
    case "recalled": {
      const consignment = open(change.id);
      if (!consignment) return;
      for (const item of consignment.items) {
        item.sku.inbound -= Math.max(0, item.units - item.received);
        item.units = item.received;
        books.uncounted.add(item.sku);
      }
      books.owed -= consignment.fees ?? 0;
      close(consignment);
      return;
    }
    case "import":
      // Check the lines again. Amazon may have been connected since the upload, and may have provided them already.
      post(books, unseen(books, change.lines));
      for (const deposit of unseenDeposits(books, change.deposits))
        books.deposits.set(deposit.settlement, deposit);
  }
}

/** Adds a lot, or replaces the one with the same ID. */
function fileEntered(sku: Sku, lot: Lot, day: Day): void {
  const isOther = ({ id }: Lot) => id !== lot.id;
  const before = sku.lots.find((it) => !isOther(it));
  sku.lots = sku.lots.filter(isOther);
  sku.claims = sku.claims.filter(isOther);
  if (isClaim(lot)) {
    sku.claims.push({ ...lot, enteredOn: before?.enteredOn ?? day });
    return;
  }
  // Accept tomorrow's date too. Forms suggest the date in UTC, which can be a day ahead of the marketplace.
  const isOfToday = lot.day === day || lot.day === day + 1;
  const isOfStock = before
    ? before.isOfStock
    : isOfToday &&
      sku.channel === "FBA" &&
      sku.lots.every(isClaim) &&
      lot.units > sumOf(sku.claims, ({ units }) => units) &&
      // Accept small differences, because people may enter a count that is a few days old.
      countsOf(sku).some((count) => Math.abs(count - lot.units) <= count / 10);
  fileLot(sku, { ...lot, enteredOn: before?.enteredOn ?? day, ...(isOfStock && { isOfStock }) });
}

export function findLot({ skus }: Books, id: string): { sku: Sku; lot: Lot } | undefined {
  for (const sku of skus) {
    const lot = sku.lots.find((it) => it.id === id);
    if (lot) return { sku, lot };
  }
  return undefined;
}

function merged(items: Units): Map<string, number> {
  const all = new Map<string, number>();
  for (const { sku, units } of items) all.set(sku, (all.get(sku) ?? 0) + units);
  return all;
}

function list(books: Books, change: Change & { type: "listing" }, day: Day): void {
  const { listing, rate } = change;
  const { price, min = null, max = null, map = null, quantity } = listing;
  const sku = books.skuFor(listing.sku);
  const habit = books.habits[sku.index]!;
  // If the seller has another SKU for this product, use that SKU's order rate.
  const twin = books.byAsin
    .get(listing.asin)
    ?.find(({ offer, marketplace }) => offer && marketplace === sku.marketplace);
  if (!sku.offer) {
    habit.rate = twin ? books.habits[twin.index]!.rate : rate || habit.rate;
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
  setPrices(books, sku.sku, { price }, day);
  if (sku.channel === "FBA" || quantity === undefined) return;
  arrive(sku, quantity - sku.available, day);
  sku.lost += sku.available - quantity;
  sku.available = quantity;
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
export const lineKey = (settlement: string, description: string, line: Omit<ImportedLine, "key">) =>
  JSON.stringify([settlement, description, line]);

/** Reads the settlement and the description from the start of a key. */
function namedIn(key: string): { settlement?: string; description?: string } {
  const [, settlement, description] = /^\["((?:[^"\\]|\\.)*)","((?:[^"\\]|\\.)*)"/.exec(key) ?? [];
  return { settlement, description };
}

/** Returns the lines that can be added to the record and aren't on it yet. */
export function unseen(books: Books, lines: readonly ImportedLine[]): ImportedLine[] {
  const fresh = lines.filter(
    ({ key, day, order }) =>
      day >= FIRST_DAY &&
      day <= books.through &&
      !books.imported.has(key) &&
      !(books.hasAmazon && order && isTraded(books, order)) &&
      !isOwn(books, namedIn(key).settlement ?? ""),
  );
  return [...new Map(fresh.map((line) => [line.key, line])).values()];
}

export const unseenDeposits = (books: Books, deposits: readonly Deposit[] = []) =>
  deposits.filter(({ settlement }) => !books.deposits.has(settlement) && !isOwn(books, settlement));

function post(books: Books, lines: readonly ImportedLine[]): void {
  for (const [day, ofDay] of Map.groupBy(lines, (line) => line.day)) {
    const posted = ofDay.map(({ key, kind, sku: name, order, units, amount, ...fees }) => {
      books.imported.add(key);
      const sku = name === null ? null : books.skuFor(name);
      if (sku && kind === "sale") {
        // Only reduce the stock if Amazon's own count doesn't include this sale yet.
        if (!books.hasAmazon || day > books.until) sku.available -= Math.min(units, sku.available);
        sku.reportedSold += units;
      }
      // Reserves are imported as "other", so recognize them by their description. Importing them as another kind would
      // change the keys of lines that were uploaded before.
      const isReserve = kind === "other" && /\breserve\b/i.test(namedIn(key).description ?? "");
      return {
        ...charge(isReserve ? "reserve" : kind, amount, sku?.index ?? NO_SKU),
        order: order === null ? 0 : importedOrder(books, order, day),
        units,
        referral: fees.referral ?? 0,
        fulfilment: fees.fulfilment ?? 0,
        promotion: fees.promotion ?? 0,
      };
    });
    const before = books.uploads.get(day);
    books.uploads.set(day, {
      lines: posted.length + (before?.lines ?? 0),
      cash: posted.reduce(
        (sum, it) => sum + it.amount + it.referral + it.fulfilment + it.promotion,
        before?.cash ?? 0,
      ),
      hasSales: before?.hasSales || posted.some(({ kind }) => kind === "sale"),
    });
    books.ledger.add(
      day,
      posted.sort((a, b) => a.order - b.order),
    );
  }
}
