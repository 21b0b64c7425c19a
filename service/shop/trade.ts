/**
 * Simulates the business, one day at a time. Random numbers depend on the SKU and the day, so a change to one SKU
 * doesn't affect the sales of others.
 */
import { DAY } from "#service/kernel/clock.ts";
import { feesOf, postageOf, storageFee } from "#service/world/fees.ts";
import { buyBoxPrice } from "#service/world/market.ts";
import { dice, wave } from "#service/world/noise.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { arrive, type Books, checkIn, close, fileLot, leave, type Shown } from "./books.ts";
import { type Day, dayText } from "./days.ts";
import { type Habit, SUPPLIERS } from "./habits.ts";
import { charge, type Line } from "./ledger.ts";
import { levelOf } from "./levels.ts";
import { orderNumber } from "./orders.ts";
import type { Consignment, ListedSku, Sku } from "./sku.ts";
import { agesOf } from "./stock.ts";

const [ORDERS, SPREAD, FASHION, BUYER, RETURN, COST, LATE, SHORT, CLICKS] = [0, 1, 2, 3, 4, 5, 6, 7, 8];
const BY_MONTH = [0.9, 0.85, 0.9, 0.92, 0.96, 0.95, 1.08, 0.98, 0.97, 1.05, 1.25, 1.35];
/** How many orders come in on each weekday, relative to an average day. Starts on Sunday. */
const BY_WEEKDAY = [1.08, 1.1, 1.03, 1, 0.96, 0.9, 0.93];
const LONGEST_LEAD = Math.max(...SUPPLIERS.map(({ leadDays }) => leadDays));
const STORAGE_DATE = 7;
const SUBSCRIPTION = 3999;

/** The day that is being simulated. */
interface Today {
  day: Day;
  lines: Line[];
  orders: number;
  lastSale: { sku: Sku; order: number } | null;
  shipped: Consignment["items"];
}

/** Adds the next day to the record. */
export function trade(books: Books): void {
  const day = ++books.through;
  if (day > books.until) return;
  const date = new Date(day * DAY);
  const weekday = date.getUTCDay();
  const mood = BY_MONTH[date.getUTCMonth()]! * BY_WEEKDAY[weekday]! * (1 + 0.1 * wave(0, FASHION, day, 4));
  const today: Today = { day, lines: [], orders: 0, lastSale: null, shipped: [] };

  if (day === books.handedOver) for (const habit of books.habits) habit.markup = null;
  takeDeliveries(books, today);
  payFees(books, today);
  takeReturns(books, today);
  for (const sku of books.skus) {
    noteShown(books.shown[sku.index]!, day, shownPriceOf(sku, day));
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
    const count = sku.available > 0 ? orderCount(habit, mood, day) : 0;
    if (count > 0) sell(books, sku, habit, count, today);
  }
  if (today.shipped.length > 0) {
    const due = day + SUPPLIERS[weekday]!.leadDays;
    leave(books, {
      id: `restock-${dayText(day)}`,
      sent: day,
      due,
      closed: false,
      items: today.shipped,
    });
  }
  if (date.getUTCDate() === STORAGE_DATE) billMonth(books, today);
  books.ledger.add(day, today.lines);
  if (day >= books.countsAfter)
    books.counts.set(
      day + 1,
      books.skus.map(({ available }) => available),
    );
}

const isOffered = (sku: Sku, day: Day): sku is ListedSku =>
  sku.offer !== null && sku.offer.listed <= day && (sku.offer.removed === null || day < sku.offer.removed);

/** The price that buyers see on `day`, which isn't part of the record yet. 0 if they see no offer. */
export const shownPriceOf = (sku: Sku, day: Day) =>
  isOffered(sku, day) && sku.available > 0 ? sku.offer.price : 0;

function noteShown(shown: Shown, day: Day, price: number): void {
  if (price === shown.latest) return;
  shown.latest = price;
  shown.days.push(day);
  shown.prices.push(price);
}

/** Makes the price follow the market, unless people set it. Then calculates how many orders that price brings. */
export function reprice(sku: ListedSku, habit: Habit, day: Day): void {
  const { offer, product } = sku;
  const market = product ? buyBoxPrice(product, day) * 100 * levelOf(sku) : offer.price;
  if (habit.markup !== null) {
    const wanted = Math.round((market * habit.markup) / 10) * 10 - 1;
    const price = Math.max(offer.min ?? 0, offer.map ?? 0, Math.min(wanted, offer.max ?? wanted));
    if (price !== offer.price) offer.changed = day;
    offer.price = price;
  }
  const ratio = market / offer.price;
  const pull = Math.min(1.6, ratio * ratio * ratio);
  habit.demand = habit.rate * pull * (1 + 0.4 * wave(habit.chance, FASHION, day, 50));
}

function reorder(sku: ListedSku, habit: Habit, { day, shipped }: Today): void {
  const { product } = sku;
  const { chance, rate, reorderDays } = habit;
  if (!product || day > habit.buysUntil || sku.available + sku.inbound > rate * reorderDays) return;
  // Sellers who let the stock run out don't always reorder it immediately.
  if (reorderDays === 0 && dice(chance, LATE, day) > 0.4) return;

  const units = Math.max(4, Math.ceil(rate * habit.coverDays));
  if (day <= habit.recordsUntil) {
    const price = Math.round(product.basePrice * 100 * levelOf(sku));
    const { referral, fulfilment } = feesOf(product, price);
    const usual = Math.max(price / 4, price - referral - fulfilment) / (1 + habit.roi);
    const landed = Math.round(usual * (0.94 + 0.12 * dice(chance, COST, day)));
    const extra = Math.min(Math.round(landed / 5), 25 + Math.round(product.weight * 20));
    const supplier = SUPPLIERS[habit.weekday]!.name;
    fileLot(sku, { id: `lot-${sku.index}-${day}`, day, units, landed, extra, supplier });
  }
  if (sku.channel === "FBM") {
    arrive(sku, units, day);
  } else {
    sku.inbound += units;
    shipped.push({ sku, units, received: 0 });
  }
}

