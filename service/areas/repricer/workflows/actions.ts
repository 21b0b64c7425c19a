import type { WorkflowAction, WorkflowFilters, WorkflowRun } from "#core/api/records/repricer-workflows.ts";
import { findLead, hasTag } from "#service/areas/sourcing/leads/leads.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { isWithin } from "#service/kernel/lists.ts";
import { centsOf } from "#service/shop/money.ts";
import { type Changes, change, fixPrice, objection } from "../changes.ts";
import { ageOf, type Listing } from "../listings.ts";
import { centsOrNull, costsOf, limitsOf } from "../pricing/limits.ts";
import { written } from "../pricing/targets.ts";
import { findStrategy } from "../strategies.ts";

/** "*" in the pattern matches any text. */
function fitsPattern(text: string, pattern: string): boolean {
  const [first = "", ...rest] = pattern.split("*");
  const last = rest.pop();
  if (last === undefined) return text === first;
  let from = first.length;
  for (const piece of rest) {
    from = text.indexOf(piece, from);
    if (from < 0) return false;
    from += piece.length;
  }
  return text.startsWith(first) && text.endsWith(last) && from <= text.length - last.length;
}

/** A listing has the tags of its product's lead. */
function isTagged({ workspace, product }: Listing, tags: string[]): boolean {
  const lead = product && findLead(workspace, product.asin);
  return tags.some((tag) => lead && hasTag(lead, tag));
}

export function selects(filters: WorkflowFilters, listing: Listing): boolean {
  const { sku_pattern, fulfillment, has_cost, skus, asins, tags } = filters;
  const sku = listing.settings.sku.toLowerCase();
  const isAmong = (texts: string[], own?: string) =>
    texts.length === 0 || texts.some((it) => it.toLowerCase() === own);
  return (
    (!sku_pattern || fitsPattern(sku, sku_pattern.toLowerCase())) &&
    (!fulfillment || fulfillment === listing.fulfillment) &&
    isAmong(skus, sku) &&
    isAmong(asins, listing.itemId?.toLowerCase()) &&
    (typeof has_cost !== "boolean" || has_cost === (costsOf(listing).unit !== null)) &&
    isWithin(() => listing.prices.price / 100, filters.price_min, filters.price_max) &&
    isWithin(() => ageOf(listing), filters.inventory_age_min, filters.inventory_age_max) &&
    (tags.length === 0 || isTagged(listing, tags))
  );
}

/** The ids of the strategies that an action can assign. */
export function assignedBy(action: WorkflowAction): string[] {
  if (action.type === "switch_by_age") return (action.buckets ?? []).map(({ strategy_id }) => strategy_id);
  return action.type === "assign_strategy" && action.strategy_id ? [action.strategy_id] : [];
}

function changesBy(action: Exclude<WorkflowAction, { type: "pause" }>, listing: Listing): Changes {
  switch (action.type) {
    case "assign_strategy":
      return { strategyId: action.strategy_id };
    case "enable":
    case "disable":
      return { enabled: action.type === "enable" };
    case "set_hyperdrive":
      return { priority: action.value === true };
    case "set_limits": {
      const [min, max, map] = [action.min_price, action.max_price, action.map_price].map(
        (it) => centsOrNull(it) ?? undefined,
      );
      return { min, max, map };
    }
    case "switch_by_age": {
      const age = ageOf(listing) ?? -1;
      const steps = (action.buckets ?? []).toSorted((a, b) => Number(a.min_days) - Number(b.min_days));
      return { strategyId: steps.findLast(({ min_days }) => Number(min_days) <= age)?.strategy_id };
    }
  }
}

function inWords(listing: Listing, { strategyId, enabled, priority, min, max, map }: Changes): string[] {
  const onOff = (name: string, on?: boolean) => on !== undefined && `${name} ${on ? "on" : "off"}`;
  return [
    strategyId && `strategy “${findStrategy(listing.workspace, strategyId)?.name}”`,
    onOff("repricing", enabled),
    onOff("priority repricing", priority),
    min && `min ${written(listing, min)}`,
    max && `max ${written(listing, max)}`,
    map && `MAP ${written(listing, map)}`,
  ].filter((words) => typeof words === "string");
}

/** Applies the actions in order, and logs what each one changed or why it failed. */
export function act(
  listing: Listing,
  actions: readonly WorkflowAction[],
  at: number,
): WorkflowRun["log"][number] {
  const changes: string[] = [];
  const log: string[] = [];
  for (const action of actions) {
    if (action.type === "pause") {
      const asked = centsOf(action.price!);
      const price = Math.max(asked, limitsOf(listing).min ?? 0);
      fixPrice(listing, { price, until: at + Number(action.minutes) * MINUTE }, at, "workflow");
      changes.push(`paused at ${written(listing, price)} for ${action.minutes} min`);
      if (price > asked) log.push(`${written(listing, asked)} is below its min`);
      continue;
    }
    const wanted = changesBy(action, listing);
    const reason = objection(listing, wanted);
    if (reason) log.push(reason);
    else changes.push(...inWords(listing, change(listing, wanted, at, "workflow")));
  }
  return { sku: listing.settings.sku, changes, log };
}
