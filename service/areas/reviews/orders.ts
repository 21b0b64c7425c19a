/** The account's orders, for review requests. */
import type { ReviewOrder, ReviewWindowState } from "#core/api/records/reviews.ts";
import { DAY } from "#service/kernel/clock.ts";
import { defineCache } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { getCalendar } from "#service/shop/days.ts";
import type { Order } from "#service/shop/orders.ts";

/** In days after the order. */
export const WINDOW_DAYS = { opens: 5, closes: 30, lastChance: 45, stored: 60 };

const getOrderCache = defineCache((_: Workspace) => ({ version: -1, orders: [] as Order[] }));

/** Newest first. */
export function getStoredOrders(workspace: Workspace): readonly Order[] {
  const account = getAccount(workspace);
  const cache = getOrderCache(workspace);
  // While the account's version stays the same, callers share one array, so they must not modify
  // it.
  if (cache.version !== account.version) {
    const today = getCalendar(workspace).getDayAt(workspace.clock.now());
    Object.assign(cache, {
      version: account.version,
      orders: account.getOrders(today - WINDOW_DAYS.stored, today),
    });
  }
  return cache.orders;
}

/**
 * Repeated SKUs and ASINs are listed once. A SKU without a product adds no ASIN, so the two lists
 * can differ in length.
 */
export const getOrderProducts = ({ items }: Order) => ({
  skus: [...new Set(items.map(({ sku }) => sku.name))],
  asins: [...new Set(items.flatMap(({ sku }) => sku.product?.asin ?? []))],
});

export function getReviewWindow(orderedAt: number, now: number): ReviewOrder["window"] {
  // Counts full days of elapsed time, not calendar dates: 4 days and 23 hours is an age of 4,
  // which is still too early.
  const age = Math.floor((now - orderedAt) / DAY);
  // Ages 5 to 30 are "likely_open" and 31 to 45 "maybe_open". From 46 on, no branch applies and
  // this value stays.
  let status: ReviewWindowState = "closed";
  if (age < WINDOW_DAYS.opens) status = "too_early";
  else if (age <= WINDOW_DAYS.closes) status = "likely_open";
  else if (age <= WINDOW_DAYS.lastChance) status = "maybe_open";
  return { status, age_days: age };
}
