import { DAY } from "#service/kernel/clock.ts";
import { hasMovedBy } from "#service/kernel/statistics.ts";
import type { Product, World } from "#service/world/world.ts";
import { formatCurrency } from "#shared/format.ts";
import { type Change, prefsOf, type Tracked } from "./record.ts";

export type Finding = Omit<Change, "id" | "at">;

interface Comparison {
  world: World;
  seller: Tracked;
  at: number;
  /** The time of the previous complete check, and the ASINs in its list. */
  since: number;
  before: readonly string[];
  listed: readonly Product[];
  /** The products whose price was looked up. */
  priced: readonly Product[];
}

/** Returns changes in prices and in the storefront as a whole, if the seller's preferences ask for them. */
export function storefrontFindings(comparison: Comparison): Finding[] {
  const { seller, priced } = comparison;
  const prefs = prefsOf(seller);
  const last = seller.told;
  seller.told = { prices: new Map() };
  const whole = (kind: string, line: string | false) =>
    line ? { kind, asin: null, line, details: null } : [];
  return [
    priced.flatMap((product) => priceChange(comparison, product, last?.prices.get(product.asin))),
    whole("sf_count", prefs.alert_count && countChange(comparison, last?.count)),
    whole("sf_mix", prefs.alert_mix && mixShift(comparison)),
    whole("sf_resumed", prefs.alert_resumed && resumption(comparison)),
  ].flat();
}

function priceChange(
  { world, seller, at, since }: Comparison,
  product: Product,
  told: number | undefined,
): Finding | [] {
  const { asin } = product;
  const { price_change_pct, price_change_min_usd } = prefsOf(seller);
  const price = world.market(product, at).price ?? told;
  if (!price) return [];
  const wasListed = seller.products.get(asin)?.missed === 0;
  const old = (wasListed && (told ?? world.market(product, since).price)) || price;
  const hasMoved = hasMovedBy(old, price, Number(price_change_min_usd), Number(price_change_pct));
  seller.told!.prices.set(asin, hasMoved ? price : old);
  if (!hasMoved) return [];
  const percent = Math.round((100 * Math.abs(price - old)) / old);
  const line = `The Buy Box ${price < old ? "fell" : "rose"} ${percent}%, from ${formatCurrency(old)} to ${formatCurrency(price)}.`;
  return { kind: "sf_price", asin, line, details: null };
}

function countChange({ seller, before, listed }: Comparison, told = before.length): string | false {
  const { count_change_min, count_change_pct } = prefsOf(seller);
  const hasMoved = hasMovedBy(told, listed.length, count_change_min, count_change_pct);
  seller.told!.count = hasMoved ? listed.length : told;
  return (
    hasMoved &&
    `The storefront ${listed.length > told ? "grew" : "shrank"} from ${told} to ${listed.length} products.`
  );
}

function sharesOf(products: readonly Product[]): Map<string, number> {
  const shares = new Map<string, number>();
  for (const { category } of products)
    shares.set(category.name, (shares.get(category.name) ?? 0) + 100 / products.length);
  return shares;
}

function mixShift({ world, seller, before, listed }: Comparison): string | false {
  const { mix_shift_points } = prefsOf(seller);
  const fewest = Math.min(before.length, listed.length);
  const stayed = listed.filter(({ asin }) => seller.products.get(asin)?.missed === 0).length;
  // Return early if too few products changed to shift the mix, as on most days.
  if (fewest === 0 || (100 * (before.length + listed.length - 2 * stayed)) / fewest < mix_shift_points - 1)
    return false;
  const [old, now] = [sharesOf(before.flatMap((asin) => world.product(asin) ?? [])), sharesOf(listed)];
  for (const name of new Set([...now.keys(), ...old.keys()])) {
    const [from, to] = [Math.round(old.get(name) ?? 0), Math.round(now.get(name) ?? 0)];
    if (Math.abs(to - from) >= mix_shift_points)
      return `${name} went from ${from}% to ${to}% of the storefront.`;
  }
  return false;
}

function resumption({ seller, at, before, listed }: Comparison): string | false {
  const days = Math.floor((at - (seller.activeAt ?? seller.addedAt)) / DAY);
  return (
    before.length === 0 &&
    listed.length > 0 &&
    days >= prefsOf(seller).inactive_days &&
    `Offering again after ${days} days without any products.`
  );
}
