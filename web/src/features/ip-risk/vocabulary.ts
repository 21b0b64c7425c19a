import type { IpRiskCategory } from "#core/api/records/ip-risk.ts";

export const IP_RISK_CATEGORIES: Record<IpRiskCategory, { label: string; short: string; step: number }> = {
  high: {
    label: "Strong seller-exit anomaly, brand on the reported-complaints list",
    short: "Strong anomaly",
    step: 4,
  },
  elevated: { label: "Strong seller-exit anomaly", short: "Strong anomaly", step: 3 },
  moderate: { label: "Moderate seller-exit anomaly", short: "Moderate anomaly", step: 2 },
  low: { label: "No unusual seller exits", short: "No anomaly", step: 1 },
  insufficient_data: { label: "Insufficient data", short: "Not enough data", step: 0 },
};
