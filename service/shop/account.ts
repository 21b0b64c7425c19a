import { DAY, dayOf, HOUR } from "#service/kernel/clock.ts";
import { settledUntil } from "#service/kernel/due.ts";
import { derivedOf, stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { Books, type Deposit } from "./books.ts";
import {
  apply,
  type Change,
  findLot,
  type ImportedLine,
  type NewListing,
  type NewLot,
  type Repricing,
  type Units,
  unseen,
  unseenDeposits,
} from "./changes.ts";
import { countClaims } from "./claims.ts";
import { type Calendar, calendarOf, type Day, FIRST_DAY } from "./days.ts";
import { foreseeOrders } from "./foresee.ts";
import type { CostedLine } from "./ledger.ts";
import type { Cents } from "./money.ts";
import { findOrder, type Order, orderIds, ordersOf } from "./orders.ts";
import { seedSkus } from "./seed.ts";
import { type Settlement, settledThrough, settlementsOf } from "./settlements.ts";
import type { Consignment, Lot, Prices, Sku } from "./sku.ts";
import { agesOf, type Pace, pacesOf, type Stock, stockOf } from "./stock.ts";
import { type Sums, sumGroups, sumLines } from "./sums.ts";
import { shownPriceOf, trade } from "./trade.ts";

interface Kept {
  /** True once Amazon has been connected. Its data stays even if the account is disconnected later. */
  hasBusiness: boolean;
  changes: { day: Day; change: Change }[];
  /** The last day for which Amazon provided data. Only set while Amazon is disconnected. */
  until?: Day;
  /** The first day on which the simulated seller no longer sets prices. */
  handedOver?: Day;
  /** SKU names. Repricings refer to them by index. */
  names: string[];
}

/** Everything that is saved. The rest is calculated from this and the seed after a restart. */
const keptOf = stateOf(
  "account.record",
  (_: Workspace): Kept => ({ hasBusiness: false, changes: [], names: [] }),
);

const accounts = derivedOf((workspace: Workspace) => new Account(workspace));

/**
 * Returns the record of the seller's business, up to the current time. Call this in each request instead of keeping the
 * result.
 */
export const accountOf = (workspace: Workspace): Account => accounts(workspace).catchUp();

/**
 * Adds one missing day to the record, so that `accountOf` has less to catch up on. Returns false if there is nothing
 * left to do before the next scheduled task.
 */
export const tradeOneDay = (workspace: Workspace): boolean => accounts(workspace).tradeOneDay();

const isConnected = ({ mode }: Workspace) => mode === "live" || mode === "demo";

export type Only = (sku: Sku) => boolean;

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
  postedThrough: Day = 0;
  /** False until Amazon has been connected. */
  hasBusiness = false;

  readonly calendar: Calendar;

  readonly #workspace: Workspace;
  #books: Books;
  /** The last day for which Amazon would have posted money by now if it were connected. */
  #postable: Day = 0;
  /** The hour when the account last caught up with the clock. */
  #hour = 0;
  /** How many units of each SKU's lots have been sold, by SKU index. Null when this needs to be recalculated. */
  #taken: Int32Array | null = null;
  #paces: Pace[] | null = null;
  /** Today's price changes since the last change of another kind. New price changes are added here. */
  #repricing: Repricing | null = null;
  /** The index of each SKU name in the saved `names`. */
  readonly #places = new Map<string, number>();

  constructor(workspace: Workspace) {
    this.#workspace = workspace;
    this.calendar = calendarOf(workspace);
    this.#books = this.#open();
  }

  #open(): Books {
    const workspace = this.#workspace;
    const kept = keptOf(workspace);
    const today = this.calendar.dayAt(workspace.clock.now());
    const books = new Books(workspace);
    kept.hasBusiness ||= isConnected(workspace);
    // Once Amazon is connected again, it also provides the days that were missed.
    if (isConnected(workspace)) delete kept.until;
    books.until = kept.hasBusiness ? (kept.until ?? Infinity) : FIRST_DAY - 1;
    this.hasBusiness = kept.hasBusiness;
    if (kept.hasBusiness) {
      seedSkus(books, workspace);
      books.hasAmazon = true;
      books.handedOver = kept.handedOver = Math.min(kept.handedOver ?? today, today);
    }
    for (const [place, name] of kept.names.entries()) this.#places.set(name, place);
    for (const entry of kept.changes) {
      entry.day = Math.min(entry.day, today);
      while (books.through < entry.day - 1) trade(books);
      apply(books, entry.change, entry.day, kept.names);
    }
    return books;
  }

  tradeOneDay(): boolean {
    const isBehind = this.#books.through < this.calendar.dayAt(settledUntil(this.#workspace)) - 1;
    if (isBehind) trade(this.#books);
    return isBehind;
  }

  catchUp(): this {
    const now = this.#workspace.clock.now();
    const isFollowed = this.hasBusiness && this.#books.until === Infinity;
    const isNew = !isFollowed && isConnected(this.#workspace);
    const isLeft = isFollowed && !isConnected(this.#workspace);
    // Return early, because a search calls this a million times. New days always start on the hour, so checking once an
    // hour is enough.
    if (!isNew && !isLeft && Math.floor(now / HOUR) === this.#hour) return this;
    this.#hour = Math.floor(now / HOUR);
    const today = this.calendar.dayAt(now);
    const postable = this.calendar.dayAt(now - this.#workspace.postingLagDays * DAY) - 1;
    const startsOver = today < this.today || isNew;
    if (!startsOver && !isLeft && today === this.today && postable === this.#postable) return this;
    if (startsOver) this.#books = this.#open();
    if (isLeft) this.#books.until = keptOf(this.#workspace).until = today - 1;
    while (this.#books.through < today - 1) trade(this.#books);
    this.today = today;
    this.#postable = postable;
    this.#moved();
    return this;
  }

  #moved(): void {
    const { until, uploads } = this.#books;
    const read = Math.min(this.#postable, until - this.#workspace.postingLagDays);
    this.postedThrough = until === Infinity ? this.#postable : Math.max(read, ...uploads.keys());
    countClaims(this.#books);
    this.version++;
    this.#taken = null;
    this.#paces = null;
    this.#repricing = null;
  }

  #change(change: Change): void {
    keptOf(this.#workspace).changes.push({ day: this.today, change });
    apply(this.#books, change, this.today);
    this.#moved();
  }

  #newId(kind: string): string {
    return `${kind}-${keptOf(this.#workspace).changes.length + 1}`;
  }

  /** Only assigns costs to sales when the costs are needed, so that several changes take just one pass. */
  #cost(): Int32Array {
    this.#taken ??= this.#books.ledger.cost(this.#books.skus);
    return this.#taken;
  }

  get #costed(): Books {
    this.#cost();
    return this.#books;
  }

  /** The time up to which Amazon has provided data: now, or the start of the day on which Amazon was disconnected. */
  get readAt(): number | null {
    if (!this.hasBusiness) return null;
    const { until } = this.#books;
    return until === Infinity ? this.#workspace.clock.now() : this.calendar.startOf(until + 1);
  }

  // SKUs and stock

  get skus(): readonly Sku[] {
    return this.#books.skus;
  }

  /** Oldest first. */
  get consignments(): readonly Consignment[] {
    return this.#books.consignments;
  }

  sku(name: string): Sku | undefined {
    return this.#books.byName.get(name);
  }

  skusOf(asin: string): readonly Sku[] {
    return this.#books.byAsin.get(asin) ?? [];
  }

  lot(id: string): { sku: Sku; lot: Lot } | undefined {
    return findLot(this.#books, id);
  }

  /** Includes buy costs dated up to today in UTC, because forms suggest that date. */
  stock(sku: Sku): Stock {
    return stockOf(sku, this.#cost()[sku.index]!, dayOf(this.#workspace.clock.now()));
  }

  /** Unsold units that are neither offered nor on their way to Amazon. */
  unitsAtHome(sku: Sku): number {
    const { left, held } = this.stock(sku);
    return Math.max(0, sumOf(left, ({ units }) => units) - held - sku.lost);
  }

  /** The price that buyers saw on a day. 0 if they saw no offer. */
  shownPrice(sku: Sku, day: Day): Cents {
    if (day >= this.today) return shownPriceOf(sku, this.today);
    const { days, prices } = this.#books.shown[sku.index]!;
    return prices[days.findLastIndex((since) => since <= day)] ?? 0;
  }

  /** The available units at the start of one of the last 30 days, by SKU index. */
  openingUnits(day: Day): readonly number[] | undefined {
    return this.#books.counts.get(day);
  }

  ages(sku: Sku): { days: number; units: number }[] {
    return agesOf(sku, this.today);
  }

  pace(sku: Sku): Pace {
    this.#paces ??= pacesOf(this.#books, this.postedThrough);
    return this.#paces[sku.index]!;
  }

  // Posted money

  total(from: Day, to: Day, only?: Only): Sums {
    return this.#sum(from, to, 1, () => 0, only)[0]!;
  }

  /** One entry for each day, even if nothing was posted. */
  daily(from: Day, to: Day, only?: Only): Sums[] {
    return this.#sum(from, to, Math.max(0, to - from + 1), (day) => day - from, only);
  }

  /**
   * Only returns groups with anything posted. Charges without a SKU have the key null, so `keyOf` must never return
   * null.
   */
  grouped<Key>(from: Day, to: Day, keyOf: (sku: Sku) => Key): Map<Key | null, Sums> {
    return sumGroups(this.#costed, from, Math.min(to, this.postedThrough), keyOf);
  }

  #sum(from: Day, to: Day, places: number, placeOf: (day: Day) => number, only?: Only): Sums[] {
    const counts = only && this.skus.map(only);
    return sumLines(this.#costed, from, Math.min(to, this.postedThrough), places, (line, day) =>
      !counts || counts[line.sku] ? placeOf(day) : -1,
    );
  }

  /** The individual lines, oldest first. A large workspace has about 600 a day. */
  postings(from: Day, to: Day): Posting[] {
    const idOf = orderIds(this.#books);
    const postings: Posting[] = [];
    this.#costed.ledger.each(from, Math.min(to, this.postedThrough), (line, day) => {
      if (line.kind === "cancelled") return;
      postings.push({
        ...line,
        day,
        sku: this.skus[line.sku] ?? null,
        order: line.order ? idOf(line.order) : null,
      });
    });
    return postings;
  }

  /** The total cost of the lots bought on these days, as a positive number. */
  purchases(from: Day, to: Day): Cents {
    let spent = 0;
    for (const { lots } of this.skus) {
      for (const { day, units, landed } of lots) if (day >= from && day <= to) spent += units * landed;
    }
    return spent;
  }

  /** The first day with anything posted. */
  get postedSince(): Day | null {
    const first = this.#books.ledger.firstDay();
    return first !== null && first <= this.postedThrough ? first : null;
  }

  get settledThrough(): Day {
    return settledThrough(this.postedThrough);
  }

  settlements(): Settlement[] {
    return settlementsOf(this.#books, this.postedThrough);
  }

  /** The money that reached the bank on these days. Null if there was none. */
  paidOut(from: Day, to: Day): Cents | null {
    const paid = [
      ...this.settlements().map(({ paid, payout }) => ({ day: paid, amount: payout })),
      ...this.#books.deposits.values(),
    ].filter(({ day }) => day >= from && day <= Math.min(to, this.today));
    return paid.length > 0 ? sumOf(paid, ({ amount }) => amount) : null;
  }

  hasUploadedSales(from: Day, to: Day): boolean {
    return [...this.#books.uploads].some(([day, { hasSales }]) => hasSales && day >= from && day <= to);
  }

  /** Which of Amazon's records the amounts for these days come from. */
  source(from: Day, to: Day): "settlement" | "transactions" | "mixed" | "none" {
    if (this.total(from, to).lines === 0) return "none";
    if (Math.min(to, this.postedThrough) <= this.settledThrough) return "settlement";
    return Math.max(from, FIRST_DAY) > this.settledThrough ? "transactions" : "mixed";
  }

  // Orders, posted or not

  /** Newest first. */
  orders(from: Day, to: Day): Order[] {
    return ordersOf(this.#books, from, to);
  }

  /** Today's orders up to a given time, newest first. Sums and stock don't include them until the day has ended. */
  pendingOrders(until: number): Order[] {
    return foreseeOrders(this.#books, this.#workspace).filter(({ at }) => at <= until);
  }

  order(id: string): Order | undefined {
    return findOrder(this.#books, id);
  }

  // The methods below change the record. Callers must validate user input first.

  /** Returns the IDs of the lots. A lot with an existing ID replaces the old lot. */
  addLots(lots: readonly NewLot[]): string[] {
    const batch = this.#newId("added");
    const named = lots.map((lot, i) => ({ ...lot, id: lot.id ?? `${batch}-${i + 1}` }));
    this.#change({ type: "lots", lots: named });
    return named.map(({ id }) => id);
  }

  removeLot(id: string): void {
    this.#change({ type: "lot removed", id });
  }

  list(listing: NewListing): Sku {
    const rate = this.#shareOf(listing.asin);
    this.#change({ type: "listing", listing: { ...listing }, rate });
    return this.sku(listing.sku)!;
  }

  /**
   * Estimates how many units per day an additional seller would sell. If nobody offers the product now, this uses the
   * last day on which someone did.
   */
  #shareOf(asin: string): number {
    const { world, clock } = this.#workspace;
    const product = world.product(asin);
    for (let at = clock.now(); product && at > product.listedAt; at -= DAY) {
      const { monthlySales, offerCount } = world.market(product, at);
      if (offerCount > 0) return monthlySales / 30 / (offerCount + 1);
    }
    return 0;
  }

  /**
   * Changes a listing's prices. Omitted prices stay the same, and null removes a limit. After that, only people and the
   * repricer change the price.
   */
  setPrices({ sku }: Sku, wanted: Partial<Prices>): void {
    const prices: Partial<Prices> = Object.fromEntries(
      Object.entries(wanted).filter(([, value]) => value !== undefined),
    );
    const change: Change = { type: "prices", sku, prices };
    const { price, ...limits } = prices;
    if (price !== undefined && Object.keys(limits).length === 0) this.#keepPrice(sku, price);
    else {
      keptOf(this.#workspace).changes.push({ day: this.today, change });
      this.#repricing = null;
    }
    // Don't recalculate costs and sales rates, because they don't depend on prices. This keeps repricing all listings
    // fast.
    apply(this.#books, change, this.today);
    this.version++;
  }

  #keepPrice(sku: string, price: Cents): void {
    const kept = keptOf(this.#workspace);
    const place = this.#places.get(sku) ?? kept.names.push(sku) - 1;
    this.#places.set(sku, place);
    if (!this.#repricing) {
      this.#repricing = { type: "repricing", skus: [], prices: [] };
      kept.changes.push({ day: this.today, change: this.#repricing });
    }
    this.#repricing.skus.push(place);
    this.#repricing.prices.push(price);
  }

  /** Ends the listing. Units at Amazon stay there. */
  remove({ sku }: Sku): void {
    this.#change({ type: "removal", sku });
  }

  /** Records that units are on their way to Amazon, and posts Amazon's fees for them. Returns the consignment's ID. */
  send(items: Units, fees: Cents = 0, leaves: Day = this.today): string {
    const id = this.#newId("sent");
    this.#change({ type: "sent", id, items: structuredClone(items), fees, leaves });
    return id;
  }

  /**
   * Records what Amazon has received. `items` contains all units received so far. Once the consignment is closed,
   * missing units are lost.
   */
  receive(id: string, items: Units, closed: boolean): void {
    this.#change({ type: "received", id, items: structuredClone(items), closed });
  }

  /** Cancels a consignment. Units that Amazon hasn't received stay at home. */
  recall(id: string): void {
    this.#change({ type: "recalled", id });
  }

  /**
   * Adds lines from an uploaded report, and returns how many were new. Skips lines that Amazon provides itself, lines
   * that were already uploaded, and lines outside the days on record.
   */
  importLines(all: readonly ImportedLine[], paid: readonly Deposit[] = []): number {
    const lines = structuredClone(unseen(this.#books, all));
    const deposits = structuredClone(unseenDeposits(this.#books, paid));
    if (lines.length + deposits.length > 0) this.#change({ type: "import", lines, deposits });
    return lines.length;
  }
}
