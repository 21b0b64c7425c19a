import type { ProfitOutcome } from "#core/api/records/business-analytics.ts";

/** If this returns false, the zeros of a period only mean that nothing is posted yet. */
export const hasPostedActivity = ({ revenue, units, orders, net_profit_partial }: ProfitOutcome) =>
  [revenue, units, orders, net_profit_partial].some(Number);
