/*
 * Turns a watched item into text that is ready to show, with fallbacks for missing data.
 * `watchItemFacts` leaves the price change and the source to two helpers, which return null if
 * there is nothing to say.
 */
import type { WatchItem } from "#core/api/records/sourcing.ts";
import { formatCurrency, formatRelativeTime, humanizeLabel, toNumberOrNull } from "#shared/format.ts";

export const TARGET_BUY_COST_LABEL = "Target buy cost";

const FIGURES_SOURCE_LABELS: Partial<Record<string, string>> = {
  amazon_spapi: "your Amazon analysis",
  sample: "sample (demo) data",
  keepa: "Keepa price watch",
  lead: "your lead",
  alerts: "your alerts",
};

function describePriceChange(change: WatchItem["last_change"] | undefined) {
  const from = toNumberOrNull(change?.from_value);
  const to = toNumberOrNull(change?.to_value);
  // A change needs two known, different prices. From 20 to 18 gives `down` and `Down from $20.00`:
  // the text names the old price, not the new one.
  if (from === null || to === null || from === to) return null;
  const parts = [to > from ? "Up from" : "Down from", formatCurrency(from), formatRelativeTime(change?.at)];
  return { text: parts.filter(Boolean).join(" "), direction: to > from ? "up" : "down" } as const;
}

function describeSource({ figures_source: source, observed_at }: Partial<WatchItem>): string | null {
  if (!source) return null;
  const age = formatRelativeTime(observed_at);
  // A source without a label above is still shown, in its humanized form. Without an age, the
  // comma is left out too.
  return `From ${FIGURES_SOURCE_LABELS[source] ?? humanizeLabel(source)}${age ? `, ${age}` : ""}`;
}

export function watchItemFacts(item: Partial<WatchItem>) {
  const price = formatCurrency(item.price);
  return {
    title: item.title ?? null,
    image: item.image_url ?? null,
    price: price ?? "Unknown",
    isPriceKnown: price !== null,
    change: describePriceChange(item.last_change),
    eligibility: humanizeLabel(item.eligibility || "unknown"),
    provenance: describeSource(item),
  };
}
