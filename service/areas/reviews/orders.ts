/** The account's orders, for review requests. */
import type { ReviewOrder, ReviewWindowState } from "#core/api/records/reviews.ts";
import { DAY } from "#service/kernel/clock.ts";
import { derivedOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf } from "#service/shop/days.ts";
import type { Order } from "#service/shop/orders.ts";

/** In days after the order. */
export const WINDOW = { opens: 5, closes: 30, lastChance: 45, stored: 60 };

const cached = derivedOf((_: Workspace) => ({ version: -1, orders: [] as Order[] }));

/** Newest first. */
export function storedOrders(workspace: Workspace): readonly Order[] {
  const account = accountOf(workspace);
  const kept = cached(workspace);
  if (kept.version !== account.version) {
    const today = calendarOf(workspace).dayAt(workspace.clock.now());
    Object.assign(kept, { version: account.version, orders: account.orders(today - WINDOW.stored, today) });
  }
  return kept.orders;
}

export const productsOf = ({ items }: Order) => ({
  skus: [...new Set(items.map(({ sku }) => sku.sku))],
  asins: [...new Set(items.flatMap(({ sku }) => sku.product?.asin ?? []))],
});

export function windowOf(orderedAt: number, now: number): ReviewOrder["window"] {
  const age = Math.floor((now - orderedAt) / DAY);
  let status: ReviewWindowState = "closed";
  if (age < WINDOW.opens) status = "too_early";
  else if (age <= WINDOW.closes) status = "likely_open";
  else if (age <= WINDOW.lastChance) status = "maybe_open";
  return { status, age_days: age };
}
