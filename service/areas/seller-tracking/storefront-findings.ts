import { DAY } from "#service/kernel/clock.ts";
import { hasChangedBy } from "#service/kernel/statistics.ts";
import type { Product, World } from "#service/world/world.ts";
import { formatCurrency } from "#shared/format.ts";
import { getPrefs, type SellerRecord, type StorefrontChange } from "./record.ts";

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
  const { seller, pricedProducts } = comparison;
  const prefs = getPrefs(seller);
  const previousReport = seller.told;
  seller.told = { prices: new Map() };
  const createFinding = (kind: string, line: string | false) =>
    line ? { kind, asin: null, line, details: null } : [];
  return [
    pricedProducts.flatMap((product) =>
      findPriceChange(comparison, product, previousReport?.prices.get(product.asin)),
    ),
    createFinding("sf_count", prefs.alert_count && describeCountChange(comparison, previousReport?.count)),
    createFinding("sf_mix", prefs.alert_mix && describeMixShift(comparison)),
    createFinding("sf_resumed", prefs.alert_resumed && describeResumption(comparison)),
  ].flat();
}

function findPriceChange(
  { world, seller, at, previousCheckAt }: Comparison,
  product: Product,
  reportedPrice: number | undefined,
): Finding | [] {
  const { asin } = product;
  const { price_change_pct, price_change_min_usd } = getPrefs(seller);
  const price = world.getMarket(product, at).price ?? reportedPrice;
  if (!price) return [];
  const wasListed = seller.products.get(asin)?.missed === 0;
  const previousPrice =
    (wasListed && (reportedPrice ?? world.getMarket(product, previousCheckAt).price)) || price;
  const hasMoved = hasChangedBy(previousPrice, price, Number(price_change_min_usd), Number(price_change_pct));
  seller.told!.prices.set(asin, hasMoved ? price : previousPrice);
  if (!hasMoved) return [];
  const percent = Math.round((100 * Math.abs(price - previousPrice)) / previousPrice);
  const line = `The Buy Box ${price < previousPrice ? "fell" : "rose"} ${percent}%, from ${formatCurrency(previousPrice)} to ${formatCurrency(price)}.`;
  return { kind: "sf_price", asin, line, details: null };
}

function describeCountChange(
  { seller, previousAsins, listedProducts }: Comparison,
  reportedCount = previousAsins.length,
): string | false {
  const { count_change_min, count_change_pct } = getPrefs(seller);
  const hasMoved = hasChangedBy(reportedCount, listedProducts.length, count_change_min, count_change_pct);
  seller.told!.count = hasMoved ? listedProducts.length : reportedCount;
  return (
    hasMoved &&
    `The storefront ${listedProducts.length > reportedCount ? "grew" : "shrank"} from ${reportedCount} to ${listedProducts.length} products.`
  );
}

function getCategoryShares(products: readonly Product[]): Map<string, number> {
  const shares = new Map<string, number>();
  for (const { category } of products)
    shares.set(category.name, (shares.get(category.name) ?? 0) + 100 / products.length);
  return shares;
}

function describeMixShift({ world, seller, previousAsins, listedProducts }: Comparison): string | false {
  const { mix_shift_points } = getPrefs(seller);
  const smallerCount = Math.min(previousAsins.length, listedProducts.length);
  const unchangedCount = listedProducts.filter(({ asin }) => seller.products.get(asin)?.missed === 0).length;
  // Return early if too few products changed to shift the mix, as on most days.
  if (
    smallerCount === 0 ||
    (100 * (previousAsins.length + listedProducts.length - 2 * unchangedCount)) / smallerCount <
      mix_shift_points - 1
  )
    return false;
  const [previousShares, currentShares] = [
    getCategoryShares(previousAsins.flatMap((asin) => world.findProduct(asin) ?? [])),
    getCategoryShares(listedProducts),
  ];
  for (const name of new Set([...currentShares.keys(), ...previousShares.keys()])) {
    const [previousShare, currentShare] = [
      Math.round(previousShares.get(name) ?? 0),
      Math.round(currentShares.get(name) ?? 0),
    ];
    if (Math.abs(currentShare - previousShare) >= mix_shift_points)
      return `${name} went from ${previousShare}% to ${currentShare}% of the storefront.`;
  }
  return false;
}

function describeResumption({ seller, at, previousAsins, listedProducts }: Comparison): string | false {
  const days = Math.floor((at - (seller.activeAt ?? seller.addedAt)) / DAY);
  return (
    previousAsins.length === 0 &&
    listedProducts.length > 0 &&
    days >= getPrefs(seller).inactive_days &&
    `Offering again after ${days} days without any products.`
  );
}
