import { z } from "zod";
import { task } from "#service/kernel/due.ts";
import { amount } from "#service/kernel/fields.ts";
import { centsOf } from "#service/shop/money.ts";
import type { Prices } from "#service/shop/sku.ts";
import { lookSoon } from "./automation.ts";
import { type Listing, listingOf, setPrices, strategyOf } from "./listings.ts";
import { optimiserUsage, priorityUsage } from "./plan.ts";
import { recalculate } from "./pricing/decisions.ts";
import { economicsOf, limitsOf, lossAt } from "./pricing/limits.ts";
import { written } from "./pricing/targets.ts";
import { allSettings, type FixedPrice, type Settings } from "./settings.ts";
import { findStrategy } from "./strategies.ts";

/** Values that are left out don't change. Null clears a value. */
export type Changes = Partial<
  Omit<Prices, "price"> &
    Pick<
      Settings,
      "strategyId" | "enabled" | "priority" | "notes" | "buyCost" | "additionalCosts" | "fees" | "rule"
    >
>;

export const cost = amount.refine((text) => !(Number(text) > 100_000), "Enter at most 100,000");
export const price = cost.refine((text) => !(Number(text) < 0.01), "Enter at least 0.01");
export const costCents = cost.transform(centsOf);
export const priceCents = price.transform(centsOf);
export const noteText = z.string().max(2000);

/** Returns only the changes that differ from the current values. */
export function differences({ prices: { min, max, map }, settings }: Listing, changes: Changes): Changes {
  const standing: Record<string, unknown> = { ...settings, min, max, map };
  return Object.fromEntries(
    Object.entries(changes).filter(
      ([name, value]) => value !== undefined && JSON.stringify(value) !== JSON.stringify(standing[name]),
    ),
  );
}

/**
 * Returns the reason that these changes aren't allowed, or null if they are. Changes by people, files and workflows all
 * go through these checks.
 */
export function objection(listing: Listing, wanted: Changes): string | null {
  const { workspace, settings, prices } = listing;
  const changes = differences(listing, wanted);
  const { min, max } = { ...prices, ...changes };
  if (min !== null && max !== null && min > max)
    return `The min price (${written(listing, min)}) is above the max price (${written(listing, max)}).`;

  if (changes.strategyId) {
    const strategy = findStrategy(workspace, changes.strategyId);
    if (!strategy) return "That strategy doesn't exist.";
    if (strategy.channel !== settings.channel)
      return `“${strategy.name}” is a strategy for the other channel.`;
    if (strategy.config.kind === "maven" && strategyOf(listing)?.config.kind !== "maven") {
      const { used, limit } = optimiserUsage(workspace);
      if (used >= limit) return `Your plan allows ${limit} listings on the Profit optimiser.`;
    }
  }
  if (changes.priority) {
    if (settings.channel !== "amazon") return "Priority repricing is for Amazon listings.";
    const { used, limit } = priorityUsage(workspace);
    if (used >= limit) return `Your plan allows ${limit} priority repricing listings.`;
  }
  return null;
}

/** Returns warnings about changes that are allowed but may be mistakes. */
export function warningsOf(listing: Listing, wanted: Changes): string[] {
  if (Object.keys(differences(listing, wanted)).length === 0) return [];
  const { prices, settings } = listing;
  const future = {
    ...listing,
    prices: { ...prices, min: wanted.min ?? prices.min, max: wanted.max ?? prices.max },
    settings: {
      ...settings,
      buyCost: wanted.buyCost ?? settings.buyCost,
      additionalCosts: wanted.additionalCosts ?? settings.additionalCosts,
    },
  };
  const { min, max } = limitsOf(future);
  const loss = lossAt(economicsOf(future), min);
  return [
    min !== null &&
      max !== null &&
      min > max &&
      `The min (${written(listing, min)}) would exceed the max (${written(listing, max)}), so it wouldn't be repriced`,
    loss > 0 && `A sale at the min loses ${written(listing, loss)}`,
    prices.price < (wanted.min ?? 0) && "The current price is below this min",
    prices.price > (wanted.max ?? Infinity) && "The current price is above this max",
    prices.price < (wanted.map ?? 0) && "The current price is below this MAP",
    wanted.enabled === true &&
      (min === null || max === null) &&
      "It needs a min and a max before it is repriced",
  ].filter((it) => it !== false);
}

const LEAVES_PRICE = ["notes", "priority", "enabled"];

/**
 * Saves changes that `objection` has allowed, and recalculates the price if they can affect it. Returns the values that
 * changed.
 */
export function change(listing: Listing, wanted: Changes, at: number, trigger = "settings_change"): Changes {
  const changes = differences(listing, wanted);
  const { prices } = listing;
  const { min = prices.min, max = prices.max, map = prices.map, ...own } = changes;
  const names = Object.keys(changes);
  if (names.length === 0) return changes;
  if (names.length > Object.keys(own).length) setPrices(listing, { min, max, map });
  Object.assign(listing.settings, own);
  if (names.some((name) => !LEAVES_PRICE.includes(name))) recalculate(listing, trigger, at);
  lookSoon(listing, at);
  return changes;
}

const endFixedPrice = task("repricer.end-fixed-price", (workspace, id: string, at) => {
  const settings = allSettings(workspace).get(id);
  if (settings?.fixed?.until !== at) return;
  settings.fixed = settings.displaced ?? null;
  settings.displaced = null;
  const listing = listingOf(workspace, settings);
  if (!listing) return;
  recalculate(listing, "schedule", at);
  lookSoon(listing, at);
});

/**
 * Sets a fixed price, which overrides the strategy. If `fixed` is null, removes the current fixed price. At `until`,
 * the earlier price returns, even if it was a fixed price without an end.
 */
export function fixPrice(listing: Listing, fixed: FixedPrice | null, at: number, trigger: string) {
  const { workspace, settings } = listing;
  const until = fixed?.until;
  const before = settings.fixed?.until === null ? settings.fixed : settings.displaced;
  settings.displaced = until ? before : null;
  settings.fixed = fixed;
  if (until) endFixedPrice(workspace, until, settings.id);
  const decision = recalculate(listing, trigger, at);
  lookSoon(listing, at);
  return decision;
}
