import { z } from "zod";
import { defineTask } from "#service/kernel/due.ts";
import { amount } from "#service/kernel/fields.ts";
import { toWholeCents } from "#service/shop/money.ts";
import type { Prices } from "#service/shop/sku.ts";
import { repriceSoon } from "./automation.ts";
import { buildListing, getAssignedStrategy, type Listing, setPrices } from "./listings.ts";
import { getOptimiserUsage, getPriorityUsage } from "./plan.ts";
import { recalculatePrice } from "./pricing/decisions.ts";
import { getEconomics, getLimits, getLoss } from "./pricing/limits.ts";
import type { Decision } from "./pricing/log.ts";
import { formatPrice } from "./pricing/targets.ts";
import { type FixedPrice, getAllSettings, type Settings } from "./settings.ts";
import { findStrategy } from "./strategies.ts";

/** Values that are left out don't change. Null clears a value. */
export type ListingChanges = Partial<
  Omit<Prices, "price"> &
    Pick<
      Settings,
      "strategyId" | "enabled" | "priority" | "notes" | "buyCost" | "additionalCosts" | "fees" | "rule"
    >
>;

export const costSchema = amount.refine((text) => !(Number(text) > 100_000), "Enter at most 100,000");
export const priceSchema = costSchema.refine((text) => !(Number(text) < 0.01), "Enter at least 0.01");
export const costCentsSchema = costSchema.transform(toWholeCents);
export const priceCentsSchema = priceSchema.transform(toWholeCents);
export const noteSchema = z.string().max(2000);

/** Returns only the changes that differ from the current values. */
export function getDifferences(
  { prices: { min, max, map }, settings }: Listing,
  changes: ListingChanges,
): ListingChanges {
  const currentValues: Record<string, unknown> = { ...settings, min, max, map };
  return Object.fromEntries(
    Object.entries(changes).filter(
      ([name, value]) => value !== undefined && JSON.stringify(value) !== JSON.stringify(currentValues[name]),
    ),
  );
}

/** Returns the listing as it would be after these changes. They must come from `getDifferences`. */
function simulateChanges(listing: Listing, changes: ListingChanges): Listing {
  const { prices, settings } = listing;
  const { min = prices.min, max = prices.max, map = prices.map, ...settingsChanges } = changes;
  return {
    ...listing,
    prices: { ...prices, min, max, map },
    settings: { ...settings, ...settingsChanges },
  };
}

/**
 * Returns the reason that these changes aren't allowed, or null if they are. Changes by people, files and workflows all
 * go through these checks.
 */
export function findObjection(listing: Listing, requested: ListingChanges): string | null {
  const { workspace, settings } = listing;
  const changes = getDifferences(listing, requested);
  // New costs can also raise a calculated min above the max. They are still saved, and the listing shows a warning.
  if ("min" in changes || "max" in changes || "rule" in changes) {
    const { min, max } = getLimits(simulateChanges(listing, changes));
    if (min !== null && max !== null && min > max)
      return `The min price (${formatPrice(listing, min)}) is above the max price (${formatPrice(listing, max)}).`;
  }
  if (changes.strategyId) {
    const strategy = findStrategy(workspace, changes.strategyId);
    if (!strategy) return "That strategy doesn't exist.";
    if (strategy.channel !== settings.channel)
      return `“${strategy.name}” is a strategy for the other channel.`;
    if (strategy.config.kind === "maven" && getAssignedStrategy(listing)?.config.kind !== "maven") {
      const { used, limit } = getOptimiserUsage(workspace);
      if (used >= limit) return `Your plan allows ${limit} listings on the Profit optimiser.`;
    }
  }
  if (changes.priority) {
    if (settings.channel !== "amazon") return "Priority repricing is for Amazon listings.";
    const { used, limit } = getPriorityUsage(workspace);
    if (used >= limit) return `Your plan allows ${limit} priority repricing listings.`;
  }
  return null;
}

/** Returns warnings about changes that are allowed but may be mistakes. */
export function getWarnings(listing: Listing, requested: ListingChanges): string[] {
  const changes = getDifferences(listing, requested);
  if (Object.keys(changes).length === 0) return [];
  const { prices } = listing;
  const changedListing = simulateChanges(listing, changes);
  const { min, max } = getLimits(changedListing);
  const loss = getLoss(getEconomics(changedListing), min);
  return [
    min !== null &&
      max !== null &&
      min > max &&
      `The min (${formatPrice(listing, min)}) would exceed the max (${formatPrice(listing, max)}), so it wouldn't be repriced`,
    loss > 0 && `A sale at the min loses ${formatPrice(listing, loss)}`,
    prices.price < (requested.min ?? 0) && "The current price is below this min",
    prices.price > (requested.max ?? Infinity) && "The current price is above this max",
    prices.price < (requested.map ?? 0) && "The current price is below this MAP",
    requested.enabled === true &&
      (min === null || max === null) &&
      "It needs a min and a max before it is repriced",
  ].filter((it) => it !== false);
}

const PRICE_NEUTRAL_FIELDS = ["notes", "priority", "enabled"];

/** Saves allowed changes, and recalculates the price if they can affect it. Returns the values that changed. */
export function applyChanges(
  listing: Listing,
  requested: ListingChanges,
  at: number,
  trigger = "settings_change",
): ListingChanges {
  const changes = getDifferences(listing, requested);
  const { prices } = listing;
  const { min = prices.min, max = prices.max, map = prices.map, ...settingsChanges } = changes;
  const changedFields = Object.keys(changes);
  if (changedFields.length === 0) return changes;
  const hasNewLimits = "min" in changes || "max" in changes || "map" in changes;
  if (hasNewLimits) setPrices(listing, { min, max, map });
  Object.assign(listing.settings, settingsChanges);
  if (changedFields.some((name) => !PRICE_NEUTRAL_FIELDS.includes(name)))
    recalculatePrice(listing, trigger, at);
  repriceSoon(listing, at);
  return changes;
}

const scheduleFixedPriceEnd = defineTask("repricer.end-fixed-price", (workspace, id: string, at) => {
  const settings = getAllSettings(workspace).get(id);
  if (settings?.fixed?.until !== at) return;
  settings.fixed = settings.displaced ?? null;
  settings.displaced = null;
  const listing = buildListing(workspace, settings);
  if (!listing) return;
  recalculatePrice(listing, "schedule", at);
  repriceSoon(listing, at);
});

/**
 * Sets a fixed price, which overrides the strategy. At `until`, the earlier price returns, even if it was a fixed price
 * without an end.
 */
export function setFixedPrice(
  listing: Listing,
  newFixedPrice: FixedPrice,
  at: number,
  trigger: string,
): Decision {
  const { workspace, settings } = listing;
  const { until } = newFixedPrice;
  const openEndedPrice = settings.fixed?.until === null ? settings.fixed : settings.displaced;
  settings.displaced = until ? openEndedPrice : null;
  settings.fixed = newFixedPrice;
  if (until) scheduleFixedPriceEnd(workspace, until, settings.id);
  const decision = recalculatePrice(listing, trigger, at);
  repriceSoon(listing, at);
  return decision;
}

/** Removes the fixed price, so that the strategy sets the price again. */
export function clearFixedPrice(listing: Listing, at: number): Decision {
  listing.settings.displaced = null;
  listing.settings.fixed = null;
  const decision = recalculatePrice(listing, "manual", at);
  repriceSoon(listing, at);
  return decision;
}
