/*
 * Builds the messages that tell a user what stops a listing from being repriced and what may cost
 * money or need attention. Each check reads the listing and returns either a diagnostic or false,
 * and the false entries are filtered out at the end. getDiagnostics puts the blocking errors
 * first, then the warnings, then the notes. It works out the cautious economics once and hands
 * them to the cost and loss checks, so both judge by the same unit cost. Nothing is stored here,
 * so the result reflects the listing at the time of the call.
 */
import type { ListingDiagnostic } from "#core/api/records/repricer.ts";
import { describeMissingRole, getMissingRoles, hasAmazon, NO_AMAZON } from "#service/kernel/access.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAssignedStrategy, getFixedPrice, getStockAge, getUsualPrice, type Listing } from "../listings.ts";
import { type Economics, getCautiousEconomics, getCosts, getLimits, getLoss } from "./limits.ts";
import { hasKnownOffers } from "./market.ts";
import { formatPrice } from "./targets.ts";

/**
 * The severity is fixed first, so each check below supplies just a code, a message and a hint.
 * `blocking` is derived from the severity, which means that a warning or a note can't block by
 * mistake.
 */
const createDiagnosticFactory =
  (severity: string) =>
  (code: string, message: string, fix_hint: string): ListingDiagnostic => ({
    code,
    severity,
    message,
    blocking: severity === "error",
    fix_hint,
  });
const createError = createDiagnosticFactory("error");
const createWarning = createDiagnosticFactory("warning");
const createNote = createDiagnosticFactory("info");

/** Returns the reason that prices can't be sent to Amazon, or null if they can. */
export function findAmazonObstacle(workspace: Workspace): string | null {
  // The connection is checked before the roles, so a workspace without Amazon gets that reason and
  // not one about a missing role.
  if (!hasAmazon(workspace)) return NO_AMAZON.reason;
  return getMissingRoles(workspace).has("Pricing") ? describeMissingRole("Pricing") : null;
}

/**
 * Picks the advice that solves the problem with the least input. Manual limits take precedence
 * over a profit target in getLimits, so a listing with a target is asked for its cost and not for
 * a min and max.
 */
function createMissingLimitsError(listing: Listing): ListingDiagnostic {
  // Null means that the cost is unknown. A cost of 0 counts as known and leads to the general
  // message below.
  if (listing.settings.rule && getCosts(listing).unitCost === null)
    return createError(
      "limits_missing",
      "Its profit target needs the buy cost.",
      "Add only the buy cost. A min or max would replace the target.",
    );
  return createError(
    "limits_missing",
    "It needs both a min and a max price.",
    "Enter them under Settings, or calculate them from a profit target.",
  );
}

