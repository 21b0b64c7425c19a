/**
 * Simulates the business, one day at a time. Random numbers depend on the SKU and the day, so a change to one SKU
 * doesn't affect the sales of others.
 */
import { DAY } from "#service/kernel/clock.ts";
import { getAmazonFees, getPostage, getStorageFee } from "#service/world/fees.ts";
import { getBuyBoxPrice } from "#service/world/market.ts";
import { seededRandom, smoothRandom } from "#service/world/noise.ts";
import type { Product } from "#service/world/products.ts";
import { sumBy } from "#shared/arithmetic.ts";
import {
  addArrival,
  addConsignment,
  type Books,
  closeConsignment,
  insertLot,
  type PriceHistory,
  updateReceived,
} from "./books.ts";
import { type Day, formatDay } from "./days.ts";
import { type Habit, SUPPLIERS } from "./habits.ts";
import { createLine, type Line } from "./ledger.ts";
import { getPriceFactor } from "./levels.ts";
import { createOrderNumber } from "./orders.ts";
import type { Consignment, ListedSku, Sku } from "./sku.ts";
import { getStockAges } from "./stock.ts";

/** Each decision has its own channel for `seededRandom`, so that they don't depend on each other. */
const [ORDERS, VARIATION, TREND, BUYER, RETURN, COST, LATE, MISSING_UNIT, CLICKS] = [
  0, 1, 2, 3, 4, 5, 6, 7, 8,
];
/** What each buyer decides. Every decision has its own random number. */
const [SECOND_UNIT, CANCELLATION, SHARED_ORDER, PROMOTION, REFUND] = [0, 1, 2, 3, 4];
const DEMAND_BY_MONTH = [0.9, 0.85, 0.9, 0.92, 0.96, 0.95, 1.08, 0.98, 0.97, 1.05, 1.25, 1.35];
/** How many orders come in on each weekday, relative to an average day. Starts on Sunday. */
const DEMAND_BY_WEEKDAY = [1.08, 1.1, 1.03, 1, 0.96, 0.9, 0.93];
const MAX_LEAD_DAYS = Math.max(...SUPPLIERS.map(({ leadDays }) => leadDays));
const BILLING_DAY_OF_MONTH = 7;
const SUBSCRIPTION_FEE = 3999;
const DISPOSAL_FEE_PER_UNIT = 104;

/** The day that is being simulated. */
interface SimulatedDay {
  day: Day;
  lines: Line[];
  orderCount: number;
  lastSale: { sku: Sku; order: number } | null;
  shipped: Consignment["items"];
}

/** Adds the next day to the record. */
export function simulateNextDay(books: Books): void {
  const day = ++books.lastDay;
  if (day > books.lastAmazonDay) return;
  const date = new Date(day * DAY);
  const weekday = date.getUTCDay();
  const demandFactor =
    DEMAND_BY_MONTH[date.getUTCMonth()]! *
    DEMAND_BY_WEEKDAY[weekday]! *
    (1 + 0.1 * smoothRandom(0, TREND, day, 4));
  const today: SimulatedDay = { day, lines: [], orderCount: 0, lastSale: null, shipped: [] };

  // From now on, only people and the repricer set prices.
  if (day === books.handoverDay) for (const habit of books.habits) habit.markup = null;
  receiveDeliveries(books, today);
  payFees(books, today);
  processReturns(books, today);
  for (const sku of books.skus) {
    recordShownPrice(books.priceHistories[sku.index]!, day, getShownPrice(sku, day));
    // Yesterday's reserved units are available again.
    sku.available += sku.reserved;
    sku.reserved = 0;
    if (!isOffered(sku, day)) continue;
    const habit = books.habits[sku.index]!;
    if (habit.weekday === weekday) {
      reprice(sku, habit, day);
      advertise(sku, habit, today);
      reorder(sku, habit, today);
    }
    const orderCount = sku.available > 0 ? getOrderCount(habit, demandFactor, day) : 0;
    if (orderCount > 0) sell(books, sku, habit, orderCount, today);
  }
  if (today.shipped.length > 0) {
    // All SKUs that are reordered on the same weekday come from the same supplier.
    const due = day + SUPPLIERS[weekday]!.leadDays;
    addConsignment(books, {
      id: `restock-${formatDay(day)}`,
      sent: day,
      due,
      closed: false,
      items: today.shipped,
    });
  }
  if (date.getUTCDate() === BILLING_DAY_OF_MONTH) chargeMonthlyFees(books, today);
  books.ledger.add(day, today.lines);
  if (day >= books.countsAfter)
    books.unitCountsByDay.set(
      day + 1,
      books.skus.map(({ available }) => available),
    );
}

