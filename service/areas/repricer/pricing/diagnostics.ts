import type { ListingDiagnostic } from "#core/api/records/repricer.ts";
import { describeMissingRole, getMissingRoles, hasAmazon, NO_AMAZON } from "#service/kernel/access.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAssignedStrategy, getFixedPrice, getStockAge, getUsualPrice, type Listing } from "../listings.ts";
import { getCautiousEconomics, getCosts, getLimits, getLoss } from "./limits.ts";
import { hasKnownOffers } from "./market.ts";
import { formatPrice } from "./targets.ts";

const createDiagnosticFactory =
  (severity: string) =>
  (code: string, message: string, fix_hint: string): ListingDiagnostic => ({
    code,
    severity,
    message,
    blocking: severity === "error",
    fix_hint,
  });
const [createError, createWarning, createNote] = [
  createDiagnosticFactory("error"),
  createDiagnosticFactory("warning"),
  createDiagnosticFactory("info"),
];

/** Returns the reason that prices can't be sent to Amazon, or null if they can. */
export function findAmazonObstacle(workspace: Workspace): string | null {
  if (!hasAmazon(workspace)) return NO_AMAZON.reason;
  return getMissingRoles(workspace).has("Pricing") ? describeMissingRole("Pricing") : null;
}

/** The problems that keep a listing from being repriced. */
export function getBlockers(listing: Listing): ListingDiagnostic[] {
  const { min, max } = getLimits(listing);
  return [
    !getAssignedStrategy(listing) &&
      createError("no_strategy", "No strategy is assigned.", "Choose one under Settings."),
    (min === null || max === null) &&
      (listing.settings.rule && getCosts(listing).unitCost === null
        ? createError(
            "limits_missing",
            "Its profit target needs the buy cost.",
            "Add only the buy cost. A min or max would replace the target.",
          )
        : createError(
            "limits_missing",
            "It needs both a min and a max price.",
            "Enter them under Settings, or calculate them from a profit target.",
          )),
    min !== null &&
      max !== null &&
      min > max &&
      createError(
        "min_above_max",
        `The min (${formatPrice(listing, min)}) is above the max (${formatPrice(listing, max)}).`,
        "Lower the min or its profit target, or raise the max.",
      ),
    !hasKnownOffers(listing) &&
      createError(
        "no_competitor_data",
        "No competing offers are stored.",
        "Amazon only reports them for new and used units in your home marketplace. Set a fixed price instead.",
      ),
  ].filter((it) => it !== false);
}

export function getDiagnostics(listing: Listing): ListingDiagnostic[] {
  const { min, max, map, isFromRule } = getLimits(listing);
  const { price } = listing.prices;
  const economics = getCautiousEconomics(listing);
  const fixedPrice = getFixedPrice(listing);
  const canGoBelowMin =
    fixedPrice !== null ||
    (isFromRule && getAssignedStrategy(listing)?.config.reduced_profit_range === "allow_to_floor");
  const lowestAllowedPrice = Math.max(map ?? 0, canGoBelowMin ? 0 : (min ?? 0));
  const lossAtMin = getLoss(economics, min);
  const lossAtFixedPrice = getLoss(economics, fixedPrice);
  const { unitCost: enteredCost, source } = getCosts(listing);
  const amazonObstacle = listing.amazonSku ? findAmazonObstacle(listing.workspace) : null;
  return [
    ...getBlockers(listing),
    amazonObstacle !== null &&
      createWarning(
        "amazon_unavailable",
        amazonObstacle,
        "Check the connection under Integrations. Prices aren't sent until it works.",
      ),
    ![getUsualPrice(listing), fixedPrice].includes(price) &&
      createWarning(
        "ended_price_stands",
        `The temporary price of ${formatPrice(listing, price)} has ended but is still live.`,
        "Choose Replay & submit. Automatic repricing does this for you while it's on.",
      ),
    !economics &&
      createWarning(
        "no_cost",
        "The unit cost is unknown.",
        listing.currency !== listing.workspace.marketplace.currency
          ? `Enter a buy cost in ${listing.currency} under Settings. Zanquill doesn't convert currencies.`
          : listing.amazonSku
            ? "Add a cost lot in Inventory, or enter a buy cost under Settings."
            : "Enter a buy cost under Settings.",
      ),
    source === "last purchase" &&
      listing.quantity !== 0 &&
      createWarning(
        "cost_of_sold_units",
        `The units on sale have no buy cost yet, so the last purchase's ${formatPrice(listing, enteredCost!)} is used.`,
        "Add their buy cost in Inventory.",
      ),
    enteredCost !== null &&
      economics &&
      enteredCost < economics.cost &&
      createWarning(
        "cost_outdated",
        `The costs entered here come to ${formatPrice(listing, enteredCost)} a unit, but the units that sell next cost ${formatPrice(listing, economics.cost)} in Inventory.`,
        "Change the costs under Settings, or clear them to use the costs in Inventory.",
      ),
    lossAtMin > 0 &&
      createWarning(
        "min_loses_money",
        `A sale at the min loses ${formatPrice(listing, lossAtMin)}.`,
        "Raise the min, or calculate it from a profit target.",
      ),
    lossAtFixedPrice > 0 &&
      createWarning(
        "fixed_price_loses_money",
        `A sale at the fixed price loses ${formatPrice(listing, lossAtFixedPrice)}.`,
        "Resume automatic pricing under Settings. Then you can fix a higher price.",
      ),
    getAssignedStrategy(listing)?.config.kind === "liquidation" &&
      listing.quantity !== 0 &&
      getStockAge(listing) === null &&
      createWarning(
        "no_age",
        "Its strategy depends on the age of the units, which is unknown, so the price doesn't change.",
        "Choose another strategy under Settings, or set a fixed price.",
      ),
    price < lowestAllowedPrice &&
      createWarning(
        lowestAllowedPrice === map ? "below_map" : "below_min",
        `The price is below ${lowestAllowedPrice === map ? "MAP" : "the min"}, which is ${formatPrice(listing, lowestAllowedPrice)}.`,
        "Choose Replay & submit, or set a fixed price.",
      ),
    map !== null &&
      max !== null &&
      map > max &&
      createWarning("map_above_max", "MAP is above the max, so the price stays at MAP.", "Raise the max."),
    listing.quantity === 0 &&
      createNote("out_of_stock", "It is out of stock, so it can't win the Buy Box.", "Restock it."),
    fixedPrice !== null &&
      createNote(
        "price_fixed",
        `The price is fixed at ${formatPrice(listing, fixedPrice)}, regardless of the strategy.`,
        "Resume automatic pricing under Settings.",
      ),
    !listing.settings.enabled &&
      createNote(
        "repricing_off",
        "Repricing is off, so only a fixed price is sent automatically.",
        "Turn it on under Settings.",
      ),
  ].filter((it) => it !== false && it !== null);
}
