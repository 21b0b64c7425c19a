import type { RepricerStockStatus } from "#core/api/records/repricer.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import type { Day } from "#service/shop/days.ts";
import { isListed, type ListedSku, type Prices } from "#service/shop/sku.ts";
import type { Product } from "#service/world/world.ts";
import { getAllSettings, type Settings } from "./settings.ts";
import { findStrategy } from "./strategies.ts";
import { getWalmartItems } from "./walmart.ts";

/** A listing in the repricer, with its settings and its offer on Amazon or Walmart. Only valid during one request. */
export interface Listing {
  workspace: Workspace;
  settings: Settings;
  prices: Readonly<Prices>;
  /** The account's SKU, or null for a Walmart listing. */
  amazonSku: ListedSku | null;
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
export function buildListing(workspace: Workspace, settings: Settings): Listing | undefined {
  if (settings.channel === "walmart") {
    const item = getWalmartItems(workspace).get(settings.sku)!;
    const product = workspace.world.findProduct(item.asin)!;
    const { itemId, quantity } = item;
    return {
      workspace,
      settings,
      prices: item,
      amazonSku: null,
      product,
      title: product.title,
      itemId,
      marketplaceId: "WALMART_US",
      currency: "USD",
      fulfillment: "FBM",
      quantity,
    };
  }
  const amazonSku = getAccount(workspace).findSku(settings.sku);
  if (!amazonSku || !isListed(amazonSku)) return undefined;
  return {
    workspace,
    settings,
    prices: amazonSku.offer,
    amazonSku,
    product: amazonSku.product,
    title: amazonSku.title,
    itemId: amazonSku.asin,
    marketplaceId: amazonSku.marketplace.id,
    currency: amazonSku.marketplace.currency,
    fulfillment: amazonSku.channel,
    quantity: amazonSku.available,
  };
}

export const getRepricedListings = (workspace: Workspace): Listing[] =>
  [...getAllSettings(workspace).values()]
    .map((settings) => buildListing(workspace, settings))
    .filter((listing) => listing !== undefined);

/** Returns a function that looks up the currency of a row in an uploaded file by the row's SKU. */
export function createCurrencyLookup(workspace: Workspace) {
  const currencyBySku = new Map(
    getRepricedListings(workspace).map(({ settings, currency }) => [settings.sku, currency]),
  );
  return ({ sku = "" }: { sku?: string }) => currencyBySku.get(sku) ?? workspace.marketplace.currency;
}

export function findListing(workspace: Workspace, id: string): Listing | undefined {
  const settings = getAllSettings(workspace).get(id);
  return settings && buildListing(workspace, settings);
}

export const NO_SUCH_LISTING = "This listing isn't in the repricer.";

export const requireListing = ({ workspace, params }: { workspace: Workspace; params: { id: string } }) =>
  requireFound(findListing(workspace, params.id), NO_SUCH_LISTING);

export const getAssignedStrategy = ({ workspace, settings }: Listing) =>
  findStrategy(workspace, settings.strategyId);

/** The current price, or the one before it if the current price is temporary. */
export const getUsualPrice = ({ settings: { usual }, prices }: Listing) =>
  usual?.temporary === prices.price ? usual.price : prices.price;

/** The fixed price that applies, if there is one. It is never below MAP. */
export const getFixedPrice = ({ settings: { fixed }, prices }: Listing) =>
  fixed && Math.max(fixed.price, prices.map ?? 0);

export function setPrices({ workspace, amazonSku, settings }: Listing, prices: Partial<Prices>): void {
  if (amazonSku) getAccount(workspace).setPrices(amazonSku, prices);
  else Object.assign(getWalmartItems(workspace).get(settings.sku)!, prices);
}

/** Whether buyers could order the product on a day. */
export const wasInStock = ({ workspace, amazonSku, quantity }: Listing, day: Day) =>
  amazonSku ? getAccount(workspace).getShownPrice(amazonSku, day) > 0 : quantity !== 0;

const LOW_STOCK = 5;

export function getStockStatus({ quantity }: Listing): RepricerStockStatus {
  if (quantity === null) return "unknown";
  if (quantity === 0) return "out_of_stock";
  return quantity <= LOW_STOCK ? "low" : "in_stock";
}

/** The age of the oldest units, in days. */
export function getStockAge({ workspace, amazonSku }: Listing): number | null {
  const ages = amazonSku ? getAccount(workspace).getStockAges(amazonSku) : [];
  return ages.length > 0 ? Math.max(...ages.map(({ days }) => days)) : null;
}
