import type { ProfitOutcome } from "#core/api/records/business-analytics.ts";

/** Returns false if nothing is posted yet. The period's figures are then all zero, even if there were sales. */
export const hasPostedActivity = ({ revenue, units, orders, net_profit_partial }: ProfitOutcome) =>
  [revenue, units, orders, net_profit_partial].some(Number);