const isOffered = (sku: Sku, day: Day): sku is ListedSku =>
  sku.offer !== null && sku.offer.listed <= day && (sku.offer.removed === null || day < sku.offer.removed);

/** The price that buyers see on `day`, which isn't part of the record yet. 0 if they see no offer. */
export const getShownPrice = (sku: Sku, day: Day) =>
  isOffered(sku, day) && sku.available > 0 ? sku.offer.price : 0;

function recordShownPrice(history: PriceHistory, day: Day, price: number): void {
  if (price === history.latest) return;
  history.latest = price;
  history.days.push(day);
  history.prices.push(price);
}

/** Makes the price follow the market, unless people set it. Then calculates how many orders that price brings. */
export function reprice(sku: ListedSku, habit: Habit, day: Day): void {
  const { offer, product } = sku;
  const marketPrice = product ? getBuyBoxPrice(product, day) * 100 * getPriceFactor(sku) : offer.price;
  if (habit.markup !== null) {
    const targetPrice = Math.round((marketPrice * habit.markup) / 10) * 10 - 1;
    const price = Math.max(offer.min ?? 0, offer.map ?? 0, Math.min(targetPrice, offer.max ?? targetPrice));
    if (price !== offer.price) offer.changed = day;
    offer.price = price;
  }
  const ratio = marketPrice / offer.price;
  const priceEffect = Math.min(1.6, ratio * ratio * ratio);
  habit.demand = habit.rate * priceEffect * (1 + 0.4 * smoothRandom(habit.seed, TREND, day, 50));
}

function reorder(sku: ListedSku, habit: Habit, { day, shipped }: SimulatedDay): void {
  const { product } = sku;
  const { seed, rate, reorderDays } = habit;
  if (!product || day > habit.buysUntil || sku.available + sku.inbound > rate * reorderDays) return;
  // Sellers who let the stock run out don't always reorder it immediately.
  if (reorderDays === 0 && seededRandom(seed, LATE, day) > 0.4) return;

  const units = Math.max(4, Math.ceil(rate * habit.coverDays));
  if (day <= habit.recordsUntil) {
    const price = Math.round(product.basePrice * 100 * getPriceFactor(sku));
    const { referral, fulfilment } = getAmazonFees(product, price);
    const usualCost = Math.max(price / 4, price - referral - fulfilment) / (1 + habit.roi);
    const landed = Math.round(usualCost * (0.94 + 0.12 * seededRandom(seed, COST, day)));
    const extra = Math.min(Math.round(landed / 5), 25 + Math.round(product.weight * 20));
    const supplier = SUPPLIERS[habit.weekday]!.name;
    insertLot(sku, { id: `lot-${sku.index}-${day}`, day, units, landed, extra, supplier });
  }
  if (sku.channel === "FBM") {
    addArrival(sku, units, day);
  } else {
    sku.inbound += units;
    shipped.push({ sku, units, received: 0 });
  }
}

function receiveDeliveries({ consignments, habits }: Books, { day, lines }: SimulatedDay): void {
  const recentConsignments = consignments.slice(
    consignments.findLastIndex(({ sent }) => sent < day - MAX_LEAD_DAYS) + 1,
  );
  for (const consignment of recentConsignments.filter(({ due }) => due === day)) {
    for (const item of consignment.items) {
      const { index, offer } = item.sku;
      const isUnitMissing = seededRandom(habits[index]!.seed, MISSING_UNIT, day) < 0.03;
      updateReceived(item, item.units - Number(isUnitMissing), day);
      if (isUnitMissing)
        lines.push({ ...createLine("reimbursement", Math.round(offer!.price * 0.45), index), units: 1 });
    }
    closeConsignment(consignment);
  }
}

function payFees(books: Books, { lines }: SimulatedDay): void {
  if (books.owedFees !== 0) lines.push(createLine("fee", -books.owedFees));
  books.owedFees = 0;
}

function processReturns({ refundsByDay, skus }: Books, { day, lines }: SimulatedDay): void {
  for (const line of refundsByDay.get(day) ?? []) {
    lines.push(line);
    const sku = skus[line.sku]!;
    if (sku.channel === "FBA") sku.unsellable += line.units;
  }
  refundsByDay.delete(day);
}

function getOrderCount({ seed, demand }: Habit, demandFactor: number, day: Day): number {
  const expected = demand * demandFactor;
  const variation = expected < 0.5 ? 1 : 0.4 + 1.2 * seededRandom(seed, VARIATION, day);
  // Round up or down at random, so that the average stays the same.
  return Math.floor(expected * variation + seededRandom(seed, ORDERS, day));
}

