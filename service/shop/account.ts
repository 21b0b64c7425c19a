import { DAY, HOUR, toUtcDay } from "#service/kernel/clock.ts";
import { getCaughtUpTime } from "#service/kernel/due.ts";
import { defineCache, defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { Books, type Deposit } from "./books.ts";
import {
  applyChange,
  type Change,
  findLot,
  findNewDeposits,
  findNewLines,
  type ImportedLine,
  type NewListing,
  type NewLot,
  type Repricing,
  type UnitsBySku,
} from "./changes.ts";
import { updateClaims } from "./claims.ts";
import { type Calendar, type Day, FIRST_DAY, getCalendar } from "./days.ts";
import { predictOrders } from "./foresee.ts";
import type { CostedLine } from "./ledger.ts";
import type { Cents } from "./money.ts";
import { createOrderIdLookup, findOrder, getOrders, type Order } from "./orders.ts";
import { createSampleSkus } from "./seed.ts";
import { getLastSettledDay, getSettlements, type Settlement } from "./settlements.ts";
import type { Consignment, Lot, Prices, Sku } from "./sku.ts";
import { calculateSalesPaces, calculateStock, getStockAges, type SalesPace, type Stock } from "./stock.ts";
import { NO_GROUP, type Sums, sumGroups, sumLines } from "./sums.ts";
import { getShownPrice, simulateNextDay } from "./trade.ts";

interface SavedAccount {
  /** True once Amazon has been connected. Its data stays even if the account is disconnected later. */
  hasEverConnected: boolean;
  changes: { day: Day; change: Change }[];
  /** The last day for which Amazon provided data. Only set while Amazon is disconnected. */
  until?: Day;
  /** The first day on which the simulated seller no longer sets prices. */
  handedOver?: Day;
  /** SKU names. Repricings refer to them by index. */
  names: string[];
}

/** Everything that is saved. The rest is calculated from this and the seed after a restart. */
const getSavedAccount = defineState(
  "account.record",
  (_: Workspace): SavedAccount => ({ hasEverConnected: false, changes: [], names: [] }),
);

const getCachedAccount = defineCache((workspace: Workspace) => new Account(workspace));

/**
 * Returns the record of the seller's business, up to the current time. Call this in each request instead of keeping the
 * result.
 */
export const getAccount = (workspace: Workspace): Account => getCachedAccount(workspace).catchUp();

/**
 * Adds one missing day to the record, so that `getAccount` has less to catch up on. Returns false if there is nothing
 * left to do before the next scheduled task.
 */
export const catchUpOneDay = (workspace: Workspace): boolean => getCachedAccount(workspace).catchUpOneDay();

const isConnected = ({ mode }: Workspace) => mode === "live" || mode === "demo";

export type SkuFilter = (sku: Sku) => boolean;

/** A ledger line with its day, SKU and order ID, for use in other areas. */
export interface Posting extends Omit<CostedLine, "sku" | "order"> {
  day: Day;
  sku: Sku | null;
  /** Amazon's order ID. */
  order: string | null;
}

/**
 * The record of the seller's business. Date ranges include both ends. Returned objects belong to the account, so only
 * change them through its methods.
 */
export class Account {
  /** Increases with every change and every new day. */
  version = 0;
  /** The current day in the marketplace. Its orders are added to the record when the day ends. */
  today: Day = 0;
  /** The last day for which Amazon has posted money. */
  lastPostedDay: Day = 0;
  /** False until Amazon has been connected. */
  hasEverConnected = false;

  readonly calendar: Calendar;

  readonly #workspace: Workspace;
  #books: Books;
  /** The last day for which Amazon would have posted money by now if it were connected. */
  #lastPostableDay: Day = 0;
  /** The hour when the account last caught up with the clock. */
  #lastCheckedHour = 0;
  /** How many units of each SKU's lots have been sold, by SKU index. Null when this needs to be recalculated. */
  #soldUnits: Int32Array | null = null;
  #salesPaces: SalesPace[] | null = null;
  /** Today's price changes since the last change of another kind. New price changes are added here. */
  #repricing: Repricing | null = null;
  /** The index of each SKU name in the saved `names`. */
  readonly #nameIndexes = new Map<string, number>();

  constructor(workspace: Workspace) {
    this.#workspace = workspace;
    this.calendar = getCalendar(workspace);
    this.#books = this.#createBooks();
  }

  #createBooks(): Books {
    const workspace = this.#workspace;
    const saved = getSavedAccount(workspace);
    const today = this.calendar.getDayAt(workspace.clock.now());
    const books = new Books(workspace);
    saved.hasEverConnected ||= isConnected(workspace);
    // Once Amazon is connected again, it also provides the days that were missed.
    if (isConnected(workspace)) delete saved.until;
    books.lastAmazonDay = saved.hasEverConnected ? (saved.until ?? Infinity) : FIRST_DAY - 1;
    this.hasEverConnected = saved.hasEverConnected;
    if (saved.hasEverConnected) {
      createSampleSkus(books, workspace);
      books.hasAmazon = true;
      books.handoverDay = saved.handedOver = Math.min(saved.handedOver ?? today, today);
    }
    for (const [nameIndex, name] of saved.names.entries()) this.#nameIndexes.set(name, nameIndex);
    for (const entry of saved.changes) {
      entry.day = Math.min(entry.day, today);
      while (books.lastDay < entry.day - 1) simulateNextDay(books);
      applyChange(books, entry.change, entry.day, saved.names);
    }
    return books;
  }

  catchUpOneDay(): boolean {
    const isBehind = this.#books.lastDay < this.calendar.getDayAt(getCaughtUpTime(this.#workspace)) - 1;
    if (isBehind) simulateNextDay(this.#books);
    return isBehind;
  }

  catchUp(): this {
    const now = this.#workspace.clock.now();
    const wasConnected = this.hasEverConnected && this.#books.isAmazonConnected;
    const isNowConnected = isConnected(this.#workspace);
    const hasConnectionChanged = isNowConnected !== wasConnected;
    // Return early, because a search calls this a million times. New days always start on the hour, so checking once an
    // hour is enough.
    const hour = Math.floor(now / HOUR);
    if (hour === this.#lastCheckedHour && !hasConnectionChanged) return this;
    this.#lastCheckedHour = hour;

    const today = this.calendar.getDayAt(now);
    const lastPostableDay = this.calendar.getDayAt(now - this.#workspace.postingLagDays * DAY) - 1;
    const hasDayChanged = today !== this.today || lastPostableDay !== this.#lastPostableDay;
    if (!hasDayChanged && !hasConnectionChanged) return this;

    const isNewlyConnected = hasConnectionChanged && isNowConnected;
    const isDisconnected = hasConnectionChanged && !isNowConnected;
    const wasClockSetBack = today < this.today;
    if (isNewlyConnected || wasClockSetBack) this.#books = this.#createBooks();
    if (isDisconnected) this.#books.lastAmazonDay = getSavedAccount(this.#workspace).until = today - 1;
    while (this.#books.lastDay < today - 1) simulateNextDay(this.#books);
    this.today = today;
    this.#lastPostableDay = lastPostableDay;
    this.#refresh();
    return this;
  }

  #refresh(): void {
    const { isAmazonConnected, lastAmazonDay, uploads } = this.#books;
    const lastReadDay = Math.min(this.#lastPostableDay, lastAmazonDay - this.#workspace.postingLagDays);
    this.lastPostedDay = isAmazonConnected ? this.#lastPostableDay : Math.max(lastReadDay, ...uploads.keys());
    updateClaims(this.#books);
    this.version++;
    this.#soldUnits = null;
    this.#salesPaces = null;
    this.#repricing = null;
  }

  #change(change: Change): void {
    getSavedAccount(this.#workspace).changes.push({ day: this.today, change });
    applyChange(this.#books, change, this.today);
    this.#refresh();
  }

  #createId(kind: string): string {
    return `${kind}-${getSavedAccount(this.#workspace).changes.length + 1}`;
  }

  /** Only assigns costs to sales when the costs are needed, so that several changes take just one pass. */
  #assignCosts(): Int32Array {
    this.#soldUnits ??= this.#books.ledger.assignCosts(this.#books.skus);
    return this.#soldUnits;
  }

  get #booksWithCosts(): Books {
    this.#assignCosts();
    return this.#books;
  }

  /** The time up to which Amazon has provided data: now, or the start of the day on which Amazon was disconnected. */
  get lastReadAt(): number | null {
    if (!this.hasEverConnected) return null;
    const { isAmazonConnected, lastAmazonDay } = this.#books;
    return isAmazonConnected ? this.#workspace.clock.now() : this.calendar.startOf(lastAmazonDay + 1);
  }

  // SKUs and stock

  get skus(): readonly Sku[] {
    return this.#books.skus;
  }

  /** Oldest first. */
  get consignments(): readonly Consignment[] {
    return this.#books.consignments;
  }

  findSku(name: string): Sku | undefined {
    return this.#books.byName.get(name);
  }

  getSkusByAsin(asin: string): readonly Sku[] {
    return this.#books.byAsin.get(asin) ?? [];
  }

  findLot(id: string): { sku: Sku; lot: Lot } | undefined {
    return findLot(this.#books, id);
  }

  /** Includes buy costs dated up to today in UTC, because forms suggest that date. */
  getStock(sku: Sku): Stock {
    return calculateStock(sku, this.#assignCosts()[sku.index]!, toUtcDay(this.#workspace.clock.now()));
  }

  /** Unsold units that are neither offered nor on their way to Amazon. */
  countUnitsAtHome(sku: Sku): number {
    const { remainingLots, totalUnits } = this.getStock(sku);
    return Math.max(0, sumBy(remainingLots, ({ units }) => units) - totalUnits - sku.lost);
  }

  /** The price that buyers saw on a day. 0 if they saw no offer. */
  getShownPrice(sku: Sku, day: Day): Cents {
    if (day >= this.today) return getShownPrice(sku, this.today);
    const { days, prices } = this.#books.priceHistories[sku.index]!;
    return prices[days.findLastIndex((since) => since <= day)] ?? 0;
  }

  /** The available units at the start of one of the last 30 days, by SKU index. */
  getOpeningUnits(day: Day): readonly number[] | undefined {
    return this.#books.unitCountsByDay.get(day);
  }

  getStockAges(sku: Sku): { days: number; units: number }[] {
    return getStockAges(sku, this.today);
  }

  getSalesPace(sku: Sku): SalesPace {
    this.#salesPaces ??= calculateSalesPaces(this.#books, this.lastPostedDay);
    return this.#salesPaces[sku.index]!;
  }

  // Posted money

  getTotal(from: Day, to: Day, filter?: SkuFilter): Sums {
    return this.#sum(from, to, 1, () => 0, filter)[0]!;
  }

  /** One entry for each day, even if nothing was posted. */
  getDailySums(from: Day, to: Day, filter?: SkuFilter): Sums[] {
    return this.#sum(from, to, Math.max(0, to - from + 1), (day) => day - from, filter);
  }

  /**
   * Only returns groups with anything posted. Charges without a SKU have the key null, so `getKey` must never return
   * null.
   */
  groupSums<Key>(from: Day, to: Day, getKey: (sku: Sku) => Key): Map<Key | null, Sums> {
    return sumGroups(this.#booksWithCosts, from, Math.min(to, this.lastPostedDay), getKey);
  }

  #sum(
    from: Day,
    to: Day,
    groupCount: number,
    getGroupIndex: (day: Day) => number,
    filter?: SkuFilter,
  ): Sums[] {
    const isSkuIncluded = filter && this.skus.map(filter);
    return sumLines(this.#booksWithCosts, from, Math.min(to, this.lastPostedDay), groupCount, (line, day) =>
      !isSkuIncluded || isSkuIncluded[line.sku] ? getGroupIndex(day) : NO_GROUP,
    );
  }

  /** The individual lines, oldest first. A large workspace has about 600 a day. */
  getPostings(from: Day, to: Day): Posting[] {
    const getOrderId = createOrderIdLookup(this.#books);
    const postings: Posting[] = [];
    this.#booksWithCosts.ledger.forEachLine(from, Math.min(to, this.lastPostedDay), (line, day) => {
      if (line.kind === "cancelled") return;
      postings.push({
        ...line,
        day,
        sku: this.skus[line.sku] ?? null,
        order: line.order ? getOrderId(line.order) : null,
      });
    });
    return postings;
  }

  /** The total cost of the lots bought on these days, as a positive number. */
  getPurchaseCosts(from: Day, to: Day): Cents {
    let totalCost = 0;
    for (const { lots } of this.skus) {
      for (const { day, units, landed } of lots) if (day >= from && day <= to) totalCost += units * landed;
    }
    return totalCost;
  }

  /** The first day with anything posted. */
  get firstPostedDay(): Day | null {
    const first = this.#books.ledger.getFirstDay();
    return first !== null && first <= this.lastPostedDay ? first : null;
  }

  get lastSettledDay(): Day {
    return getLastSettledDay(this.lastPostedDay);
  }

  getSettlements(): Settlement[] {
    return getSettlements(this.#books, this.lastPostedDay);
  }

  /** The money that reached the bank on these days. Null if there was none. */
  getPayoutTotal(from: Day, to: Day): Cents | null {
    const payouts = [
      ...this.getSettlements().map(({ paid, payout }) => ({ day: paid, amount: payout })),
      ...this.#books.deposits.values(),
    ].filter(({ day }) => day >= from && day <= Math.min(to, this.today));
    return payouts.length > 0 ? sumBy(payouts, ({ amount }) => amount) : null;
  }

  hasUploadedSales(from: Day, to: Day): boolean {
    return [...this.#books.uploads].some(([day, { hasSales }]) => hasSales && day >= from && day <= to);
  }

  /** Which of Amazon's records the amounts for these days come from. */
  getSource(from: Day, to: Day): "settlement" | "transactions" | "mixed" | "none" {
    if (this.getTotal(from, to).lines === 0) return "none";
    if (Math.min(to, this.lastPostedDay) <= this.lastSettledDay) return "settlement";
    return Math.max(from, FIRST_DAY) > this.lastSettledDay ? "transactions" : "mixed";
  }

  // Orders, posted or not

  /** Newest first. */
  getOrders(from: Day, to: Day): Order[] {
    return getOrders(this.#books, from, to);
  }

  /** Today's orders up to a given time, newest first. Sums and stock don't include them until the day has ended. */
  getPendingOrders(until: number): Order[] {
    return predictOrders(this.#books, this.#workspace).filter(({ at }) => at <= until);
  }

  findOrder(id: string): Order | undefined {
    return findOrder(this.#books, id);
  }

  // The methods below change the record. Callers must validate user input first.

  /** Returns the IDs of the lots. A lot with an existing ID replaces the old lot. */
  addLots(lots: readonly NewLot[]): string[] {
    const batch = this.#createId("added");
    const lotsWithIds = lots.map((lot, i) => ({ ...lot, id: lot.id ?? `${batch}-${i + 1}` }));
    this.#change({ type: "lots", lots: lotsWithIds });
    return lotsWithIds.map(({ id }) => id);
  }

  removeLot(id: string): void {
    this.#change({ type: "lot removed", id });
  }

  saveListing(listing: NewListing): Sku {
    const rate = this.#estimateDailySales(listing.asin);
    this.#change({ type: "listing", listing: { ...listing }, rate });
    return this.findSku(listing.sku)!;
  }

  /**
   * Estimates how many units per day an additional seller would sell. If nobody offers the product now, this uses the
   * last day on which someone did.
   */
  #estimateDailySales(asin: string): number {
    const { world, clock } = this.#workspace;
    const product = world.findProduct(asin);
    for (let at = clock.now(); product && at > product.listedAt; at -= DAY) {
      const { monthlySales, offerCount } = world.getMarket(product, at);
      if (offerCount > 0) return monthlySales / 30 / (offerCount + 1);
    }
    return 0;
  }

  /**
   * Changes a listing's prices. Omitted prices stay the same, and null removes a limit. After that, only people and the
   * repricer change the price.
   */
  setPrices({ name }: Sku, changes: Partial<Prices>): void {
    const prices: Partial<Prices> = Object.fromEntries(
      Object.entries(changes).filter(([, value]) => value !== undefined),
    );
    const change: Change = { type: "prices", sku: name, prices };
    const { price, ...limits } = prices;
    const changesLimits = Object.keys(limits).length > 0;
    if (price !== undefined && !changesLimits) this.#savePrice(name, price);
    else {
      getSavedAccount(this.#workspace).changes.push({ day: this.today, change });
      // Later price changes must come after this one, so start a new series.
      this.#repricing = null;
    }
    // Don't recalculate costs and sales rates, because they don't depend on prices. This keeps repricing all listings
    // fast.
    applyChange(this.#books, change, this.today);
    this.version++;
  }

  #savePrice(sku: string, price: Cents): void {
    const saved = getSavedAccount(this.#workspace);
    const nameIndex = this.#nameIndexes.get(sku) ?? saved.names.push(sku) - 1;
    this.#nameIndexes.set(sku, nameIndex);
    if (!this.#repricing) {
      this.#repricing = { type: "repricing", skus: [], prices: [] };
      saved.changes.push({ day: this.today, change: this.#repricing });
    }
    this.#repricing.skus.push(nameIndex);
    this.#repricing.prices.push(price);
  }

  /** Ends the listing. Units at Amazon stay there. */
  endListing({ name }: Sku): void {
    this.#change({ type: "removal", sku: name });
  }

  /** Records that units are on their way to Amazon, and posts Amazon's fees for them. Returns the consignment's ID. */
  sendShipment(items: UnitsBySku, fees: Cents = 0, leaves: Day = this.today): string {
    const id = this.#createId("sent");
    this.#change({ type: "sent", id, items: structuredClone(items), fees, leaves });
    return id;
  }

  /**
   * Records what Amazon has received. `items` contains all units received so far. Once the consignment is closed,
   * missing units are lost.
   */
  recordArrival(id: string, items: UnitsBySku, { isClosed }: { isClosed: boolean }): void {
    this.#change({ type: "received", id, items: structuredClone(items), closed: isClosed });
  }

  /** Cancels a consignment. Units that Amazon hasn't received stay at home. */
  cancelShipment(id: string): void {
    this.#change({ type: "recalled", id });
  }

  /**
   * Adds lines from an uploaded report, and returns how many were new. Skips lines that Amazon provides itself, lines
   * that were already uploaded, and lines outside the days on record.
   */
  importLines(importedLines: readonly ImportedLine[], importedDeposits: readonly Deposit[] = []): number {
    const lines = structuredClone(findNewLines(this.#books, importedLines));
    const deposits = structuredClone(findNewDeposits(this.#books, importedDeposits));
    if (lines.length + deposits.length > 0) this.#change({ type: "import", lines, deposits });
    return lines.length;
  }
}
