/** Marks or hides the risky products in a list. */

import type { IpRiskCategory, IpRiskFilter, IpRiskSummary } from "#core/api/records/ip-risk.ts";
import { pluralize } from "#shared/format.ts";

const HIDDEN_CATEGORIES: Partial<Record<IpRiskFilter, readonly IpRiskCategory[]>> = {
  hide_high: ["high"],
  hide_elevated: ["elevated", "high"],
};

/** Whether the rows show their IP risk. */
export const ipRiskFilterActive = (filter: IpRiskFilter) => filter !== "off";

/** Separates the rows that the filter shows from those that it hides. Products that were never checked stay visible. */
export function splitByIpRiskFilter<Row extends { ip_risk_summary?: IpRiskSummary | null }>(
  rows: readonly Row[],
  filter: IpRiskFilter,
) {
  const isHidden = ({ ip_risk_summary: summary }: Row) =>
    summary && HIDDEN_CATEGORIES[filter]?.includes(summary.category);
  return { visible: rows.filter((row) => !isHidden(row)), hidden: rows.filter(isHidden) };
}

export function ipRiskHiddenMessage(count: number, filter: IpRiskFilter): string {
  const brandCondition = filter === "hide_high" ? " on a brand on the reported-complaints list" : "";
  return `${count} ${pluralize(count, "product")} with a strong seller-exit anomaly${brandCondition} hidden by your settings`;
}