/** The problems that keep a listing from being repriced. */
export function getBlockers(listing: Listing): ListingDiagnostic[] {
  // These are the limits after manual values and the profit target are combined, so a missing cost
  // can show up here as a null min or max.
  const { min, max } = getLimits(listing);
  return [
    !getAssignedStrategy(listing) &&
      createError("no_strategy", "No strategy is assigned.", "Choose one under Settings."),
    (min === null || max === null) && createMissingLimitsError(listing),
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

/**
 * Chooses the hint by where a cost could come from. Costs recorded in Inventory count in getCosts
 * only if the listing has an Amazon SKU and uses the workspace's currency, so the other listings
 * are sent to Settings.
 */
function getCostHint({ workspace, currency, amazonSku }: Listing): string {
  // The currency comes first because a cost lot wouldn't help such a listing even if it has an
  // Amazon SKU.
  if (currency !== workspace.marketplace.currency)
    return `Enter a buy cost in ${currency} under Settings. Zanquill doesn't convert currencies.`;
  if (amazonSku) return "Add a cost lot in Inventory, or enter a buy cost under Settings.";
  return "Enter a buy cost under Settings.";
}

function getCostWarnings(listing: Listing, economics: Economics | null): ListingDiagnostic[] {
  // Despite its name, `enteredCost` can also be a recorded cost, because getCosts fills in what
  // the settings leave empty. `source` tells where the buy cost came from.
  const { unitCost: enteredCost, source } = getCosts(listing);
  const warnings: ListingDiagnostic[] = [];
  if (!economics) warnings.push(createWarning("no_cost", "The unit cost is unknown.", getCostHint(listing)));
  // This source means that no lots remain and no buy cost was entered, so the unit cost is a
  // number here and the assertion below holds. With a quantity of 0 there are no units on sale to
  // warn about.
  if (source === "last purchase" && listing.quantity !== 0)
    warnings.push(
      createWarning(
        "cost_of_sold_units",
        `The units on sale have no buy cost yet, so the last purchase's ${formatPrice(listing, enteredCost!)} is used.`,
        "Add their buy cost in Inventory.",
      ),
    );
  // The economics switch to the recorded cost when it is higher than the current one. With 800
  // entered and 950 for the next units, `economics.cost` is 950 and the warning appears. With 1000
  // entered it stays 1000, and there is no warning.
  if (enteredCost !== null && economics && enteredCost < economics.cost)
    warnings.push(
      createWarning(
        "cost_outdated",
        `The costs entered here come to ${formatPrice(listing, enteredCost)} a unit, but the units that sell next cost ${formatPrice(listing, economics.cost)} in Inventory.`,
        "Change the costs under Settings, or clear them to use the costs in Inventory.",
      ),
    );
  return warnings;
}

function getLossWarnings(listing: Listing, economics: Economics | null): ListingDiagnostic[] {
  // getLoss returns a positive amount for a loss, and 0 if the price or the economics are null, so
  // neither check below needs a null test. A profit of -120 at the min becomes a loss of 120.
  const lossAtMin = getLoss(economics, getLimits(listing).min);
  const lossAtFixedPrice = getLoss(economics, getFixedPrice(listing));
  const warnings: ListingDiagnostic[] = [];
  if (lossAtMin > 0)
    warnings.push(
      createWarning(
        "min_loses_money",
        `A sale at the min loses ${formatPrice(listing, lossAtMin)}.`,
        "Raise the min, or calculate it from a profit target.",
      ),
    );
  if (lossAtFixedPrice > 0)
    warnings.push(
      createWarning(
        "fixed_price_loses_money",
        `A sale at the fixed price loses ${formatPrice(listing, lossAtFixedPrice)}.`,
        "Resume automatic pricing under Settings. Then you can fix a higher price.",
      ),
    );
  return warnings;
}

function getLimitWarnings(listing: Listing): ListingDiagnostic[] {
  const { min, max, map, isFromRule } = getLimits(listing);
  const { price } = listing.prices;
  // A fixed price isn't measured against the min. The break-even floor is accepted only for a min
  // that comes from the profit target, so a min entered by hand still counts here.
  const canGoBelowMin =
    getFixedPrice(listing) !== null ||
    (isFromRule && getAssignedStrategy(listing)?.config.reduced_profit_range === "allow_to_floor");
  // MAP applies even where the min doesn't. With a MAP of 1800 and a min of 1500 the result is
  // 1800, and without a MAP it is 1500. If neither applies it is 0.
  const lowestAllowedPrice = Math.max(map ?? 0, canGoBelowMin ? 0 : (min ?? 0));
  // If MAP and the min are equal, the message names MAP. A null MAP never matches, because the
  // lowest price is a number.
  const isLimitedByMap = lowestAllowedPrice === map;
  const warnings: ListingDiagnostic[] = [];
  if (price < lowestAllowedPrice)
    warnings.push(
      createWarning(
        isLimitedByMap ? "below_map" : "below_min",
        `The price is below ${isLimitedByMap ? "MAP" : "the min"}, which is ${formatPrice(listing, lowestAllowedPrice)}.`,
        "Choose Replay & submit, or set a fixed price.",
      ),
    );
  // MAP wins over the max because decidePrice applies holdAtMap after holdAtMax.
  if (map !== null && max !== null && map > max)
    warnings.push(
      createWarning("map_above_max", "MAP is above the max, so the price stays at MAP.", "Raise the max."),
    );
  return warnings;
}

export function getDiagnostics(listing: Listing): ListingDiagnostic[] {
  const { price } = listing.prices;
  // The cautious variant uses the higher recorded cost, so an outdated entry in the settings can't
  // hide a loss.
  const economics = getCautiousEconomics(listing);
  const fixedPrice = getFixedPrice(listing);
  // A listing without an Amazon SKU skips this check and gets no warning about the connection.
  const amazonObstacle = listing.amazonSku ? findAmazonObstacle(listing.workspace) : null;
  // A live price that is neither the usual one nor the current fixed one is treated as left over
  // from a temporary price. Without a fixed price, the second comparison is true and the usual
  // price decides.
  const hasEndedPrice = price !== getUsualPrice(listing) && price !== fixedPrice;
  const needsStockAge = getAssignedStrategy(listing)?.config.kind === "liquidation" && listing.quantity !== 0;
  return [
    ...getBlockers(listing),
    amazonObstacle !== null &&
      createWarning(
        "amazon_unavailable",
        amazonObstacle,
        "Check the connection under Integrations. Prices aren't sent until it works.",
      ),
    hasEndedPrice &&
      createWarning(
        "ended_price_stands",
        `The temporary price of ${formatPrice(listing, price)} has ended but is still live.`,
        "Choose Replay & submit. Automatic repricing does this for you while it's on.",
      ),
    ...getCostWarnings(listing, economics),
    ...getLossWarnings(listing, economics),
    needsStockAge &&
      getStockAge(listing) === null &&
      createWarning(
        "no_age",
        "Its strategy depends on the age of the units, which is unknown, so the price doesn't change.",
        "Choose another strategy under Settings, or set a fixed price.",
      ),
    ...getLimitWarnings(listing),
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
  ].filter((it) => it !== false);
}