function takeDeliveries({ consignments, habits }: Books, { day, lines }: Today): void {
  const recent = consignments.slice(consignments.findLastIndex(({ sent }) => sent < day - LONGEST_LEAD) + 1);
  for (const consignment of recent.filter(({ due }) => due === day)) {
    for (const item of consignment.items) {
      const { index, offer } = item.sku;
      const isShort = dice(habits[index]!.chance, SHORT, day) < 0.03;
      checkIn(item, item.units - Number(isShort), day);
      if (isShort)
        lines.push({ ...charge("reimbursement", Math.round(offer!.price * 0.45), index), units: 1 });
    }
    close(consignment);
  }
}

function payFees(books: Books, { lines }: Today): void {
  if (books.owed !== 0) lines.push(charge("fee", -books.owed));
  books.owed = 0;
}

function takeReturns({ returns, skus }: Books, { day, lines }: Today): void {
  for (const line of returns.get(day) ?? []) {
    lines.push(line);
    const sku = skus[line.sku]!;
    if (sku.channel === "FBA") sku.unsellable += line.units;
  }
  returns.delete(day);
}

function orderCount({ chance, demand }: Habit, mood: number, day: Day): number {
  const expected = demand * mood;
  const spread = expected < 0.5 ? 1 : 0.4 + 1.2 * dice(chance, SPREAD, day);
  return Math.floor(expected * spread + dice(chance, ORDERS, day));
}

function sell(books: Books, sku: ListedSku, habit: Habit, count: number, today: Today): void {
  if (!sku.product) return;
  const { day, lines } = today;
  const { chance } = habit;
  const isFba = sku.channel === "FBA";
  const { price } = sku.offer;
  const fees = feesOf(sku.product, price);
  const before = sku.available;
  for (let i = 0; i < count && sku.available > 0; i++) {
    const luck = (of: number) => dice(chance + i * 8 + of, BUYER, day);
    const units = Math.min(sku.available, luck(0) < 0.92 ? 1 : 2);
    if (luck(1) < 0.015) {
      lines.push({ ...charge("cancelled", 0, sku.index), order: orderNumber(day, today.orders++), units });
      today.lastSale = null;
      continue;
    }
    const last = today.lastSale;
    const joins = last && last.sku !== sku && shipsWith(last.sku, sku) && luck(2) < 0.05;
    const sale: Line = {
      kind: "sale",
      sku: sku.index,
      order: joins ? last.order : orderNumber(day, today.orders++),
      units,
      amount: units * price,
      referral: -units * fees.referral,
      fulfilment: isFba ? -units * fees.fulfilment : 0,
      promotion: luck(3) < 0.05 ? -Math.round(units * price * 0.1) : 0,
    };
    lines.push(sale);
    if (!isFba)
      lines.push({ ...charge("other", -units * postageOf(sku.product), sku.index), order: sale.order });
    today.lastSale = { sku, order: sale.order };
    sku.available -= units;
    if (luck(4) < habit.refundShare)
      planRefund(books, sale, day + 4 + Math.floor(dice(chance, RETURN, day) * 20));
  }
  if (isFba) {
    // Reserve units for orders that buyers haven't paid for yet.
    sku.reserved = Math.min(count, Math.floor(sku.available / 2));
    sku.available -= sku.reserved;
  } else if (sku.available < before) {
    sku.homeMoves.push({ day: day + 1, units: sku.available - before });
  }
}

const shipsWith = (a: Sku, b: Sku) => a.channel === b.channel && a.marketplace === b.marketplace;

/** Schedules the refund of a sale. Amazon keeps the fulfillment fee and a fifth of the referral fee. */
function planRefund({ returns }: Books, sale: Line, day: Day): void {
  const refund: Line = {
    ...sale,
    kind: "refund",
    amount: -sale.amount,
    referral: Math.round(-sale.referral * 0.8),
    fulfilment: 0,
    // Avoid -0. It would make the JavaScript engine store this field of every line as a floating-point number.
    promotion: 0 - sale.promotion,
  };
  returns.set(day, [...(returns.get(day) ?? []), refund]);
}

function advertise({ available, index, offer }: ListedSku, habit: Habit, { day, lines }: Today): void {
  if (!habit.isAdvertised || available === 0) return;
  const spent = Math.round(habit.demand * 7 * offer.price * (0.04 + 0.1 * dice(habit.chance, CLICKS, day)));
  if (spent > 0) lines.push(charge("advertising", -spent, index));
}

/**
 * Charges the subscription and last month's storage, which only includes units that had arrived by the end of that
 * month. Also disposes of unsellable returns.
 */
function billMonth({ skus, consignments }: Books, { day, lines }: Today): void {
  if (consignments.length === 0) return;
  let disposed = 0;
  for (const sku of skus) {
    if (!sku.product || sku.channel === "FBM") continue;
    const stored = sumOf(agesOf(sku, day), ({ days, units }) => (days < STORAGE_DATE ? 0 : units));
    const fee = storageFee(sku.product, stored, (day - STORAGE_DATE) * DAY);
    if (fee > 0) lines.push(charge("storage", -fee, sku.index));
    disposed += sku.unsellable;
    sku.unsellable = 0;
  }
  lines.push(charge("fee", -SUBSCRIPTION));
  if (disposed > 0) lines.push(charge("fee", -disposed * 104));
}
