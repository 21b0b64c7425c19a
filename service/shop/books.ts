import { random } from "#service/kernel/random.ts";
import type { Marketplace, Workspace } from "#service/kernel/workspace.ts";
import type { World } from "#service/world/world.ts";
import { calendarOf, type Day, FIRST_DAY } from "./days.ts";
import { type Habit, habitOf } from "./habits.ts";
import { Ledger, type Line } from "./ledger.ts";
import type { Cents } from "./money.ts";
import type { Consignment, Lot, Sku, Story } from "./sku.ts";

/** The days on which the price that buyers saw changed, with the new prices. 0 means that there was no offer. */
export interface Shown {
  days: Day[];
  prices: Cents[];
  latest: Cents;
}

/** The payout of a settlement to the bank. */
export interface Deposit {
  settlement: string;
  day: Day;
  amount: Cents;
}

/**
 * How many days of daily unit counts are available when the service starts. The service sends no notifications about
 * low stock before those days.
 */
const COUNTED_DAYS = 30;

/** The data behind an `Account`. Only this folder reads and changes it. */
export class Books {
  readonly seed: string;
  readonly world: World;
  readonly home: Marketplace;
  readonly skus: Sku[] = [];
  /** By SKU index. */
  readonly habits: Habit[] = [];
  readonly shown: Shown[] = [];
  readonly byName = new Map<string, Sku>();
  readonly byAsin = new Map<string, Sku[]>();
  readonly ledger = new Ledger();
  readonly consignments: Consignment[] = [];
  /** SKUs whose purchases or shipments have changed since their claims were last counted. */
  readonly uncounted = new Set<Sku>();
  /** The last day on record. */
  through: Day = FIRST_DAY - 1;
  /** The last day for which Amazon provides data. */
  until: Day = Infinity;
  /** The available units at the start of each day, by SKU index. Only contains days after `countsAfter`. */
  readonly counts = new Map<Day, number[]>();
  readonly countsAfter: Day;
  /** From this day on, only people and the repricer set prices. */
  handedOver: Day = FIRST_DAY;
  /** Fees for consignments, which are posted when the day ends. */
  owed: Cents = 0;
  /** Upcoming refunds, by the day on which they will be posted. */
  readonly returns = new Map<Day, Line[]>();
  /** Whether Amazon provides orders and settlements. Otherwise, they only come from uploaded reports. */
  hasAmazon = false;
  /** The keys of imported lines, to recognize lines that are uploaded again. */
  readonly imported = new Set<string>();
  /** The totals of each day's imported lines. */
  readonly uploads = new Map<Day, { lines: number; cash: Cents; hasSales: boolean }>();
  /** The payouts of imported settlements, by settlement ID. */
  readonly deposits = new Map<string, Deposit>();
  /** The numbers of orders that only come from imports, by Amazon's order ID. */
  readonly importedOrders = new Map<string, number>();

  constructor({ id, world, marketplace, clock }: Workspace) {
    this.countsAfter = calendarOf({ marketplace }).dayAt(clock.now()) - COUNTED_DAYS;
    this.seed = id;
    this.home = marketplace;
    this.world = world;
  }

  /** The last day with known sales. After Amazon is disconnected, only uploaded reports add newer ones. */
  get knownThrough(): Day {
    return Math.min(this.through, Math.max(this.until, ...this.uploads.keys()));
  }

  /** Returns the SKU with this name. A new SKU has no offer and no stock. */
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

/** Adds a lot after the others of its day. */
export function fileLot({ lots }: Sku, lot: Lot): void {
  lots.splice(lots.findLastIndex(({ day }) => day <= lot.day) + 1, 0, lot);
}

export function arrive(sku: Sku, units: number, day: Day): void {
  if (units <= 0) return;
  sku.available += units;
  sku.arrivals.push({ day, units });
}

/** Updates how many units of a consignment's item Amazon has received in total. */
export function checkIn(item: Consignment["items"][number], received: number, day: Day): void {
  if (received <= item.received) return;
  item.sku.inbound -= Math.max(0, Math.min(received, item.units) - item.received);
  // If the SKU is now FBM, the units are returned to the seller instead.
  if (item.sku.channel === "FBA") arrive(item.sku, received - item.received, day);
  item.received = received;
}

/** Closes a consignment. Units that haven't arrived are lost. */
export function close(consignment: Consignment): void {
  consignment.closed = true;
  for (const { sku, units, received } of consignment.items) {
    const short = Math.max(0, units - received);
    sku.inbound -= short;
    sku.lost += short;
  }
}
