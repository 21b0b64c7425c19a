/** What a check costs, and which checks a workspace has made. */
import type { IpRiskAssessment, IpRiskCategory, IpRiskQuery } from "#core/api/records/ip-risk.ts";
import { HOUR } from "#service/kernel/clock.ts";
import { stateOf } from "#service/kernel/state.ts";
import { type KeepaRead, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { those } from "./words.ts";

const OFFERS_ON_A_PAGE = 10;

export const offerTokens = ({ sellers }: Product) =>
  Math.ceil(sellers.length / OFFERS_ON_A_PAGE) * TOKEN_COSTS.offers_page;

/**
 * Returns what a check reads from Keepa: the history and, with `enrich`, the offer records and seller names. Each name
 * is only paid for once.
 */
export function readsOf(product: Product, { enrich, cache_hours }: IpRiskQuery): KeepaRead[] {
  const read = { keys: [product.asin], purpose: "ip_risk", cacheMs: cache_hours * HOUR };
  const history: KeepaRead = { ...read, kind: "product_with_buy_box" };
  if (!enrich) return [history];
  return [
    history,
    { ...read, kind: "offers_page", keys: [`${product.asin} history`], tokens: offerTokens(product) },
    {
      ...read,
      kind: "seller",
      keys: product.sellers.map(({ seller }) => seller.id),
      cacheMs: Number.POSITIVE_INFINITY,
    },
  ];
}

/** When each check was made. Its result can be recalculated for that time. */
export const checkTimes = stateOf("ip-risk.checks", (_: Workspace) => new Map<string, number>());

export const checkKey = ({ asin }: Product, { window_days, sensitivity, enrich }: IpRiskQuery) =>
  [asin, window_days, sensitivity, enrich].join(" ");

/** The latest risk category of each product that was checked, by ASIN. */
export const checkedCategories = stateOf(
  "ip-risk.categories",
  (_: Workspace) => new Map<string, IpRiskCategory>(),
);

export function brandLevelOf(
  workspace: Workspace,
  product: Product,
  category: IpRiskCategory,
): IpRiskAssessment["brand"]["brand_level"] {
  const known = checkedCategories(workspace);
  const all = (workspace.world.brands.get(product.brand) ?? []).flatMap(({ asin }) =>
    asin === product.asin ? category : (known.get(asin) ?? []),
  );
  const categories: Partial<Record<IpRiskCategory, number>> = {};
  for (const one of all) categories[one] = (categories[one] ?? 0) + 1;
  const strong = (categories.high ?? 0) + (categories.elevated ?? 0);
  const available = all.length > 1;
  return {
    available,
    asins_analyzed: all.length,
    categories,
    findings: those(
      `${strong} of ${all.length} products show strong seller-exit anomalies.`,
      strong > 1 && "The same pattern on several products of one brand is less likely to be chance.",
    ),
    reason: available ? null : "No other product of this brand has been checked in your workspace yet.",
  };
}
