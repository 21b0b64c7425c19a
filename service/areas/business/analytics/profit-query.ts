/*
 * Turns the query string of a profit request into a ProfitQuery, and builds the part that the
 * profit responses have in common. parseProfitQuery validates the options, then adds the account,
 * the resolved span and the currency, so that the views can work without the request.
 * getSharedFields needs only that query, and also reports how far the posted and settled data
 * reaches.
 */
import { z } from "zod";
import type { ProfitResponse } from "#core/api/records/business-analytics.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { repeatable } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { type Account, getAccount } from "#service/shop/account.ts";
import { formatDay } from "#service/shop/days.ts";
import { centsToAmount } from "#service/shop/money.ts";
import { dayFields, presetSchema, resolveSpan, type Span, toLabelledPeriod } from "../periods.ts";

/**
 * Query values arrive as text, so limit is coerced: "25" becomes 25, while 0 and 501 are refused.
 * granularity and limit have no default here, which leaves the choice to each view.
 */
const optionsSchema = z.object({
  preset: presetSchema.default("30d"),
  ...dayFields,
  compare: z.enum(["previous", "last_year", "none"]).default("previous"),
  granularity: z.enum(["day", "week", "month"]).optional(),
  dimension: z.enum(["sku", "asin", "category", "brand", "channel", "marketplace"]).default("sku"),
  sort: z.string().default("revenue"),
  order: z.enum(["asc", "desc"]).default("desc"),
  q: z.string().optional(),
  keys: repeatable(z.string()),
  metric: z.enum(["revenue", "net_profit", "units"]).default("revenue"),
  limit: z.coerce.number().int().min(1).max(500).optional(),
});

/** The options for profit analytics. A view and its export use the same ones. */
export interface ProfitQuery extends z.output<typeof optionsSchema> {
  account: Account;
  span: Span;
  currency: string;
}

export function parseProfitQuery({ workspace, parseQuery }: Context): ProfitQuery {
  const values = parseQuery(optionsSchema);
  const account = getAccount(workspace);
  // Relative presets such as "30d" are resolved against the account's today, so the same query can
  // cover other days tomorrow.
  const span = resolveSpan({ ...values, period: values.preset }, account.today);
  return { ...values, account, span, currency: workspace.marketplace.currency };
}

/** Returns the fields that all responses share: the period, and where the amounts come from. */
export function getSharedFields({ account, span, currency }: ProfitQuery): ProfitResponse {
  const { firstPostedDay, lastPostedDay, lastSettledDay, today } = account;
  // Gives the time at which the day ends, or null if nothing is posted or the day lies before the
  // first posted one.
  const toPostedTime = (day: number) =>
    firstPostedDay !== null && day >= firstPostedDay ? toIsoString(account.calendar.endOf(day)) : null;
  // Revenue stays separate for each currency, because a sum across currencies would mean nothing.
  const revenueByCurrency: Record<string, string> = {};
  for (const [code, sums] of account.groupSums(span.from, span.to, (sku) => sku.marketplace.currency)) {
    // Account-level amounts have no currency.
    if (code) revenueByCurrency[code] = centsToAmount(sums.revenue);
  }
  return {
    period: {
      ...toLabelledPeriod(span),
      in_progress: span.to >= today,
      data_incomplete: span.to > lastPostedDay,
    },
    provenance: {
      ledger: account.getSource(span.from, span.to),
      currency,
      currencies: revenueByCurrency,
      timezone: account.calendar.timeZone,
      cached: false,
      settlement_through: toPostedTime(lastSettledDay),
      transactions_through: toPostedTime(lastPostedDay),
      data_since: firstPostedDay === null ? null : formatDay(firstPostedDay),
    },
  };
}
