import { hash } from "#service/kernel/random.ts";
import { dice } from "#service/world/noise.ts";
import type { Books } from "./books.ts";
import { calendarOf, type Day, FIRST_DAY } from "./days.ts";
import type { Cents } from "./money.ts";
import type { Sku } from "./sku.ts";

export interface Order {
  /** Amazon's order ID, such as "113-1234567-1234567". */
  id: string;
  day: Day;
  /** The time of the purchase, in milliseconds since the epoch. */
  at: number;
  channel: Sku["channel"];
  items: { sku: Sku; units: number; amount: Cents }[];
  units: number;
  total: Cents;
  cancelled: boolean;
  refunded: boolean;
  promoted: boolean;
}

/** An order's number contains its day. The upper half of a day's numbers is for imported orders. */
const PER_DAY = 100_000;

export const orderNumber = (day: Day, place: number) => (day - FIRST_DAY) * PER_DAY + place + 1;

const dayOfOrder = (number: number): Day => FIRST_DAY + Math.floor(number / PER_DAY);

const SEVEN_DIGITS = 10_000_000;
const digits = (value: number) => String(value % SEVEN_DIGITS).padStart(7, "0");
/**
 * Multiplying by the first factor scrambles the last seven digits of a number. Multiplying by the second restores them,
 * because the product of both factors ends in 0000001.
 */
const [SCRAMBLE, UNSCRAMBLE] = [6_180_339, 6_240_059];

/**
 * The last group contains the order's scrambled position within its day. The middle group contains the day, shifted by
 * an offset that depends on the last group.
 */
function orderId(salt: number, number: number): string {
  const last = (((number % PER_DAY) * 97 + (salt % PER_DAY)) * SCRAMBLE) % SEVEN_DIGITS;
  const middle = Math.floor(number / PER_DAY) + shift(salt, last);
  return `${111 + (last % 4)}-${digits(middle)}-${digits(last)}`;
}

const shift = (salt: number, last: number) => Math.floor(dice(salt, 0, last) * SEVEN_DIGITS);

/**
 * Returns the number of an order. Undefined if the ID belongs to neither a simulated nor an imported order of this
 * business.
 */
function numberOf({ seed, importedOrders }: Books, id: string): number | undefined {
  if (importedOrders.has(id)) return importedOrders.get(id);
  const salt = hash(seed);
  const [, middle = 0, last = 0] = id.split("-").map(Number);
  const place = (((last * UNSCRAMBLE) % SEVEN_DIGITS) - (salt % PER_DAY)) / 97;
  const number = ((middle - shift(salt, last) + SEVEN_DIGITS) % SEVEN_DIGITS) * PER_DAY + place;
  return Number.isInteger(place) && orderId(salt, number) === id ? number : undefined;
}

/** Returns the number of an imported order, and assigns one if the order is new. */
export function importedOrder({ importedOrders }: Books, id: string, day: Day): number {
  const number =
    importedOrders.get(id) ?? orderNumber(day, PER_DAY / 2 + (importedOrders.size % (PER_DAY / 2 - 1)));
  importedOrders.set(id, number);
  return number;
}

/** Returns a function that turns order numbers into Amazon's order IDs. */
export function orderIds({ seed, importedOrders }: Books): (number: number) => string {
  const salt = hash(seed);
  const imported = new Map([...importedOrders].map(([id, number]) => [number, id]));
  return (number) => imported.get(number) ?? orderId(salt, number);
}

type Numbered = Map<number, Order>;

/** Returns the orders of these days by order number, newest first. Their `refunded` isn't set yet. */
function read(books: Books, from: Day, to: Day): Numbered {
  const idOf = orderIds(books);
  const { startOf, endOf } = calendarOf({ marketplace: books.home });
  const orders: Numbered = new Map();
  books.ledger.each(from, to, (line, day) => {
    const sku = books.skus[line.sku];
    if (!sku || !line.order || (line.kind !== "sale" && line.kind !== "cancelled")) return;
    const order = orders.get(line.order) ?? {
      id: idOf(line.order),
      day,
      at: startOf(day) + Math.floor(dice(line.order, 1, 0) * ((endOf(day) - startOf(day)) / 1000)) * 1000,
      channel: sku.channel,
      items: [],
      units: 0,
      total: 0,
      cancelled: line.kind === "cancelled",
      refunded: false,
      promoted: false,
    };
    orders.set(line.order, order);
    order.items.push({ sku, units: line.units, amount: line.amount });
    order.units += line.units;
    order.total += line.amount;
    order.promoted ||= line.promotion !== 0;
  });
  return new Map([...orders].sort(([, a], [, b]) => b.at - a.at));
}

/** Caches the orders of recent days, which are read every day. Simulated orders never change. */
const latest = new WeakMap<Books, Map<Day, Numbered>>();
/**
 * Review requests look back 60 days. With a smaller cache, catching up after an absence would reread the older days
 * once for each missed day.
 */
const DAYS_KEPT = 70;

function ofDay(books: Books, day: Day): Numbered {
  const kept = latest.get(books) ?? new Map<Day, Numbered>();
  latest.set(books, kept);
  const orders = kept.get(day) ?? read(books, day, day);
  if (day > books.through - DAYS_KEPT) kept.set(day, orders);
  for (const old of kept.keys()) if (old <= books.through - DAYS_KEPT) kept.delete(old);
  return orders;
}

/** Newest first. */
export function ordersOf(books: Books, from: Day, to: Day): Order[] {
  const first = Math.max(from, FIRST_DAY);
  const last = Math.min(to, books.through);
  // Read all days together if there are imported orders, because those can have lines on several days.
  const hasImports = books.importedOrders.size > 0;
  const days = hasImports
    ? [read(books, first, last)]
    : Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => ofDay(books, last - i));
  books.ledger.each(first, books.through, (line) => {
    const order =
      line.kind === "refund" && days[hasImports ? 0 : last - dayOfOrder(line.order)]?.get(line.order);
    if (order) order.refunded = true;
  });
  return days.flatMap((orders) => [...orders.values()]);
}

export function findOrder(books: Books, id: string): Order | undefined {
  const number = numberOf(books, id);
  if (number === undefined) return undefined;
  const day = dayOfOrder(number);
  return ordersOf(books, day, day).find((order) => order.id === id);
}

/** Whether this is a simulated order rather than an imported one. */
export function isTraded(books: Books, id: string): boolean {
  const number = books.importedOrders.has(id) ? undefined : numberOf(books, id);
  return number !== undefined && dayOfOrder(number) <= Math.min(books.through, books.until);
}
