/*
 * Turns the differences between a storefront check and the previous complete one into findings
 * with a line of text for the user. `findStorefrontChanges` runs each comparison that applies, and
 * passes the same `Comparison` to its helpers. Prices and the product count are compared with the
 * last reported values in `seller.lastReported`, which every call replaces, while the category mix
 * and a resumption are judged against the previous list. The helpers take `missedChecks` in
 * `seller.products` as the state before this check, so the call must come before those records are
 * updated.
 */
import { DAY } from "#service/kernel/clock.ts";
import { hasChangedBy } from "#service/kernel/statistics.ts";
import type { Product, World } from "#service/world/world.ts";
import { formatCurrency } from "#shared/format.ts";
import { getPrefs, type SellerRecord, type StorefrontChange } from "./record.ts";

/**
 * The ID and the time are left out because nothing here assigns them.
 */
export type Finding = Omit<StorefrontChange, "id" | "at">;

interface Comparison {
  world: World;
  seller: SellerRecord;
  at: number;
  /** The time of the previous complete check, and the ASINs in its list. */
  previousCheckAt: number;
  previousAsins: readonly string[];
  listedProducts: readonly Product[];
  /** The products whose price was looked up. */
  pricedProducts: readonly Product[];
}

/** Returns changes in prices and in the storefront as a whole, if the seller's preferences ask for them. */
export function findStorefrontChanges(comparison: Comparison): Finding[] {
  const { seller, pricedProducts, previousAsins, listedProducts } = comparison;
  const prefs = getPrefs(seller);
  const previousReport = seller.lastReported;
  // The new report starts empty, so a product that isn't priced in this check loses its reference
  // price, and the count is dropped while `alert_count` is off.
  const report: SellerRecord["lastReported"] = { prices: new Map() };
  seller.lastReported = report;
  const findings: Finding[] = [];
  // A null line means that there is nothing to report, so the describing functions can be called
  // without a check.
  const addFinding = (kind: string, line: string | null, asin: string | null = null) => {
    if (line) findings.push({ kind, asin, line, details: null });
  };

  const minPriceChange = Number(prefs.price_change_min_usd);
  const minPricePercent = Number(prefs.price_change_pct);
  for (const product of pricedProducts) {
    const { asin } = product;
    const prices = getComparedPrices(comparison, product, previousReport?.prices.get(asin));
    if (!prices) continue;
    const hasChanged = hasChangedBy(prices.previous, prices.current, minPriceChange, minPricePercent);
    // Keeps the old reference until a change is reported, so that small steps add up. With a
    // minimum of $2, a rise from $38 to $39 leaves $38 in place, and $40 the next day is reported
    // as a rise from $38.
    report.prices.set(asin, hasChanged ? prices.current : prices.previous);
    if (hasChanged) addFinding("sf_price", describePriceChange(prices), asin);
  }

  if (prefs.alert_count) {
    // Without a reported count, the size of the previous list is the reference.
    const previous = previousReport?.count ?? previousAsins.length;
    const current = listedProducts.length;
    const hasChanged = hasChangedBy(previous, current, prefs.count_change_min, prefs.count_change_pct);
    report.count = hasChanged ? current : previous;
    if (hasChanged) addFinding("sf_count", describeCountChange({ previous, current }));
  }
  if (prefs.alert_mix) addFinding("sf_mix", describeMixShift(comparison));
  if (prefs.alert_resumed) addFinding("sf_resumed", describeResumption(comparison));
  return findings;
}

interface Change {
  previous: number;
  current: number;
}

/** Returns undefined if the product has no price. If it just appeared or returned, both prices are today's. */
function getComparedPrices(
  { world, seller, at, previousCheckAt }: Comparison,
  product: Product,
  reportedPrice: number | undefined,
): Change | undefined {
  // If there is no price today, the last reported one stands in, which keeps the reference for the
  // next check.
  const current = world.getMarket(product, at).price ?? reportedPrice;
  if (!current) return;
  const wasListed = seller.products.get(product.asin)?.missedChecks === 0;
  // A price from before the seller offered the product isn't a change in this storefront.
  if (!wasListed) return { previous: current, current };
  const previous = reportedPrice ?? world.getMarket(product, previousCheckAt).price;
  // `||` also replaces a previous price of 0, by which `describePriceChange` would otherwise
  // divide.
  return { previous: previous || current, current };
}

function describePriceChange({ previous, current }: Change): string {
  // From $38 to $40 is 100 × 2 / 38 = 5.3, shown as 5%.
  const percent = Math.round((100 * Math.abs(current - previous)) / previous);
  return `The Buy Box ${current < previous ? "fell" : "rose"} ${percent}%, from ${formatCurrency(previous)} to ${formatCurrency(current)}.`;
}

const describeCountChange = ({ previous, current }: Change) =>
  `The storefront ${current > previous ? "grew" : "shrank"} from ${previous} to ${current} products.`;

/**
 * Returns each category's share in percent: 3 of 4 products give 75. An empty list gives an empty
 * map.
 */
function getCategoryShares(products: readonly Product[]): Map<string, number> {
  const shares = new Map<string, number>();
  for (const { category } of products)
    shares.set(category.name, (shares.get(category.name) ?? 0) + 100 / products.length);
  return shares;
}

/**
 * Reports one category at most: the first whose rounded share moved far enough, with current
 * categories before those that disappeared.
 */
function describeMixShift({ world, seller, previousAsins, listedProducts }: Comparison): string | null {
  const { mix_shift_points } = getPrefs(seller);
  const smallerCount = Math.min(previousAsins.length, listedProducts.length);
  if (smallerCount === 0) return null;
  // Return early if too few products changed to shift the mix, as on most days.
  const unchangedCount = listedProducts.filter(
    ({ asin }) => seller.products.get(asin)?.missedChecks === 0,
  ).length;
  // Counts products on only one of the two lists. With 100 before, 102 now and 98 on both, that is
  // 100 + 102 − 196 = 6, or 6% of the smaller list.
  const changedCount = previousAsins.length + listedProducts.length - 2 * unchangedCount;
  const changedPercent = (100 * changedCount) / smallerCount;
  // The point of slack allows for rounding: 10.4% and 14.6% become 10% and 15%, which is 5 points
  // apart, although the real shift is 4.2.
  if (changedPercent < mix_shift_points - 1) return null;

  const previousProducts = previousAsins
    .map((asin) => world.findProduct(asin))
    .filter((it) => it !== undefined);
  const previousShares = getCategoryShares(previousProducts);
  const currentShares = getCategoryShares(listedProducts);
  for (const name of new Set([...currentShares.keys(), ...previousShares.keys()])) {
    const previousShare = Math.round(previousShares.get(name) ?? 0);
    const currentShare = Math.round(currentShares.get(name) ?? 0);
    if (Math.abs(currentShare - previousShare) >= mix_shift_points)
      return `${name} went from ${previousShare}% to ${currentShare}% of the storefront.`;
  }
  return null;
}

function describeResumption({ seller, at, previousAsins, listedProducts }: Comparison): string | null {
  if (previousAsins.length > 0 || listedProducts.length === 0) return null;
  // Counts from `addedAt` if the seller has no `activeAt`. Only whole days count, so 13.9 days are
  // 13.
  const days = Math.floor((at - (seller.activeAt ?? seller.addedAt)) / DAY);
  return days >= getPrefs(seller).inactive_days
    ? `Offering again after ${days} days without any products.`
    : null;
}
