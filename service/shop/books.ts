import { createRandom } from "#service/kernel/random.ts";
import type { Marketplace, Workspace } from "#service/kernel/workspace.ts";
import type { World } from "#service/world/world.ts";
import { type Day, FIRST_DAY, getCalendar } from "./days.ts";
import { createHabit, type Habit } from "./habits.ts";
import { Ledger, type Line } from "./ledger.ts";
import type { Cents } from "./money.ts";
import type { Consignment, Lot, Sku, Story } from "./sku.ts";

/** The days on which the price that buyers saw changed, with the new prices. 0 means that there was no offer. */
export interface PriceHistory {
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
  readonly marketplace: Marketplace;
  readonly skus: Sku[] = [];
  /** By SKU index. */
  readonly habits: Habit[] = [];
  readonly priceHistories: PriceHistory[] = [];
  readonly byName = new Map<string, Sku>();
  readonly byAsin = new Map<string, Sku[]>();
  readonly ledger = new Ledger();
  readonly consignments: Consignment[] = [];
  /** SKUs whose purchases or shipments have changed since their claims were last counted. */
  readonly skusToRecount = new Set<Sku>();
  /** The last day on record. */
  lastDay: Day = FIRST_DAY - 1;
  /** The last day for which Amazon provides data. Infinity while Amazon is connected. */
  lastAmazonDay: Day = Infinity;
  /** The available units at the start of each day, by SKU index. Only contains days after `countsAfter`. */
  readonly unitCountsByDay = new Map<Day, number[]>();
  readonly countsAfter: Day;
  /** From this day on, only people and the repricer set prices. */
  handoverDay: Day = FIRST_DAY;
  /** Fees for consignments, which are posted when the day ends. */
  owedFees: Cents = 0;
  /** Upcoming refunds, by the day on which they will be posted. */
  readonly refundsByDay = new Map<Day, Line[]>();
  /** Whether Amazon provides orders and settlements. Otherwise, they only come from uploaded reports. */
  hasAmazon = false;
  /** The keys of imported lines, to recognize lines that are uploaded again. */
  readonly importedLineKeys = new Set<string>();
  /** The totals of each day's imported lines. */
  readonly uploads = new Map<Day, { lines: number; cash: Cents; hasSales: boolean }>();
  /** The payouts of imported settlements, by settlement ID. */
  readonly deposits = new Map<string, Deposit>();
  /** The numbers of orders that only come from imports, by Amazon's order ID. */
  readonly importedOrderNumbers = new Map<string, number>();

  constructor({ id, world, marketplace, clock }: Workspace) {
    this.countsAfter = getCalendar({ marketplace }).getDayAt(clock.now()) - COUNTED_DAYS;
    this.seed = id;
    this.marketplace = marketplace;
    this.world = world;
  }

  get isAmazonConnected(): boolean {
    return this.lastAmazonDay === Infinity;
  }

  /** The last day with known sales. After Amazon is disconnected, only uploaded reports add newer ones. */
  get lastKnownDay(): Day {
    return Math.min(this.lastDay, Math.max(this.lastAmazonDay, ...this.uploads.keys()));
  }

  /** Returns the SKU with this name. A new SKU has no offer and no stock. */
  getOrCreateSku(name: string, story: Story | null = null): Sku {
    const existingSku = this.byName.get(name);
    if (existingSku) return existingSku;
    const sku: Sku = {
      index: this.skus.length,
      name,
      story,
      asin: null,
      product: null,
      title: null,
      fnsku: null,
      condition: "new_new",
      channel: "FBA",
      homeMoves: [],
      marketplace: this.marketplace,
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
    this.habits.push(createHabit(`${this.seed} ${name}`));
    this.priceHistories.push({ days: [], prices: [], latest: 0 });
    this.byName.set(name, sku);
    return sku;
  }

  setAsin(sku: Sku, asin: string): void {
    if (sku.asin === asin) return;
    const getOtherSkus = (asin: string) => (this.byAsin.get(asin) ?? []).filter((it) => it !== sku);
    if (sku.asin) this.byAsin.set(sku.asin, getOtherSkus(sku.asin));
    this.byAsin.set(asin, [...getOtherSkus(asin), sku]);
    sku.asin = asin;
    sku.product = this.world.findProduct(asin) ?? null;
    sku.title = sku.product?.title ?? null;
  }

  setChannel(sku: Sku, channel: Sku["channel"]): void {
    this.skusToRecount.add(sku);
    sku.channel = channel;
    sku.fnsku =
      channel === "FBA" ? `X00${createRandom(`${this.seed} ${sku.name}`).text(7, FNSKU_CHARACTERS)}` : null;
  }
}

const FNSKU_CHARACTERS = "ABCDEFGHJKLMNPQRSTUVWXYZ0123456789";

export function addConsignment(books: Books, consignment: Consignment): void {
  books.consignments.push(consignment);
  for (const { sku } of consignment.items) books.skusToRecount.add(sku);
}

/** Adds a lot after the others of its day. */
export function insertLot({ lots }: Sku, lot: Lot): void {
  lots.splice(lots.findLastIndex(({ day }) => day <= lot.day) + 1, 0, lot);
}

export function addArrival(sku: Sku, units: number, day: Day): void {
  if (units <= 0) return;
  sku.available += units;
  sku.arrivals.push({ day, units });
}

/** Updates how many units of a consignment's item Amazon has received in total. */
export function updateReceived(item: Consignment["items"][number], received: number, day: Day): void {
  if (received <= item.received) return;
  item.sku.inbound -= Math.max(0, Math.min(received, item.units) - item.received);
  // If the SKU is now FBM, the units are returned to the seller instead.
  if (item.sku.channel === "FBA") addArrival(item.sku, received - item.received, day);
  item.received = received;
}

/** Closes a consignment. Units that haven't arrived are lost. */
export function closeConsignment(consignment: Consignment): void {
  consignment.closed = true;
  for (const { sku, units, received } of consignment.items) {
    const missingUnits = Math.max(0, units - received);
    sku.inbound -= missingUnits;
    sku.lost += missingUnits;
  }
}
