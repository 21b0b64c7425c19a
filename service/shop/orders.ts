import { SECOND } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { seededRandom } from "#service/world/noise.ts";
import type { Books } from "./books.ts";
import { type Calendar, type Day, FIRST_DAY, getCalendar } from "./days.ts";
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
const NUMBERS_PER_DAY = 100_000;

export const createOrderNumber = (day: Day, index: number) => (day - FIRST_DAY) * NUMBERS_PER_DAY + index + 1;

const getOrderDay = (number: number): Day => FIRST_DAY + Math.floor(number / NUMBERS_PER_DAY);

const SEVEN_DIGITS = 10_000_000;
const formatDigits = (value: number) => String(value % SEVEN_DIGITS).padStart(7, "0");
/**
 * Multiplying by the first factor scrambles the last seven digits of a number. Multiplying by the second restores them,
 * because the product of both factors ends in 0000001.
 */
const [SCRAMBLE, UNSCRAMBLE] = [6_180_339, 6_240_059];

/** Leaves gaps between the positions, so that few made-up IDs contain a valid one. */
const POSITION_STEP = 97;

/**
 * The last group contains the order's scrambled position within its day. The middle group contains the day, shifted by
 * an offset that depends on the last group.
 */
function createOrderId(salt: number, number: number): string {
  const position = (number % NUMBERS_PER_DAY) * POSITION_STEP + (salt % NUMBERS_PER_DAY);
  const last = (position * SCRAMBLE) % SEVEN_DIGITS;
  const middle = Math.floor(number / NUMBERS_PER_DAY) + getDayOffset(salt, last);
  return `${111 + (last % 4)}-${formatDigits(middle)}-${formatDigits(last)}`;
}

const getDayOffset = (salt: number, last: number) => Math.floor(seededRandom(salt, 0, last) * SEVEN_DIGITS);

/**
 * Returns the number of an order. Undefined if the ID belongs to neither a simulated nor an imported order of this
 * business.
 */
function findOrderNumber({ seed, importedOrderNumbers }: Books, id: string): number | undefined {
  if (importedOrderNumbers.has(id)) return importedOrderNumbers.get(id);
  const salt = hash(seed);
  const [, middle = 0, last = 0] = id.split("-").map(Number);
  const index = (((last * UNSCRAMBLE) % SEVEN_DIGITS) - (salt % NUMBERS_PER_DAY)) / POSITION_STEP;
  const number =
    ((middle - getDayOffset(salt, last) + SEVEN_DIGITS) % SEVEN_DIGITS) * NUMBERS_PER_DAY + index;
  return Number.isInteger(index) && createOrderId(salt, number) === id ? number : undefined;
}

/** Returns the number of an imported order, and assigns one if the order is new. */
export function getImportedOrderNumber({ importedOrderNumbers }: Books, id: string, day: Day): number {
  const number =
    importedOrderNumbers.get(id) ??
    createOrderNumber(day, NUMBERS_PER_DAY / 2 + (importedOrderNumbers.size % (NUMBERS_PER_DAY / 2 - 1)));
  importedOrderNumbers.set(id, number);
  return number;
}

/** Returns a function that turns order numbers into Amazon's order IDs. */
export function createOrderIdLookup({ seed, importedOrderNumbers }: Books): (number: number) => string {
  const salt = hash(seed);
  const imported = new Map([...importedOrderNumbers].map(([id, number]) => [number, id]));
  return (number) => imported.get(number) ?? createOrderId(salt, number);
}

type OrdersByNumber = Map<number, Order>;

/** Returns a random time on the order's day, in whole seconds. */
function getPurchaseTime(orderNumber: number, day: Day, { startOf, endOf }: Calendar): number {
  const seconds = (endOf(day) - startOf(day)) / SECOND;
  return startOf(day) + Math.floor(seededRandom(orderNumber, 1, 0) * seconds) * SECOND;
}

/** Returns the orders of these days by order number, newest first. Their `refunded` isn't set yet. */
function readOrders(books: Books, from: Day, to: Day): OrdersByNumber {
  const getOrderId = createOrderIdLookup(books);
  const calendar = getCalendar({ marketplace: books.marketplace });
  const orders: OrdersByNumber = new Map();
  books.ledger.forEachLine(from, to, (line, day) => {
    const sku = books.skus[line.sku];
    if (!sku || !line.order || (line.kind !== "sale" && line.kind !== "cancelled")) return;
    const order = orders.get(line.order) ?? {
      id: getOrderId(line.order),
      day,
      at: getPurchaseTime(line.order, day, calendar),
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
const recentOrders = new WeakMap<Books, Map<Day, OrdersByNumber>>();
/**
 * Review requests look back 60 days. With a smaller cache, catching up after an absence would reread the older days
 * once for each missed day.
 */
const CACHED_DAYS = 70;

function getOrdersOfDay(books: Books, day: Day): OrdersByNumber {
  const cachedDays = recentOrders.get(books) ?? new Map<Day, OrdersByNumber>();
  recentOrders.set(books, cachedDays);
  const orders = cachedDays.get(day) ?? readOrders(books, day, day);
  if (day > books.lastDay - CACHED_DAYS) cachedDays.set(day, orders);
  for (const cachedDay of cachedDays.keys())
    if (cachedDay <= books.lastDay - CACHED_DAYS) cachedDays.delete(cachedDay);
  return orders;
}

/** Newest first. */
export function getOrders(books: Books, from: Day, to: Day): Order[] {
  const first = Math.max(from, FIRST_DAY);
  const last = Math.min(to, books.lastDay);
  // Read all days together if there are imported orders, because those can have lines on several days.
  if (books.importedOrderNumbers.size > 0) {
    const orders = readOrders(books, first, last);
    markRefundedOrders(books, first, (number) => orders.get(number));
    return [...orders.values()];
  }
  const ordersByDay: OrdersByNumber[] = [];
  for (let day = last; day >= first; day--) ordersByDay.push(getOrdersOfDay(books, day));
  markRefundedOrders(books, first, (number) => ordersByDay[last - getOrderDay(number)]?.get(number));
  return ordersByDay.flatMap((orders) => [...orders.values()]);
}

function markRefundedOrders(books: Books, from: Day, findOrder: (number: number) => Order | undefined): void {
  books.ledger.forEachLine(from, books.lastDay, (line) => {
    const order = line.kind === "refund" ? findOrder(line.order) : undefined;
    if (order) order.refunded = true;
  });
}

export function findOrder(books: Books, id: string): Order | undefined {
  const number = findOrderNumber(books, id);
  if (number === undefined) return undefined;
  const day = getOrderDay(number);
  return getOrders(books, day, day).find((order) => order.id === id);
}

/** Whether this is a simulated order rather than an imported one. */
export function isSimulatedOrder(books: Books, id: string): boolean {
  const number = books.importedOrderNumbers.has(id) ? undefined : findOrderNumber(books, id);
  return number !== undefined && getOrderDay(number) <= Math.min(books.lastDay, books.lastAmazonDay);
}
