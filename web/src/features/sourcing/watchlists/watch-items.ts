import { z } from "zod";
import type { DataPlane } from "#core/api/plane.ts";
import type { AlertRule } from "#core/api/records/alerts.ts";
import type { SavedItemInput, WatchItem, Watchlist } from "#core/api/records/sourcing.ts";
import { isKeepaOrigin } from "#frame/navigation/page-links.ts";
import { countOf } from "#shared/format.ts";
import { numberText, ONE_MEANING } from "#ui/form/number-text.ts";

export type PlaneWatchlist = Watchlist & { plane: DataPlane };

export const WATCH_ITEM_FORM_SCHEMA = z.object({
  asin: z
    .string()
    .trim()
    .toUpperCase()
    .regex(/^[A-Z0-9]{10}$/, "ASIN must be 10 letters or digits"),
  target_buy_cost: numberText("Enter a cost of 0 or more", { min: 0, optional: true })
    .refine(...ONE_MEANING)
    .transform((text) => (text === "" ? null : Number(text))),
  note: z
    .string()
    .trim()
    .max(500, "Keep notes under 500 characters")
    .transform((text) => text || null),
});

export function watchlistSummary({ items }: Watchlist): string {
  const withTarget = items.filter(({ target_buy_cost }) => (target_buy_cost ?? null) !== null).length;
  return (
    countOf(items.length, "product") + (items.length > 0 ? ` · ${withTarget} with a target buy cost` : "")
  );
}

export const newAlertLink = (asin: string) => `/alerts?asin=${encodeURIComponent(asin)}`;

/** The alert rules of each product, by uppercase ASIN. Undefined until they have loaded. */
export type WatchingRules = ReadonlyMap<string | undefined, Pick<AlertRule, "enabled">[]> | undefined;

export function watchItemAlertStatus(rules: WatchingRules, asin: string) {
  if (!rules) return { text: "Unknown", tone: "unknown" } as const;
  const own = rules.get(asin.toUpperCase()) ?? [];
  const on = own.filter(({ enabled }) => enabled !== false).length;
  if (on > 0) return { text: `${countOf(on, "rule")} on`, tone: "on" } as const;
  return own.length > 0
    ? ({ text: `${own.length} paused`, tone: "paused" } as const)
    : ({ text: "None", tone: "none" } as const);
}

export function watchItemSavedItem(
  { asin, title, source: origin }: WatchItem,
  plane: DataPlane,
): SavedItemInput {
  const source = plane === "keepa" || isKeepaOrigin(origin) ? "keepa_research" : origin;
  return {
    entity_type: "asin",
    entity_key: asin,
    label: title || asin,
    data: source ? { source } : {},
    shared: false,
  };
}
