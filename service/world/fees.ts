/** Amazon's fees, in cents. Product pages show them, and the user's own sales are charged the same fees. */
import type { Product } from "./products.ts";

export const LEAST_REFERRAL = 30;
/** Below this price, fulfillment costs less. */
export const LOW_PRICE = 1000;
const LOW_PRICE_RELIEF = 77;

export function sizeTierOf({ weight, dimensions: [long, middle, short] }: Product) {
  if (weight <= 1 && long <= 15 && middle <= 12 && short <= 0.75) return "Small standard";
  return weight <= 20 && long <= 18 && middle <= 14 && short <= 8 ? "Large standard" : "Large bulky";
}

const cubicInches = ({ dimensions }: Product) => dimensions[0] * dimensions[1] * dimensions[2];

/** Returns the weight that Amazon charges for. Light but bulky packages are charged by volume. */
const shippingWeight = (product: Product) => Math.max(product.weight, cubicInches(product) / 139);

function fulfilmentFee(product: Product): number {
  const tier = sizeTierOf(product);
  if (tier === "Small standard") return 298 + 8 * Math.ceil(product.weight * 8);
  const pounds = shippingWeight(product);
  if (tier === "Large bulky") return 961 + 38 * Math.ceil(pounds - 1);
  const quarters = Math.ceil(pounds * 4);
  return quarters <= 12 ? 342 + 27 * quarters : 692 + 8 * (quarters - 12);
}

/** The fees for one unit sold at a price in cents. For FBM sales, Amazon only charges the referral fee. */
export const feesOf = (product: Product, price: number) => ({
  referral: Math.max(LEAST_REFERRAL, Math.round(price * product.category.referralRate)),
  fulfilment: fulfilmentFee(product) - (price < LOW_PRICE ? LOW_PRICE_RELIEF : 0),
});

/** The fee for storing units in the month of `at`. October to December cost more. */
export function storageFee(product: Product, units: number, at: number): number {
  const perCubicFoot = new Date(at).getUTCMonth() >= 9 ? 240 : 78;
  return Math.round((units * cubicInches(product) * perCubicFoot) / 1728);
}

const PLACEMENT_SHARES = { amazon_optimized: 0, partial: 0.6, minimal: 1 };

/** The fee per unit if a shipment goes to fewer warehouses than Amazon would choose. */
export function placementFee(product: Product, split: keyof typeof PLACEMENT_SHARES): number {
  const base = sizeTierOf(product) === "Large bulky" ? 160 : 21;
  return Math.round(PLACEMENT_SHARES[split] * (base + 6 * Math.ceil(shippingWeight(product))));
}

/** The postage for a unit that the seller ships. */
export const postageOf = (product: Product) => 395 + 55 * Math.ceil(shippingWeight(product));
