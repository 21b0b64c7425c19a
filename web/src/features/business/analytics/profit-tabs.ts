import { findKnownValue } from "#ui/controls/select-options.ts";
import type { ChartStep, Comparison, ProfitPeriod } from "#ui/money/profit-period.ts";

export const PROFIT_TABS = ["overview", "products", "breakdown", "sales", "payouts"] as const;
export type ProfitTab = (typeof PROFIT_TABS)[number];

export const PROFIT_TAB_LABELS: Record<ProfitTab, string> = {
  overview: "Overview",
  products: "Products",
  breakdown: "Breakdown",
  sales: "Sales",
  payouts: "Payouts & cash",
};

/** The choices in the period bar. */
export interface PeriodSelection {
  range: ProfitPeriod;
  compare: Comparison;
  step: ChartStep;
}

/** Returns the tab that a URL refers to. Older links use other names for the Payouts tab. */
export const resolveProfitTab = (value: string | null): ProfitTab =>
  findKnownValue(PROFIT_TABS, value) ??
  (["ledger", "pnl", "cash"].includes(value ?? "") ? "payouts" : "overview");

/** Returns the current URL for an old link to /business. */
export function businessTabRoute(tab: string | null): string {
  if (tab === "inventory") return "/inventory";
  return tab === "products" ? "/profit-analytics?tab=products" : "/profit-analytics";
}

export const inventoryCostsHref = (sku: string) => `/inventory?sku=${encodeURIComponent(sku)}&tab=costs`;
