/*
 * Holds the logic for watched products that needs no rendering. The schema turns the three strings
 * of the add form into the values that are sent, and the functions below it derive a list summary,
 * an alert link, an alert state and a saved item. They keep no state, so the page, its forms and
 * the tests can call them in any order.
 */
import { z } from "zod";
import type { DataPlane } from "#core/api/plane.ts";
import type { AlertRule } from "#core/api/records/alerts.ts";
import type { SavedItemInput, WatchItem, Watchlist } from "#core/api/records/sourcing.ts";
import { isKeepaOrigin } from "#frame/navigation/page-links.ts";
import { formatCount } from "#shared/format.ts";
import { createNumberSchema, UNAMBIGUOUS_AMOUNT } from "#ui/form/number-text.ts";

export type PlaneWatchlist = Watchlist & { plane: DataPlane };

/**
 * Trimming and uppercasing run before the pattern, so " b0sb000001 " passes as "B0SB000001". A
 * blank cost or note becomes null, while a typed "0" stays the number 0.
 */
export const WATCH_ITEM_FORM_SCHEMA = z.object({
  asin: z
    .string()
    .trim()
    .toUpperCase()
    .regex(/^[A-Z0-9]{10}$/, "ASIN must be 10 letters or digits"),
  target_buy_cost: createNumberSchema("Enter a cost of 0 or more", { min: 0, optional: true })
    .refine(...UNAMBIGUOUS_AMOUNT)
    .transform((text) => (text === "" ? null : Number(text))),
  note: z
    .string()
    .trim()
    .max(500, "Keep notes under 500 characters")
    .transform((text) => text || null),
});

export function describeWatchlist({ items }: Watchlist): string {
  // The loose comparison skips null and undefined but still counts a target of 0.
  const targetCount = items.filter(({ target_buy_cost }) => target_buy_cost != null).length;
  return (
    formatCount(items.length, "product") +
    (items.length > 0 ? ` · ${targetCount} with a target buy cost` : "")
  );
}

export const getNewAlertUrl = (asin: string) => `/alerts?asin=${encodeURIComponent(asin)}`;

/** The alert rules of each product, by uppercase ASIN. Undefined until they have loaded. */
export type RulesByAsin = ReadonlyMap<string | undefined, Pick<AlertRule, "enabled">[]> | undefined;

export function watchItemAlertStatus(rules: RulesByAsin, asin: string) {
  // Missing rules mean "not loaded yet", which must not read as "None".
  if (!rules) return { text: "Unknown", tone: "unknown" } as const;
  const itemRules = rules.get(asin.toUpperCase()) ?? [];
  // Only an explicit false counts as paused: true, false, true gives "2 rules on", and a single
  // false gives "1 paused".
  const activeCount = itemRules.filter(({ enabled }) => enabled !== false).length;
  if (activeCount > 0) return { text: `${formatCount(activeCount, "rule")} on`, tone: "on" } as const;
  return itemRules.length > 0
    ? ({ text: `${itemRules.length} paused`, tone: "paused" } as const)
    : ({ text: "None", tone: "none" } as const);
}

export function watchItemSavedItem(
  { asin, title, source: origin }: WatchItem,
  plane: DataPlane,
): SavedItemInput {
  // The Keepa plane wins over the item's own origin. Elsewhere the origin is kept, and an empty
  // one leaves data as {}.
  const source = plane === "keepa" || isKeepaOrigin(origin) ? "keepa_research" : origin;
  return {
    entity_type: "asin",
    entity_key: asin,
    label: title || asin,
    data: source ? { source } : {},
    shared: false,
  };
}
