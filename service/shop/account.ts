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
  /** Amazon has been read once. What it brought stays when the account is disconnected. */
  hasBusiness: boolean;
  changes: { day: Day; change: Change }[];
  /** The last day that Amazon has brought, while it is disconnected. */
  until?: Day;
  /** The first day on which the simulated seller no longer sets prices. */
  handedOver?: Day;
  /** Of the SKUs in repricings. */
  names: string[];
}

/** All that outlives a restart; the rest follows from it and the seed. */
const keptOf = stateOf(
  "account.record",
  (_: Workspace): Kept => ({ hasBusiness: false, changes: [], names: [] }),
);

const accounts = derivedOf((workspace: Workspace) => new Account(workspace));

/** The record of the seller's business, brought up to the clock. Ask for it anew in each request. */
export const accountOf = (workspace: Workspace): Account => accounts(workspace).catchUp();

/** Does a small part of the work that `accountOf` would do at once. False when none is left before the next thing due. */
export const tradeOneDay = (workspace: Workspace): boolean => accounts(workspace).tradeOneDay();

const isConnected = ({ mode }: Workspace) => mode === "live" || mode === "demo";

export type Only = (sku: Sku) => boolean;

/** A line as areas read it. */
export interface Posting extends Omit<CostedLine, "sku" | "order"> {
  day: Day;
  sku: Sku | null;
  /** Amazon's id. */
  order: string | null;
}

/** Days are both included. What it hands out is its own: change it through its methods only. */
export class Account {
  /** Rises with every change and every new day. */
  version = 0;
  /** The marketplace's day. Its orders come in when it has ended. */
  today: Day = 0;
  /** Money is read up to here. */
  postedThrough: Day = 0;
  /** False until Amazon has been connected. */
  hasBusiness = false;

  readonly calendar: Calendar;

  readonly #workspace: Workspace;
  #books: Books;
  /** Money could be read up to here. */
  #postable: Day = 0;
  /** In which it last caught up. */
  #hour = 0;
  /** Units that sales took from the lots, by the SKU's index; null until changed lots are worked in. */
  #taken: Int32Array | null = null;
  #paces: Pace[] | null = null;
  /** Today's prices since any other change: the next ones join them. */
  #repricing: Repricing | null = null;
  /** Of the kept names. */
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
    // What was missed comes in with the new connection.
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
    // A search asks a million times, and days turn on the hour.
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

  /** Changed lots are worked in at the next reading, in one pass. */
  #cost(): Int32Array {
    this.#taken ??= this.#books.ledger.cost(this.#books.skus);
    return this.#taken;
  }

  get #costed(): Books {
    this.#cost();
    return this.#books;
  }

  /** How far Amazon has been read: to now, or to the day on which its connection ended. */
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

  /** A buy cost counts from its date in UTC, which is the latest that forms propose. */
  stock(sku: Sku): Stock {
    return stockOf(sku, this.#cost()[sku.index]!, dayOf(this.#workspace.clock.now()));
  }

  /** Unsold units on record that are neither offered nor on their way to Amazon. */
  unitsAtHome(sku: Sku): number {
    const { left, held } = this.stock(sku);
    return Math.max(0, sumOf(left, ({ units }) => units) - held - sku.lost);
  }

  /** What buyers were asked on a day; 0 where they saw no offer. */
  shownPrice(sku: Sku, day: Day): Cents {
    if (day >= this.today) return shownPriceOf(sku, this.today);
    const { days, prices } = this.#books.shown[sku.index]!;
    return prices[days.findLastIndex((since) => since <= day)] ?? 0;
  }

  /** The available units that one of the last 30 days began with, by the SKU's index. */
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

  // Money, as far as it is posted

  total(from: Day, to: Day, only?: Only): Sums {
    return this.#sum(from, to, 1, () => 0, only)[0]!;
  }

  /** One for each day, also for those with nothing posted. */
  daily(from: Day, to: Day, only?: Only): Sums[] {
    return this.#sum(from, to, Math.max(0, to - from + 1), (day) => day - from, only);
  }

  /** The groups that anything was posted for; charges without a SKU stand under null, and no `keyOf` should. */
  grouped<Key>(from: Day, to: Day, keyOf: (sku: Sku) => Key): Map<Key | null, Sums> {
    return sumGroups(this.#costed, from, Math.min(to, this.postedThrough), keyOf);
  }

  #sum(from: Day, to: Day, places: number, placeOf: (day: Day) => number, only?: Only): Sums[] {
    const counts = only && this.skus.map(only);
    return sumLines(this.#costed, from, Math.min(to, this.postedThrough), places, (line, day) =>
      !counts || counts[line.sku] ? placeOf(day) : -1,
    );
  }

  /** The lines themselves, oldest first: some 600 a day in a large workspace. */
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

  /** What the lots of these dates cost; positive. */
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

  /** What reached the bank on these days; null for nothing. */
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

  /** Which of Amazon's records the money of these days comes from. */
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

  /** Today's orders up to a moment, newest first. They count in no sum or stock until the day has ended. */
  pendingOrders(until: number): Order[] {
    return foreseeOrders(this.#books, this.#workspace).filter(({ at }) => at <= until);
  }

  order(id: string): Order | undefined {
    return findOrder(this.#books, id);
  }

  // Changes. The caller has checked what people sent.

  /** Gives their ids. One with an id takes the place of the lot that has it. */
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

  /** What one more seller sells a day. While nobody offers the product, its market is the last one that it had. */
  #shareOf(asin: string): number {
    const { world, clock } = this.#workspace;
    const product = world.product(asin);
    for (let at = clock.now(); product && at > product.listedAt; at -= DAY) {
      const { monthlySales, offerCount } = world.market(product, at);
      if (offerCount > 0) return monthlySales / 30 / (offerCount + 1);
    }
    return 0;
  }

  /** What is left out stays, null clears a limit. From now on the price moves only when people move it. */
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
    // No line and no lot changes, so a repricer's run over all listings leaves costs and paces standing.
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

  /** Ends the listing. What Amazon holds stays there. */
  remove({ sku }: Sku): void {
    this.#change({ type: "removal", sku });
  }

  /** The units are inbound from now on, and Amazon's fees for them are posted. Gives the consignment's id. */
  send(items: Units, fees: Cents = 0, leaves: Day = this.today): string {
    const id = this.#newId("sent");
    this.#change({ type: "sent", id, items: structuredClone(items), fees, leaves });
    return id;
  }

  /** All that Amazon has counted so far. Once it is closed, the rest is lost. */
  receive(id: string, items: Units, closed: boolean): void {
    this.#change({ type: "received", id, items: structuredClone(items), closed });
  }

  /** What hasn't been received never left. */
  recall(id: string): void {
    this.#change({ type: "recalled", id });
  }

  /**
   * Gives how many lines were new. Those of known orders, of Amazon's own settlements, of an earlier upload or outside
   * the ended days aren't.
   */
  importLines(all: readonly ImportedLine[], paid: readonly Deposit[] = []): number {
    const lines = structuredClone(unseen(this.#books, all));
    const deposits = structuredClone(unseenDeposits(this.#books, paid));
    if (lines.length + deposits.length > 0) this.#change({ type: "import", lines, deposits });
    return lines.length;
  }
}
