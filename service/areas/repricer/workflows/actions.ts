/*
 * Decides which listings a workflow applies to and carries out its actions on them. For each
 * matching listing, `applyActions` turns an action into a set of changes, asks whether anything
 * speaks against them, and then applies them. A pause takes its own path, because it sets a fixed
 * price instead of changing settings. The texts collected on the way become the listing's entry in
 * the log of the run.
 */
import type { WorkflowAction, WorkflowFilters, WorkflowRun } from "#core/api/records/repricer-workflows.ts";
import { findLead, hasTag } from "#service/areas/sourcing/leads/leads.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { isWithin } from "#service/kernel/lists.ts";
import { toWholeCents } from "#service/shop/money.ts";
import { applyChanges, findObjection, type ListingChanges, setFixedPrice } from "../changes.ts";
import { getStockAge, type Listing } from "../listings.ts";
import { getCosts, getLimits, toCentsOrNull } from "../pricing/limits.ts";
import { formatPrice } from "../pricing/targets.ts";
import { findStrategy } from "../strategies.ts";

/** "*" in the pattern matches any text. */
function matchesPattern(text: string, pattern: string): boolean {
  // "ab*cd*ef" gives the start "ab", the middle part "cd" and the end "ef". Without a "*", nothing
  // is left to pop, and the text has to equal the pattern.
  const [start = "", ...otherParts] = pattern.split("*");
  const end = otherParts.pop();
  const hasWildcard = end !== undefined;
  if (!hasWildcard) return text === start;
  let position = start.length;
  // Finds each middle part at its earliest place after the one before, which leaves the most room
  // for the rest.
  for (const part of otherParts) {
    position = text.indexOf(part, position);
    if (position < 0) return false;
    position += part.length;
  }
  // The last condition keeps the end from overlapping what has already been matched: "aba" starts
  // with "ab" and ends with "ba", but doesn't match "ab*ba".
  return text.startsWith(start) && text.endsWith(end) && position <= text.length - end.length;
}

/** A listing has the tags of its product's lead. */
function hasAnyTag({ workspace, product }: Listing, tags: string[]): boolean {
  // Without a product or a lead, no tag matches.
  const lead = product && findLead(workspace, product.asin);
  return tags.some((tag) => lead && hasTag(lead, tag));
}

/**
 * A listing has to pass every filter that is set, and an empty filter lets everything through.
 * SKUs and ASINs are compared in lower case.
 */
export function matchesFilters(filters: WorkflowFilters, listing: Listing): boolean {
  const { sku_pattern, fulfillment, has_cost, skus, asins, tags } = filters;
  const sku = listing.settings.sku.toLowerCase();
  const matchesAny = (texts: string[], value?: string) =>
    texts.length === 0 || texts.some((it) => it.toLowerCase() === value);
  // `has_cost` is tested by its type because false is a filter too: it selects the listings
  // without a cost. Prices are in cents, while the price filters are in whole currency units.
  return (
    (!sku_pattern || matchesPattern(sku, sku_pattern.toLowerCase())) &&
    (!fulfillment || fulfillment === listing.fulfillment) &&
    matchesAny(skus, sku) &&
    matchesAny(asins, listing.itemId?.toLowerCase()) &&
    (typeof has_cost !== "boolean" || has_cost === (getCosts(listing).unitCost !== null)) &&
    isWithin(() => listing.prices.price / 100, { min: filters.price_min, max: filters.price_max }) &&
    isWithin(() => getStockAge(listing), {
      min: filters.inventory_age_min,
      max: filters.inventory_age_max,
    }) &&
    (tags.length === 0 || hasAnyTag(listing, tags))
  );
}

/** The ids of the strategies that an action can assign. */
export function getAssignedStrategyIds(action: WorkflowAction): string[] {
  // Covers both kinds of action that name strategies, so that a caller can check that they all
  // exist before the workflow is saved.
  if (action.type === "switch_by_age") return (action.buckets ?? []).map(({ strategy_id }) => strategy_id);
  return action.type === "assign_strategy" && action.strategy_id ? [action.strategy_id] : [];
}

function getRequestedChanges(
  action: Exclude<WorkflowAction, { type: "pause" }>,
  listing: Listing,
): ListingChanges {
  switch (action.type) {
    case "assign_strategy":
      return { strategyId: action.strategy_id };
    case "enable":
    case "disable":
      return { enabled: action.type === "enable" };
    case "set_hyperdrive":
      return { priority: action.value === true };
    case "set_limits": {
      // If a field is empty, that limit stays as it is.
      const toLimit = (amount?: string | null) => toCentsOrNull(amount) ?? undefined;
      return {
        min: toLimit(action.min_price),
        max: toLimit(action.max_price),
        map: toLimit(action.map_price),
      };
    }
    case "switch_by_age": {
      // If the age is unknown, no step applies.
      const age = getStockAge(listing) ?? -1;
      // Takes the highest step that the age has reached. With steps at 0, 90 and 180 days, stock
      // aged 120 days gets the strategy of the 90-day step. Sorting a copy leaves the stored steps
      // in the user's order.
      const steps = (action.buckets ?? []).toSorted((a, b) => Number(a.min_days) - Number(b.min_days));
      return { strategyId: steps.findLast(({ min_days }) => Number(min_days) <= age)?.strategy_id };
    }
  }
}

function describeChanges(
  listing: Listing,
  { strategyId, enabled, priority, min, max, map }: ListingChanges,
): string[] {
  const describeSwitch = (name: string, isOn?: boolean) =>
    isOn !== undefined && `${name} ${isOn ? "on" : "off"}`;
  // Changes that weren't made come out as undefined or false, and the filter drops them.
  return [
    strategyId && `strategy “${findStrategy(listing.workspace, strategyId)?.name}”`,
    describeSwitch("repricing", enabled),
    describeSwitch("priority repricing", priority),
    min && `min ${formatPrice(listing, min)}`,
    max && `max ${formatPrice(listing, max)}`,
    map && `MAP ${formatPrice(listing, map)}`,
  ].filter((text) => typeof text === "string");
}

/** Applies the actions in order, and logs what each one changed or why it failed. */
export function applyActions(
  listing: Listing,
  actions: readonly WorkflowAction[],
  at: number,
): WorkflowRun["log"][number] {
  const changes: string[] = [];
  const log: string[] = [];
  for (const action of actions) {
    if (action.type === "pause") {
      const requestedPrice = toWholeCents(action.price!);
      // Reads the min only now, so that it includes what earlier actions of the same workflow
      // changed. A price of 14.07 with a min of 22.00 becomes 22.00, and the log mentions it
      // although the pause took effect.
      const price = Math.max(requestedPrice, getLimits(listing).min ?? 0);
      setFixedPrice(listing, { price, until: at + Number(action.minutes) * MINUTE }, at, "workflow");
      changes.push(`paused at ${formatPrice(listing, price)} for ${action.minutes} min`);
      if (price > requestedPrice) log.push(`${formatPrice(listing, requestedPrice)} is below its min`);
      continue;
    }
    const requestedChanges = getRequestedChanges(action, listing);
    // An objection skips only this action, and the ones after it still run. The description uses
    // what `applyChanges` returns, not what was requested.
    const reason = findObjection(listing, requestedChanges);
    if (reason) log.push(reason);
    else changes.push(...describeChanges(listing, applyChanges(listing, requestedChanges, at, "workflow")));
  }
  return { sku: listing.settings.sku, changes, log };
}
