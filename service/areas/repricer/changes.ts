import { z } from "zod";
import { task } from "#service/kernel/due.ts";
import { amount } from "#service/kernel/fields.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Cents, centsOf, money } from "#service/shop/money.ts";
import type { Prices } from "#service/shop/sku.ts";
import { lookSoon } from "./automation.ts";
import { type Listing, listingOf, setPrices, strategyOf } from "./listings.ts";
import { optimiserUsage, priorityUsage } from "./plan.ts";
import { recalculate } from "./pricing/decisions.ts";
import { economicsOf, limitsOf, lossAt } from "./pricing/limits.ts";
import { written } from "./pricing/targets.ts";
import { allSettings, type FixedPrice, type Settings } from "./settings.ts";
import { findStrategy } from "./strategies.ts";

/** What is left out stays; null clears. */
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

/** Those of the changes that differ from what stands. */
export function differences({ prices: { min, max, map }, settings }: Listing, changes: Changes): Changes {
  const standing: Record<string, unknown> = { ...settings, min, max, map };
  return Object.fromEntries(
    Object.entries(changes).filter(
      ([name, value]) => value !== undefined && JSON.stringify(value) !== JSON.stringify(standing[name]),
    ),
  );
}

/** Such as "min_kind roi, min_value 35". */
const inWords = (record: object | null | undefined) =>
  record &&
  Object.entries(record)
    .flatMap(([name, value]) => (value === null ? [] : `${name} ${value}`))
    .join(", ");

/** The changes under the names and in the form that people read. */
export function described(workspace: Workspace, changes: Changes): Record<string, string | null> {
  const amount = (cents?: Cents | null) => (cents === undefined ? undefined : money(cents));
  const yesNo = (on?: boolean) => (on === undefined ? undefined : on ? "yes" : "no");
  const { strategyId } = changes;
  const all = {
    min_price: amount(changes.min),
    max_price: amount(changes.max),
    map_price: amount(changes.map),
    buy_cost_override: amount(changes.buyCost),
    additional_costs_override: amount(changes.additionalCosts),
    fee_overrides: inWords(changes.fees),
    profit_target: inWords(changes.rule),
    strategy_id: strategyId && findStrategy(workspace, strategyId)?.name,
    enabled: yesNo(changes.enabled),
    hyperdrive: yesNo(changes.priority),
    notes: changes.notes,
  };
  return Object.fromEntries(
    Object.entries(all).flatMap(([name, value]) => (value === undefined ? [] : [[name, value]])),
  );
}

/** Why the listing can't take these changes, if it can't. The same checks hold for people, files and workflows. */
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
      return `“${strategy.name}” is a strategy of the other channel.`;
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

/** The listing as it will be. */
export function changed(listing: Listing, wanted: Changes): Listing {
  const { prices, settings } = listing;
  const { min = prices.min, max = prices.max, map = prices.map, ...own } = differences(listing, wanted);
  return { ...listing, prices: { ...prices, min, max, map }, settings: { ...settings, ...own } };
}

/** What a file brings about without being refused for it, and where the price doesn't keep to the file yet. */
export function harmsOf(listing: Listing, changes: Changes): { code: string; sentence: string }[] {
  const isChanged = Object.keys(differences(listing, changes)).length > 0;
  const future = changed(listing, changes);
  const { min, max } = limitsOf(future);
  const loss = isChanged ? lossAt(economicsOf(future), min) : 0;
  const { price } = listing.prices;
  const { enabled, fixed } = future.settings;
  // A fixed price follows MAP without repricing.
  const stays = enabled || fixed ? "" : ", and stays, as repricing is off";
  const sentences = {
    not_repriced:
      isChanged &&
      min !== null &&
      max !== null &&
      min > max &&
      `The min (${written(listing, min)}) would exceed the max (${written(listing, max)}), so it wouldn't be repriced`,
    min_loses_money: loss > 0 && `A sale at the min loses ${written(listing, loss)}`,
    below_cost: loss === 0 && price < (changes.buyCost ?? 0) && "The current price is below this cost",
    below_min: price < (changes.min ?? 0) && `The current price is below this min${stays}`,
    above_max: price > (changes.max ?? Infinity) && `The current price is above this max${stays}`,
    below_map: price < (changes.map ?? 0) && `The current price is below this MAP${stays}`,
  };
  return Object.entries(sentences).flatMap(([code, sentence]) => (sentence ? [{ code, sentence }] : []));
}

const LEAVES_PRICE = ["notes", "priority", "enabled"];

/** Makes changes that meet no objection, and decides the price anew. Gives those that were changes. */
export function change(listing: Listing, wanted: Changes, at: number, trigger = "settings_change"): Changes {
  const changes = differences(listing, wanted);
  const { prices } = listing;
  const { min = prices.min, max = prices.max, map = prices.map, ...own } = changes;
  const names = Object.keys(changes);
  if (names.length === 0) return changes;
  if (changes.buyCost !== undefined) listing.settings.costPaidOn = null;
  if (names.length > Object.keys(own).length) setPrices(listing, { min, max, map });
  Object.assign(listing.settings, own);
  if (names.some((name) => !LEAVES_PRICE.includes(name))) recalculate(listing, trigger, at);
  lookSoon(listing, at);
  return changes;
}

const endFixedPrice = task("repricer.end-fixed-price", (workspace, id: string, at) => {
  const settings = allSettings(workspace).get(id);
  if (settings?.fixed?.until !== at) return;
  settings.fixed = settings.displaced?.pop() ?? null;
  const listing = listingOf(workspace, settings);
  if (!listing) return;
  recalculate(listing, "schedule", at);
  lookSoon(listing, at);
});

/**
 * Holds a price in place of the strategy, for null no longer. At `until` the price from before returns by itself, and
 * so does a fixed one that was to hold for longer, but for those of the same workflow's earlier runs.
 */
export function fixPrice(listing: Listing, fixed: FixedPrice | null, at: number, trigger: string) {
  const { workspace, settings } = listing;
  const { until, run } = fixed ?? {};
  const holdsLonger = (it: FixedPrice | null) =>
    it &&
    (it.until ?? Infinity) > until! &&
    !(run && it.run?.workflow === run.workflow && it.run.id !== run.id);
  const displaced = until ? [...(settings.displaced ?? []), settings.fixed].filter(holdsLonger) : [];
  Object.assign(settings, { fixed, displaced });
  if (until) endFixedPrice(workspace, until, settings.id);
  const decision = recalculate(listing, trigger, at);
  lookSoon(listing, at);
  return decision;
}
