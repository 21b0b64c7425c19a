/** What a check costs, and which checks a workspace has made. */
import type { IpRiskAssessment, IpRiskCategory, IpRiskQuery } from "#core/api/records/ip-risk.ts";
import { HOUR } from "#service/kernel/clock.ts";
import { defineState } from "#service/kernel/state.ts";
import { type KeepaRead, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { filterTexts } from "./words.ts";

const OFFERS_PER_PAGE = 10;

export const getOfferTokens = ({ sellers }: Product) =>
  Math.ceil(sellers.length / OFFERS_PER_PAGE) * TOKEN_COSTS.offers_page;

/**
 * Returns what a check reads from Keepa: the history and, with `enrich`, the offer records and seller names. Each name
 * is only paid for once.
 */
export function getKeepaReads(product: Product, { enrich, cache_hours }: IpRiskQuery): KeepaRead[] {
  const commonFields = { keys: [product.asin], purpose: "ip_risk", cacheMs: cache_hours * HOUR };
  const history: KeepaRead = { ...commonFields, kind: "product_with_buy_box" };
  if (!enrich) return [history];
  return [
    history,
    {
      ...commonFields,
      kind: "offers_page",
      keys: [`${product.asin} history`],
      tokens: getOfferTokens(product),
    },
    {
      ...commonFields,
      kind: "seller",
      keys: product.sellers.map(({ seller }) => seller.id),
      cacheMs: Number.POSITIVE_INFINITY,
    },
  ];
}

/** When each check was made. Its result can be recalculated for that time. */
export const getCheckTimes = defineState("ip-risk.checks", (_: Workspace) => new Map<string, number>());

export const getCheckKey = ({ asin }: Product, { window_days, sensitivity, enrich }: IpRiskQuery) =>
  [asin, window_days, sensitivity, enrich].join(" ");

/** The latest risk category of each product that was checked, by ASIN. */
export const getCheckedCategories = defineState(
  "ip-risk.categories",
  (_: Workspace) => new Map<string, IpRiskCategory>(),
);

export function getBrandLevel(
  workspace: Workspace,
  product: Product,
  category: IpRiskCategory,
): IpRiskAssessment["brand"]["brand_level"] {
  const categoryByAsin = getCheckedCategories(workspace);
  const brandProducts = workspace.world.productsByBrand.get(product.brand) ?? [];
  const brandCategories = brandProducts
    .map(({ asin }) => (asin === product.asin ? category : categoryByAsin.get(asin)))
    .filter((checkedCategory) => checkedCategory !== undefined);
  const categories: Partial<Record<IpRiskCategory, number>> = {};
  for (const checkedCategory of brandCategories)
    categories[checkedCategory] = (categories[checkedCategory] ?? 0) + 1;
  const strongCount = (categories.high ?? 0) + (categories.elevated ?? 0);
  const available = brandCategories.length > 1;
  return {
    available,
    asins_analyzed: brandCategories.length,
    categories,
    findings: filterTexts(
      `${strongCount} of ${brandCategories.length} products show strong seller-exit anomalies.`,
      strongCount > 1 && "The same pattern on several products of one brand is less likely to be chance.",
    ),
    reason: available ? null : "No other product of this brand has been checked in your workspace yet.",
  };
}
