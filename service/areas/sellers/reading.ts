import { DAY, dayOf } from "#service/kernel/clock.ts";
import { derivedOf } from "#service/kernel/state.ts";
import { averageOf, shareOf, tally } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { isOffering, offersOn } from "#service/world/market.ts";
import { dice } from "#service/world/noise.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Product, Seller, World } from "#service/world/world.ts";

/** Caches who has a product's Buy Box and how many offers there are, because it's needed for every seller's reading. */
const contests = new WeakMap<Product, { day: number; holder?: Seller; offers: number }>();

function contestOn(product: Product, day: number) {
  if (contests.get(product)?.day !== day) {
    const offers = offersOn(product, day);
    contests.set(product, { day, holder: offers[0]?.seller, offers: offers.length });
  }
  return contests.get(product)!;
}

/**
 * What Keepa knows about a seller on one day. A search reads every seller, so slow figures are only calculated when
 * needed.
 */
export class SellerReading {
  readonly seller: Seller;
  readonly day: number;
  readonly storefront: readonly Product[];
  readonly #world: World;
  #brands?: string[];
  #buyBox?: { rate: number | null; competitors: number | null };

  constructor(world: World, seller: Seller, day: number) {
    this.seller = seller;
    this.day = day;
    this.storefront = world.storefront(seller, day * DAY);
    this.#world = world;
  }

  /** For a few small sellers, Keepa has no address and no ratings. */
  get isBare(): boolean {
    return this.seller.chance % 15 === 0 && this.seller.ratingCount < 500;
  }

  get country(): string | null {
    return this.isBare ? null : this.seller.country;
  }

  get rating(): number | null {
    return this.isBare ? null : this.seller.rating;
  }

  get ratingCount(): number | null {
    return this.isBare ? null : this.seller.ratingCount;
  }

  /**
   * Returns how many ratings the seller got in the last `days` days. Each seller gets ratings at a different rate. The
   * result never exceeds the seller's total.
   */
  ratingsIn(days: number): number | null {
    const { ratingCount, since, chance } = this.seller;
    const share = (days / (this.day - dayOf(since))) * (0.4 + 1.2 * dice(chance, 0, 0));
    return this.isBare ? null : Math.round(ratingCount * Math.min(1, share));
  }

  get isActive(): boolean {
    const offeredAgo = (days: number) =>
      this.#world.storefront(this.seller, (this.day - days) * DAY).length > 0;
    return this.storefront.length > 0 || [15, 31].some(offeredAgo);
  }

  get hasFba(): boolean | null {
    const isFba = ({ sellers }: Product) =>
      sellers.some(({ seller, fulfillment }) => seller === this.seller && fulfillment !== "FBM");
    return this.storefront.length > 0 ? this.storefront.some(isFba) : null;
  }

  /** The brands in the storefront, largest first. */
  get brands(): string[] {
    this.#brands ??= tally(this.storefront.map(({ brand }) => brand)).map(([brand]) => brand);
    return this.#brands;
  }

  get buyBox() {
    if (!this.#buyBox) {
      const all = this.storefront.map((product) => contestOn(product, this.day));
      this.#buyBox = {
        rate: shareOf(all, ({ holder }) => holder === this.seller),
        competitors: averageOf(
          all.map(({ offers }) => offers - 1),
          1,
        ),
      };
    }
    return this.#buyBox;
  }

  /** Returns how many of the products Amazon also sells. */
  withAmazon(products = this.storefront): number {
    const offered = (product: Product) =>
      product.sellers.some((it) => it.seller === AMAZON && isOffering(product, it, this.day));
    return products.filter(offered).length;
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
    return tally(others).map(([seller_id, shared]) => ({
      seller_id,
      percent: Math.round((100 * shared) / this.storefront.length),
    }));
  }
}

const MOST_KEPT = 60_000;
const readings = derivedOf((_: Workspace) => new Map<string, SellerReading>());

export function readingOf(workspace: Workspace, seller: Seller, at: number): SellerReading {
  const kept = readings(workspace);
  const key = `${seller.id} ${dayOf(at)}`;
  if (kept.size > MOST_KEPT) kept.clear();
  if (!kept.has(key)) kept.set(key, new SellerReading(workspace.world, seller, dayOf(at)));
  return kept.get(key)!;
}
