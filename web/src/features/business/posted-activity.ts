import type { ProfitOutcome } from "#core/api/records/business-analytics.ts";

/** Without any, a span's zeros say that nothing is posted yet, not that nothing was earned. */
export const hasPostedActivity = ({ revenue, units, orders, net_profit_partial }: ProfitOutcome) =>
  [revenue, units, orders, net_profit_partial].some(Number);
