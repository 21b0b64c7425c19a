import { DAY, toUtcDay } from "#service/kernel/clock.ts";
import { defineCache } from "#service/kernel/state.ts";
import { countNames, getPercentage, getRoundedAverage } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getOffersOn, isOffering } from "#service/world/market.ts";
import { seededRandom } from "#service/world/noise.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Product, Seller, World } from "#service/world/world.ts";

/** Caches who has a product's Buy Box and how many offers there are, because every seller's snapshot needs it. */
const buyBoxCache = new WeakMap<Product, { day: number; holder?: Seller; offers: number }>();

function getBuyBoxState(product: Product, day: number) {
  if (buyBoxCache.get(product)?.day !== day) {
    const offers = getOffersOn(product, day);
    buyBoxCache.set(product, { day, holder: offers[0]?.seller, offers: offers.length });
  }
  return buyBoxCache.get(product)!;
}

/**
 * What Keepa knows about a seller on one day. A search reads every seller, so slow figures are only calculated when
 * needed.
 */
export class SellerSnapshot {
  readonly seller: Seller;
  readonly day: number;
  readonly storefront: readonly Product[];
  readonly #world: World;
  #brands?: string[];
  #buyBox?: { rate: number | null; competitors: number | null };

  constructor(world: World, seller: Seller, day: number) {
    this.seller = seller;
    this.day = day;
    this.storefront = world.getStorefront(seller, day * DAY);
    this.#world = world;
  }

  /** For a few small sellers, Keepa has no address and no ratings. */
  get isIncomplete(): boolean {
    return this.seller.seed % 15 === 0 && this.seller.ratingCount < 500;
  }

  get country(): string | null {
    return this.isIncomplete ? null : this.seller.country;
  }

  get rating(): number | null {
    return this.isIncomplete ? null : this.seller.rating;
  }

  get ratingCount(): number | null {
    return this.isIncomplete ? null : this.seller.ratingCount;
  }

  /**
   * Returns how many ratings the seller got in the last `days` days. Each seller gets ratings at a different rate. The
   * result never exceeds the seller's total.
   */
  countRecentRatings(days: number): number | null {
    const { ratingCount, joinedAt, seed } = this.seller;
    const share = (days / (this.day - toUtcDay(joinedAt))) * (0.4 + 1.2 * seededRandom(seed, 0, 0));
    return this.isIncomplete ? null : Math.round(ratingCount * Math.min(1, share));
  }

  get isActive(): boolean {
    const wasOffering = (days: number) =>
      this.#world.getStorefront(this.seller, (this.day - days) * DAY).length > 0;
    return this.storefront.length > 0 || [15, 31].some(wasOffering);
  }

  get hasFba(): boolean | null {
    const isFba = ({ sellers }: Product) =>
      sellers.some(({ seller, fulfillment }) => seller === this.seller && fulfillment !== "FBM");
    return this.storefront.length > 0 ? this.storefront.some(isFba) : null;
  }

  /** The brands in the storefront, largest first. */
  get brands(): string[] {
    this.#brands ??= countNames(this.storefront.map(({ brand }) => brand)).map(([brand]) => brand);
    return this.#brands;
  }

  get buyBox() {
    if (!this.#buyBox) {
      const buyBoxStates = this.storefront.map((product) => getBuyBoxState(product, this.day));
      this.#buyBox = {
        rate: getPercentage(buyBoxStates, ({ holder }) => holder === this.seller),
        competitors: getRoundedAverage(
          buyBoxStates.map(({ offers }) => offers - 1),
          1,
        ),
      };
    }
    return this.#buyBox;
  }

  /** Returns how many of the products Amazon also sells. */
  countWithAmazon(products = this.storefront): number {
    const isSoldByAmazon = (product: Product) =>
      product.sellers.some((it) => it.seller === AMAZON && isOffering(product, it, this.day));
    return products.filter(isSoldByAmazon).length;
  }

  /** Other sellers on the same listings, except Amazon. Those with the most shared listings come first. */
  get competitors(): { seller_id: string; percent: number }[] {
    const others = this.storefront.flatMap((product) =>
      product.sellers
        .filter(
          (it) => it.seller !== this.seller && it.seller !== AMAZON && isOffering(product, it, this.day),
        )
        .map(({ seller }) => seller.id),
    );
    return countNames(others).map(([seller_id, shared]) => ({
      seller_id,
      percent: Math.round((100 * shared) / this.storefront.length),
    }));
  }
}

const MAX_CACHED_SNAPSHOTS = 60_000;
const getSnapshotCache = defineCache((_: Workspace) => new Map<string, SellerSnapshot>());

export function getSellerSnapshot(workspace: Workspace, seller: Seller, at: number): SellerSnapshot {
  const cache = getSnapshotCache(workspace);
  const key = `${seller.id} ${toUtcDay(at)}`;
  if (cache.size > MAX_CACHED_SNAPSHOTS) cache.clear();
  if (!cache.has(key)) cache.set(key, new SellerSnapshot(workspace.world, seller, toUtcDay(at)));
  return cache.get(key)!;
}