function sell(books: Books, sku: ListedSku, habit: Habit, count: number, today: SimulatedDay): void {
  if (!sku.product) return;
  const { day } = today;
  const { seed } = habit;
  const availableBefore = sku.available;
  for (let i = 0; i < count && sku.available > 0; i++) {
    const getRandom = (decision: number) => seededRandom(seed + i * 8 + decision, BUYER, day);
    const sale = addOrder(sku, sku.product, today, getRandom);
    if (sale && getRandom(REFUND) < habit.refundShare)
      scheduleRefund(books, sale, day + 4 + Math.floor(seededRandom(seed, RETURN, day) * 20));
  }
  if (sku.channel === "FBA") {
    // Reserve units for orders that buyers haven't paid for yet.
    sku.reserved = Math.min(count, Math.floor(sku.available / 2));
    sku.available -= sku.reserved;
  } else if (sku.available < availableBefore) {
    sku.homeMoves.push({ day: day + 1, units: sku.available - availableBefore });
  }
}

/** Adds one buyer's order. Returns its sale, or nothing if the buyer cancels. */
function addOrder(
  sku: ListedSku,
  product: Product,
  today: SimulatedDay,
  getRandom: (decision: number) => number,
): Line | undefined {
  const { day, lines, lastSale } = today;
  const units = Math.min(sku.available, getRandom(SECOND_UNIT) < 0.92 ? 1 : 2);
  if (getRandom(CANCELLATION) < 0.015) {
    const order = createOrderNumber(day, today.orderCount++);
    lines.push({ ...createLine("cancelled", 0, sku.index), order, units });
    today.lastSale = null;
    return undefined;
  }
  const isSameOrder =
    lastSale && lastSale.sku !== sku && canShipTogether(lastSale.sku, sku) && getRandom(SHARED_ORDER) < 0.05;
  const { price } = sku.offer;
  const isFba = sku.channel === "FBA";
  const fees = getAmazonFees(product, price);
  const sale: Line = {
    kind: "sale",
    sku: sku.index,
    order: isSameOrder ? lastSale.order : createOrderNumber(day, today.orderCount++),
    units,
    amount: units * price,
    referral: -units * fees.referral,
    fulfilment: isFba ? -units * fees.fulfilment : 0,
    promotion: getRandom(PROMOTION) < 0.05 ? -Math.round(units * price * 0.1) : 0,
  };
  lines.push(sale);
  if (!isFba)
    lines.push({ ...createLine("other", -units * getPostage(product), sku.index), order: sale.order });
  today.lastSale = { sku, order: sale.order };
  sku.available -= units;
  return sale;
}

const canShipTogether = (a: Sku, b: Sku) => a.channel === b.channel && a.marketplace === b.marketplace;

/** Schedules the refund of a sale. Amazon keeps the fulfillment fee and a fifth of the referral fee. */
function scheduleRefund({ refundsByDay }: Books, sale: Line, day: Day): void {
  const refund: Line = {
    ...sale,
    kind: "refund",
    amount: -sale.amount,
    referral: Math.round(-sale.referral * 0.8),
    fulfilment: 0,
    // Avoid -0. It would make the JavaScript engine store this field of every line as a floating-point number.
    promotion: 0 - sale.promotion,
  };
  refundsByDay.set(day, [...(refundsByDay.get(day) ?? []), refund]);
}

function advertise({ available, index, offer }: ListedSku, habit: Habit, { day, lines }: SimulatedDay): void {
  if (!habit.isAdvertised || available === 0) return;
  const cost = Math.round(
    habit.demand * 7 * offer.price * (0.04 + 0.1 * seededRandom(habit.seed, CLICKS, day)),
  );
  if (cost > 0) lines.push(createLine("advertising", -cost, index));
}

/**
 * Charges the subscription and last month's storage, which only includes units that had arrived by the end of that
 * month. Also disposes of unsellable returns.
 */
function chargeMonthlyFees({ skus, consignments }: Books, { day, lines }: SimulatedDay): void {
  if (consignments.length === 0) return;
  let disposedUnits = 0;
  for (const sku of skus) {
    if (!sku.product || sku.channel === "FBM") continue;
    const storedUnits = sumBy(getStockAges(sku, day), ({ days, units }) =>
      days < BILLING_DAY_OF_MONTH ? 0 : units,
    );
    const fee = getStorageFee(sku.product, storedUnits, (day - BILLING_DAY_OF_MONTH) * DAY);
    if (fee > 0) lines.push(createLine("storage", -fee, sku.index));
    disposedUnits += sku.unsellable;
    sku.unsellable = 0;
  }
  lines.push(createLine("fee", -SUBSCRIPTION_FEE));
  if (disposedUnits > 0) lines.push(createLine("fee", -disposedUnits * DISPOSAL_FEE_PER_UNIT));
}
