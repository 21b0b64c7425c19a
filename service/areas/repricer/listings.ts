import type { RepricerStockStatus } from "#core/api/records/repricer.ts";
import { found } from "#service/kernel/refusal.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import type { Day } from "#service/shop/days.ts";
import { isListed, type ListedSku, type Prices } from "#service/shop/sku.ts";
import type { Product } from "#service/world/world.ts";
import { allSettings, type Settings } from "./settings.ts";
import { findStrategy } from "./strategies.ts";
import { walmartItems } from "./walmart.ts";

/** A listing in the repricer, with its settings and its offer on Amazon or Walmart. Only valid during one request. */
export interface Listing {
  workspace: Workspace;
  settings: Settings;
  prices: Readonly<Prices>;
  /** The account's SKU, or null for a Walmart listing. */
  own: ListedSku | null;
  product: Product | null;
  title: string | null;
  itemId: string | null;
  marketplaceId: string;
  currency: string;
  fulfillment: "FBA" | "FBM";
  quantity: number | null;
  /** How long automatic repricing was on but didn't run, for example because the application was closed. */
  minutesMissed?: number;
}

/** Returns undefined if the offer has been removed. */
export function listingOf(workspace: Workspace, settings: Settings): Listing | undefined {
  if (settings.channel === "walmart") {
    const item = walmartItems(workspace).get(settings.sku)!;
    const product = workspace.world.product(item.asin)!;
    const { itemId, quantity } = item;
    return {
      workspace,
      settings,
      prices: item,
      own: null,
      product,
      title: product.title,
      itemId,
      marketplaceId: "WALMART_US",
      currency: "USD",
      fulfillment: "FBM",
      quantity,
    };
  }
  const own = accountOf(workspace).sku(settings.sku);
  if (!own || !isListed(own)) return undefined;
  return {
    workspace,
    settings,
    prices: own.offer,
    own,
    product: own.product,
    title: own.title,
    itemId: own.asin,
    marketplaceId: own.marketplace.id,
    currency: own.marketplace.currency,
    fulfillment: own.channel,
    quantity: own.available,
  };
}

export const listingsOf = (workspace: Workspace): Listing[] =>
  [...allSettings(workspace).values()].flatMap((settings) => listingOf(workspace, settings) ?? []);

/** Returns a function that looks up the currency of a row in an uploaded file by the row's SKU. */
export function currencyOf(workspace: Workspace) {
  const bySku = new Map(listingsOf(workspace).map(({ settings, currency }) => [settings.sku, currency]));
  return ({ sku = "" }: { sku?: string }) => bySku.get(sku) ?? workspace.marketplace.currency;
}

export function findListing(workspace: Workspace, id: string): Listing | undefined {
  const settings = allSettings(workspace).get(id);
  return settings && listingOf(workspace, settings);
}

export const NO_SUCH_LISTING = "This listing isn't in the repricer.";

export const listingAt = ({ workspace, params }: { workspace: Workspace; params: { id: string } }) =>
  found(findListing(workspace, params.id), NO_SUCH_LISTING);

export const strategyOf = ({ workspace, settings }: Listing) => findStrategy(workspace, settings.strategyId);

/** The current price, or the one before it if the current price is temporary. */
export const usualPriceOf = ({ settings: { usual }, prices }: Listing) =>
  usual?.temporary === prices.price ? usual.price : prices.price;

/** The fixed price that applies, if there is one. It is never below MAP. */
export const fixedPriceOf = ({ settings: { fixed }, prices }: Listing) =>
  fixed && Math.max(fixed.price, prices.map ?? 0);

export function setPrices({ workspace, own, settings }: Listing, prices: Partial<Prices>): void {
  if (own) accountOf(workspace).setPrices(own, prices);
  else Object.assign(walmartItems(workspace).get(settings.sku)!, prices);
}

/** Whether buyers could order the product on a day. */
export const wasInStock = ({ workspace, own, quantity }: Listing, day: Day) =>
  own ? accountOf(workspace).shownPrice(own, day) > 0 : quantity !== 0;

const LOW_STOCK = 5;

export function stockStatusOf({ quantity }: Listing): RepricerStockStatus {
  if (quantity === null) return "unknown";
  if (quantity === 0) return "out_of_stock";
  return quantity <= LOW_STOCK ? "low" : "in_stock";
}

/** The age of the oldest units, in days. */
export function ageOf({ workspace, own }: Listing): number | null {
  const ages = own ? accountOf(workspace).ages(own) : [];
  return ages.length > 0 ? Math.max(...ages.map(({ days }) => days)) : null;
}
