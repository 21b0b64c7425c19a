/** Amazon's fees, in cents. Product pages show them, and the user's own sales are charged the same fees. */
import type { Product } from "./products.ts";

export const MIN_REFERRAL_FEE = 30;
/** Below this price, fulfillment costs less. */
export const LOW_PRICE_LIMIT = 1000;
const LOW_PRICE_DISCOUNT = 77;

export function getSizeTier({ weight, dimensions: [long, middle, short] }: Product) {
  if (weight <= 1 && long <= 15 && middle <= 12 && short <= 0.75) return "Small standard";
  return weight <= 20 && long <= 18 && middle <= 14 && short <= 8 ? "Large standard" : "Large bulky";
}

const CUBIC_INCHES_PER_CUBIC_FOOT = 1728;
/** Packages with more cubic inches per pound than this are charged by volume instead of weight. */
const CUBIC_INCHES_PER_POUND = 139;

const getCubicInches = ({ dimensions }: Product) => dimensions[0] * dimensions[1] * dimensions[2];

/** Returns the weight that Amazon charges for. Light but bulky packages are charged by volume. */
const getShippingWeight = (product: Product) =>
  Math.max(product.weight, getCubicInches(product) / CUBIC_INCHES_PER_POUND);

function getFulfilmentFee(product: Product): number {
  const tier = getSizeTier(product);
  if (tier === "Small standard") return 298 + 8 * Math.ceil(product.weight * 8);
  const pounds = getShippingWeight(product);
  if (tier === "Large bulky") return 961 + 38 * Math.ceil(pounds - 1);
  const quarterPounds = Math.ceil(pounds * 4);
  return quarterPounds <= 12 ? 342 + 27 * quarterPounds : 692 + 8 * (quarterPounds - 12);
}

/** The fees for one unit sold at a price in cents. For FBM sales, Amazon only charges the referral fee. */
export const getAmazonFees = (product: Product, price: number) => ({
  referral: Math.max(MIN_REFERRAL_FEE, Math.round(price * product.category.referralRate)),
  fulfilment: getFulfilmentFee(product) - (price < LOW_PRICE_LIMIT ? LOW_PRICE_DISCOUNT : 0),
});

/** The fee for storing units in the month of `at`. October to December cost more. */
export function getStorageFee(product: Product, units: number, at: number): number {
  const feePerCubicFoot = new Date(at).getUTCMonth() >= 9 ? 240 : 78;
  return Math.round((units * getCubicInches(product) * feePerCubicFoot) / CUBIC_INCHES_PER_CUBIC_FOOT);
}

const PLACEMENT_SHARES = { amazon_optimized: 0, partial: 0.6, minimal: 1 };

/** The fee per unit if a shipment goes to fewer warehouses than Amazon would choose. */
export function getPlacementFee(product: Product, split: keyof typeof PLACEMENT_SHARES): number {
  const base = getSizeTier(product) === "Large bulky" ? 160 : 21;
  return Math.round(PLACEMENT_SHARES[split] * (base + 6 * Math.ceil(getShippingWeight(product))));
}

/** The postage for a unit that the seller ships. */
export const getPostage = (product: Product) => 395 + 55 * Math.ceil(getShippingWeight(product));
