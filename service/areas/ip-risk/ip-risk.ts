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
import { HOUR, iso } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import type { Product } from "#service/world/world.ts";
import { assessmentOf, ipRiskSummaryOf } from "./assessment.ts";
import { checkedCategories, checkKey, checkTimes } from "./checks.ts";

export { assessmentOf, ipRiskSummaryOf };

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

type Asker = Pick<Context, "workspace" | "now">;

/** Returns the time of the cached check if it's still valid. */
export function storedCheckTime(
  { workspace, now }: Asker,
  product: Product,
  options: IpRiskQuery,
): number | undefined {
  const at = checkTimes(workspace).get(checkKey(product, options));
  return at !== undefined && now - at < options.cache_hours * HOUR ? at : undefined;
}

/** Returns the cached check, or runs a new one. `pay` spends the tokens for it. */
export function checkIpRisk(
  asker: Asker,
  product: Product,
  options: IpRiskQuery,
  pay: () => Payment,
): IpRiskAssessment {
  const { workspace, now } = asker;
  const stored = storedCheckTime(asker, product, options);
  const paid = stored === undefined ? pay() : { tokens_consumed: 0, cached: true, cached_at: iso(stored) };
  const assessment = assessmentOf({ workspace, now: stored ?? now }, product, options);
  checkTimes(workspace).set(checkKey(product, options), stored ?? now);
  checkedCategories(workspace).set(product.asin, assessment.category);
  return {
    ...assessment,
    cost: { tokens_spent: paid.tokens_consumed, cached: paid.cached, cached_at: paid.cached_at ?? null },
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
 * Returns the IP risk for a product analysis, or null if the request doesn't ask for it. `paid` is what `spendTokens`
 * returned for the analysis.
 */
export function embeddedIpRisk(context: Context, product: Product, paid: Payment): IpRiskAssessment | null {
  const { ip_risk, ip_window_days, ip_sensitivity, ip_cache_hours } = context.query(embedQuery);
  const options = {
    window_days: ip_window_days,
    sensitivity: ip_sensitivity,
    cache_hours: ip_cache_hours,
    enrich: false,
    brand_level: false,
  };
  return ip_risk ? checkIpRisk(context, product, options, () => paid) : null;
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
  asker: Asker,
  rows: Row[],
  { ip_filter, ip_window_days, ip_sensitivity }: z.output<z.ZodObject<typeof ipFilterFields>>,
): { rows: Row[]; ip_filter?: { hidden: number } } {
  if (!ipRiskFilterActive(ip_filter)) return { rows };
  const marked = rows.map((row) => {
    const product = asker.workspace.world.product(row.asin);
    const lens = { window_days: ip_window_days, sensitivity: ip_sensitivity };
    return { ...row, ip_risk_summary: product ? ipRiskSummaryOf(asker, product, lens) : null };
  });
  const { visible, hidden } = splitByIpRiskFilter(marked, ip_filter);
  return { rows: visible, ip_filter: { hidden: hidden.length } };
}
