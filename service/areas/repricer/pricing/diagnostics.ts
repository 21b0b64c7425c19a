import type { ListingDiagnostic } from "#core/api/records/repricer.ts";
import { hasAmazon, lackOf, missingRoles, NO_AMAZON } from "#service/kernel/access.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { ageOf, fixedPriceOf, type Listing, strategyOf, usualPriceOf } from "../listings.ts";
import { cautiousEconomicsOf, costsOf, limitsOf, lossAt } from "./limits.ts";
import { isObserved } from "./market.ts";
import { written } from "./targets.ts";

const problem =
  (severity: string) =>
  (code: string, message: string, fix_hint: string): ListingDiagnostic => ({
    code,
    severity,
    message,
    blocking: severity === "error",
    fix_hint,
  });
const [error, warning, note] = [problem("error"), problem("warning"), problem("info")];

/** Returns the reason that prices can't be sent to Amazon, or null if they can. */
export function amazonObstacle(workspace: Workspace): string | null {
  if (!hasAmazon(workspace)) return NO_AMAZON.reason;
  return missingRoles(workspace).has("Pricing") ? lackOf("Pricing") : null;
}

/** The problems that keep a listing from being repriced. */
export function blockersOf(listing: Listing): ListingDiagnostic[] {
  const { min, max } = limitsOf(listing);
  return [
    !strategyOf(listing) && error("no_strategy", "No strategy is assigned.", "Choose one under Settings."),
    (min === null || max === null) &&
      (listing.settings.rule && costsOf(listing).unit === null
        ? error(
            "limits_missing",
            "Its profit target needs the buy cost.",
            "Add only the buy cost. A min or max would replace the target.",
          )
        : error(
            "limits_missing",
            "It needs both a min and a max price.",
            "Enter them under Settings, or calculate them from a profit target.",
          )),
    min !== null &&
      max !== null &&
      min > max &&
      error(
        "min_above_max",
        `The min (${written(listing, min)}) is above the max (${written(listing, max)}).`,
        "Lower the min or its profit target, or raise the max.",
      ),
    !isObserved(listing) &&
      error(
        "no_competitor_data",
        "No competing offers are stored.",
        "Amazon only reports them for new and used units in your home marketplace. Set a fixed price instead.",
      ),
  ].filter((it) => it !== false);
}

export function diagnosticsOf(listing: Listing): ListingDiagnostic[] {
  const { min, max, map, isRuled } = limitsOf(listing);
  const { price } = listing.prices;
  const economics = cautiousEconomicsOf(listing);
  const fixed = fixedPriceOf(listing);
  const mayGoBelow =
    fixed !== null || (isRuled && strategyOf(listing)?.config.reduced_profit_range === "allow_to_floor");
  const lowest = Math.max(map ?? 0, mayGoBelow ? 0 : (min ?? 0));
  const loss = lossAt(economics, min);
  const fixedLoss = lossAt(economics, fixed);
  const { unit: entered, source } = costsOf(listing);
  const obstacle = listing.own ? amazonObstacle(listing.workspace) : null;
  return [
    ...blockersOf(listing),
    obstacle !== null &&
      warning(
        "amazon_unavailable",
        obstacle,
        "Check the connection under Integrations. Prices aren't sent until it works.",
      ),
    ![usualPriceOf(listing), fixed].includes(price) &&
      warning(
        "ended_price_stands",
        `The temporary price of ${written(listing, price)} has ended but is still live.`,
        "Choose Replay & submit. Automatic repricing does this for you while it's on.",
      ),
    !economics &&
      warning(
        "no_cost",
        "The unit cost is unknown.",
        listing.currency !== listing.workspace.marketplace.currency
          ? `Enter a buy cost in ${listing.currency} under Settings. Zanquill doesn't convert currencies.`
          : listing.own
            ? "Add a cost lot in Inventory, or enter a buy cost under Settings."
            : "Enter a buy cost under Settings.",
      ),
    source === "last purchase" &&
      listing.quantity !== 0 &&
      warning(
        "cost_of_sold_units",
        `The units on sale have no buy cost yet, so the last purchase's ${written(listing, entered!)} is used.`,
        "Add their buy cost in Inventory.",
      ),
    entered !== null &&
      economics &&
      entered < economics.cost &&
      warning(
        "cost_outdated",
        `The costs entered here come to ${written(listing, entered)} a unit, but the units that sell next cost ${written(listing, economics.cost)} in Inventory.`,
        "Change the costs under Settings, or clear them to use the costs in Inventory.",
      ),
    loss > 0 &&
      warning(
        "min_loses_money",
        `A sale at the min loses ${written(listing, loss)}.`,
        "Raise the min, or calculate it from a profit target.",
      ),
    fixedLoss > 0 &&
      warning(
        "fixed_price_loses_money",
        `A sale at the fixed price loses ${written(listing, fixedLoss)}.`,
        "Resume automatic pricing under Settings. Then you can fix a higher price.",
      ),
    strategyOf(listing)?.config.kind === "liquidation" &&
      listing.quantity !== 0 &&
      ageOf(listing) === null &&
      warning(
        "no_age",
        "Its strategy depends on the age of the units, which is unknown, so the price doesn't change.",
        "Choose another strategy under Settings, or set a fixed price.",
      ),
    price < lowest &&
      warning(
        lowest === map ? "below_map" : "below_min",
        `The price is below ${lowest === map ? "MAP" : "the min"}, which is ${written(listing, lowest)}.`,
        "Choose Replay & submit, or set a fixed price.",
      ),
    map !== null &&
      max !== null &&
      map > max &&
      warning("map_above_max", "MAP is above the max, so the price stays at MAP.", "Raise the max."),
    listing.quantity === 0 &&
      note("out_of_stock", "It is out of stock, so it can't win the Buy Box.", "Restock it."),
    fixed !== null &&
      note(
        "price_fixed",
        `The price is fixed at ${written(listing, fixed)}, regardless of the strategy.`,
        "Resume automatic pricing under Settings.",
      ),
    !listing.settings.enabled &&
      note(
        "repricing_off",
        "Repricing is off, so only a fixed price is sent automatically.",
        "Turn it on under Settings.",
      ),
  ].filter((it) => it !== false && it !== null);
}
