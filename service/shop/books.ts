import { random } from "#service/kernel/random.ts";
import type { Marketplace, Workspace } from "#service/kernel/workspace.ts";
import type { World } from "#service/world/world.ts";
import { calendarOf, type Day, FIRST_DAY } from "./days.ts";
import { type Habit, habitOf } from "./habits.ts";
import { Ledger, type Line } from "./ledger.ts";
import type { Cents } from "./money.ts";
import type { Consignment, Lot, Sku, Story } from "./sku.ts";

/** The days on which what buyers saw of a SKU changed, and its price from then on: 0 for no offer. */
export interface Shown {
  days: Day[];
  prices: Cents[];
  latest: Cents;
}

/** What reached the bank for a settlement. */
export interface Deposit {
  settlement: string;
  day: Day;
  amount: Cents;
}

/** After an absence, what ran low before these days is never told. */
const COUNTED_DAYS = 30;

/** What the record is made of. Only this folder reads and writes it; areas ask the `Account`. */
export class Books {
  readonly seed: string;
  readonly world: World;
  readonly home: Marketplace;
  readonly skus: Sku[] = [];
  /** By the SKU's index. */
  readonly habits: Habit[] = [];
  readonly shown: Shown[] = [];
  readonly byName = new Map<string, Sku>();
  readonly byAsin = new Map<string, Sku[]>();
  readonly ledger = new Ledger();
  readonly consignments: Consignment[] = [];
  /** The SKUs whose purchases or shipments changed since their claims were counted. */
  readonly uncounted = new Set<Sku>();
  /** The last day that has come in. */
  through: Day = FIRST_DAY - 1;
  /** The last day that Amazon brings. */
  until: Day = Infinity;
  /** The available units that a day began with, by the SKU's index. Only for days after `countsAfter`. */
  readonly counts = new Map<Day, number[]>();
  readonly countsAfter: Day;
  /** From this day on, prices are for people and the repricer to set. */
  handedOver: Day = FIRST_DAY;
  /** What the day so far has cost in fees for consignments. */
  owed: Cents = 0;
  /** Refunds that buyers will ask for, by their day. */
  readonly returns = new Map<Day, Line[]>();
  /** Amazon brings orders and settlements by itself. */
  hasAmazon = false;
  /** What tells imported lines apart. */
  readonly imported = new Set<string>();
  /** What imported lines add to a day. */
  readonly uploads = new Map<Day, { lines: number; cash: Cents; hasSales: boolean }>();
  /** Of imported settlements, by their ids. */
  readonly deposits = new Map<string, Deposit>();
  /** Numbers of the orders that only an import knows, by Amazon's id. */
  readonly importedOrders = new Map<string, number>();

  constructor({ id, world, marketplace, clock }: Workspace) {
    this.countsAfter = calendarOf({ marketplace }).dayAt(clock.now()) - COUNTED_DAYS;
    this.seed = id;
    this.home = marketplace;
    this.world = world;
  }

  /** Up to here sales are known. After Amazon was disconnected, only a report that is uploaded brings newer ones. */
  get knownThrough(): Day {
    return Math.min(this.through, Math.max(this.until, ...this.uploads.keys()));
  }

  /** The SKU of this name; a new one has neither offer nor stock. */
  skuFor(name: string, story: Story | null = null): Sku {
    const known = this.byName.get(name);
    if (known) return known;
    const sku: Sku = {
      index: this.skus.length,
      sku: name,
      story,
      asin: null,
      product: null,
      title: null,
      fnsku: null,
      condition: "new_new",
      channel: "FBA",
      homeMoves: [],
      marketplace: this.home,
      offer: null,
      available: 0,
      reserved: 0,
      inbound: 0,
      unsellable: 0,
      lost: 0,
      reportedSold: 0,
      arrivals: [],
      lots: [],
      removedLots: [],
      claims: [],
    };
    this.skus.push(sku);
    this.habits.push(habitOf(`${this.seed} ${name}`));
    this.shown.push({ days: [], prices: [], latest: 0 });
    this.byName.set(name, sku);
    return sku;
  }

  setAsin(sku: Sku, asin: string): void {
    if (sku.asin === asin) return;
    const others = (of: string) => (this.byAsin.get(of) ?? []).filter((it) => it !== sku);
    if (sku.asin) this.byAsin.set(sku.asin, others(sku.asin));
    this.byAsin.set(asin, [...others(asin), sku]);
    sku.asin = asin;
    sku.product = this.world.product(asin) ?? null;
    sku.title = sku.product?.title ?? null;
  }

  setChannel(sku: Sku, channel: Sku["channel"]): void {
    this.uncounted.add(sku);
    sku.channel = channel;
    sku.fnsku = channel === "FBA" ? `X00${random(`${this.seed} ${sku.sku}`).text(7, FNSKU_SIGNS)}` : null;
  }
}

const FNSKU_SIGNS = "ABCDEFGHJKLMNPQRSTUVWXYZ0123456789";

export function leave(books: Books, consignment: Consignment): void {
  books.consignments.push(consignment);
  for (const { sku } of consignment.items) books.uncounted.add(sku);
}

/** Behind the lots of its day. */
export function fileLot({ lots }: Sku, lot: Lot): void {
  lots.splice(lots.findLastIndex(({ day }) => day <= lot.day) + 1, 0, lot);
}

export function arrive(sku: Sku, units: number, day: Day): void {
  if (units <= 0) return;
  sku.available += units;
  sku.arrivals.push({ day, units });
}

/** Raises what Amazon has counted of a consignment's item to `received`. */
export function checkIn(item: Consignment["items"][number], received: number, day: Day): void {
  if (received <= item.received) return;
  item.sku.inbound -= Math.max(0, Math.min(received, item.units) - item.received);
  // Of a SKU that the seller sends himself by now, they come home.
  if (item.sku.channel === "FBA") arrive(item.sku, received - item.received, day);
  item.received = received;
}

/** What hasn't arrived by now is lost. */
export function close(consignment: Consignment): void {
  consignment.closed = true;
  for (const { sku, units, received } of consignment.items) {
    const short = Math.max(0, units - received);
    sku.inbound -= short;
    sku.lost += short;
  }
}
