/** The IP risk check, and the parts of it that other Keepa requests include. */
import { z } from "zod";
import type { IpRiskAssessment, IpRiskQuery } from "#core/api/records/ip-risk.ts";
import { ipRiskFilterActive, splitByIpRiskFilter } from "#features/ip-risk/list-filter.ts";
import {
  IP_RISK_DEFAULTS,
  IP_RISK_FILTERS,
  IP_RISK_SENSITIVITIES,
  IP_RISK_WINDOW_DAYS,
} from "#features/ip-risk/settings.ts";
import { HOUR, toIsoString } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import type { Product } from "#service/world/world.ts";
import { assessIpRisk, getIpRiskSummary } from "./assessment.ts";
import { getCheckedCategories, getCheckKey, getCheckTimes } from "./checks.ts";

export { assessIpRisk, getIpRiskSummary };

const windowDays = z.coerce
  .number()
  .pipe(z.literal(IP_RISK_WINDOW_DAYS))
  .default(IP_RISK_DEFAULTS.window_days);
const sensitivity = z.enum(IP_RISK_SENSITIVITIES).default(IP_RISK_DEFAULTS.sensitivity);
const cacheHours = z.coerce.number().int().min(1).max(168).default(IP_RISK_DEFAULTS.cache_hours);

export const checkQuery = z.object({
  window_days: windowDays,
  sensitivity,
  enrich: flag,
  brand_level: flag,
  cache_hours: cacheHours,
  confirm: flag,
});

type CheckContext = Pick<Context, "workspace" | "now">;

/** Returns the time of the cached check if it's still valid. */
export function findCachedCheckTime(
  { workspace, now }: CheckContext,
  product: Product,
  options: IpRiskQuery,
): number | undefined {
  const at = getCheckTimes(workspace).get(getCheckKey(product, options));
  return at !== undefined && now - at < options.cache_hours * HOUR ? at : undefined;
}

/** Returns the cached check, or runs a new one. `payForCheck` spends the tokens for it. */
export function checkIpRisk(
  context: CheckContext,
  product: Product,
  options: IpRiskQuery,
  payForCheck: () => Payment,
): IpRiskAssessment {
  const { workspace, now } = context;
  const cachedAt = findCachedCheckTime(context, product, options);
  const payment =
    cachedAt === undefined
      ? payForCheck()
      : { tokens_consumed: 0, cached: true, cached_at: toIsoString(cachedAt) };
  const assessment = assessIpRisk({ workspace, now: cachedAt ?? now }, product, options);
  getCheckTimes(workspace).set(getCheckKey(product, options), cachedAt ?? now);
  getCheckedCategories(workspace).set(product.asin, assessment.category);
  return {
    ...assessment,
    cost: {
      tokens_spent: payment.tokens_consumed,
      cached: payment.cached,
      cached_at: payment.cached_at ?? null,
    },
  };
}

interface Payment {
  tokens_consumed: number;
  cached: boolean;
  cached_at?: string;
}

const embedQuery = z.object({
  ip_risk: flag,
  ip_window_days: windowDays,
  ip_sensitivity: sensitivity,
  ip_cache_hours: cacheHours,
});

/**
 * Returns the IP risk for a product analysis, or null if the request doesn't ask for it. `payment` is what
 * `spendTokens` returned for the analysis.
 */
export function getEmbeddedIpRisk(
  context: Context,
  product: Product,
  payment: Payment,
): IpRiskAssessment | null {
  const { ip_risk, ip_window_days, ip_sensitivity, ip_cache_hours } = context.parseQuery(embedQuery);
  const options = {
    window_days: ip_window_days,
    sensitivity: ip_sensitivity,
    cache_hours: ip_cache_hours,
    enrich: false,
    brand_level: false,
  };
  return ip_risk ? checkIpRisk(context, product, options, () => payment) : null;
}

/** The fields of a list's request that `filterByIpRisk` reads. */
export const ipFilterFields = {
  ip_filter: z.enum(IP_RISK_FILTERS).default(IP_RISK_DEFAULTS.filter),
  ip_window_days: windowDays,
  ip_sensitivity: sensitivity,
};

/**
 * Adds the IP risk to each row, and removes the rows that the filter hides. If the filter is off, returns the rows
 * unchanged.
 */
export function filterByIpRisk<Row extends { asin: string }>(
  context: CheckContext,
  rows: Row[],
  { ip_filter, ip_window_days, ip_sensitivity }: z.output<z.ZodObject<typeof ipFilterFields>>,
): { rows: Row[]; ip_filter?: { hidden: number } } {
  if (!ipRiskFilterActive(ip_filter)) return { rows };
  const rowsWithRisk = rows.map((row) => {
    const product = context.workspace.world.findProduct(row.asin);
    const options = { window_days: ip_window_days, sensitivity: ip_sensitivity };
    return { ...row, ip_risk_summary: product ? getIpRiskSummary(context, product, options) : null };
  });
  const { visible, hidden } = splitByIpRiskFilter(rowsWithRisk, ip_filter);
  return { rows: visible, ip_filter: { hidden: hidden.length } };
}
