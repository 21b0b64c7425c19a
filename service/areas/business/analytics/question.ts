/*
 * Reads the options of a profit question from a request, and frames its answer with the period and
 * the source of the amounts. questionOf comes first: it validates the options and adds the
 * account, span and currency. frameOf then derives its fields from these alone, without the
 * request.
 */
import { z } from "zod";
import type { ProfitAnswer } from "#core/api/records/business-analytics.ts";
import { iso } from "#service/kernel/clock.ts";
import { listOf } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { type Account, accountOf } from "#service/shop/account.ts";
import { dayText } from "#service/shop/days.ts";
import { money } from "#service/shop/money.ts";
import { dayFields, labelledDays, preset, type Span, spanOf } from "../periods.ts";

/**
 * granularity, q and limit have no default and can be undefined, so code that uses them must
 * handle that.
 */
const options = z.object({
  preset: preset.default("30d"),
  ...dayFields,
  compare: z.enum(["previous", "last_year", "none"]).default("previous"),
  granularity: z.enum(["day", "week", "month"]).optional(),
  dimension: z.enum(["sku", "asin", "category", "brand", "channel", "marketplace"]).default("sku"),
  sort: z.string().default("revenue"),
  order: z.enum(["asc", "desc"]).default("desc"),
  q: z.string().optional(),
  keys: listOf(z.string()),
  metric: z.enum(["revenue", "net_profit", "units"]).default("revenue"),
  limit: z.coerce.number().int().min(1).max(500).optional(),
});

/** The options for profit analytics. A view and its export use the same ones. */
export interface Question extends z.output<typeof options> {
  account: Account;
  span: Span;
  currency: string;
}

export function questionOf({ workspace, query }: Context): Question {
  const asked = query(options);
  const account = accountOf(workspace);
  // The preset is passed on as the period, together with the day fields, and the account's today
  // is the reference day.
  const span = spanOf({ ...asked, period: asked.preset }, account.today);
  return { ...asked, account, span, currency: workspace.marketplace.currency };
}

/** Returns the fields that all responses share: the period, and where the amounts come from. */
export function frameOf({ account, span, currency }: Question): ProfitAnswer {
  const { postedSince, postedThrough, settledThrough, today } = account;
  // Gives the time at which the day ends in the account's calendar, or null if the day lies before
  // the first posted one or nothing is posted.
  const through = (day: number) =>
    postedSince !== null && day >= postedSince ? iso(account.calendar.endOf(day)) : null;
  // Each entry pairs a currency code with its sums. Amounts without a code are dropped below,
  // where flatMap gets an empty list for them.
  const sales = [...account.grouped(span.from, span.to, (sku) => sku.marketplace.currency)];
  return {
    period: {
      ...labelledDays(span),
      in_progress: span.to >= today,
      data_incomplete: span.to > postedThrough,
    },
    provenance: {
      ledger: account.source(span.from, span.to),
      currency,
      currencies: Object.fromEntries(
        sales.flatMap(([code, sums]) => (code ? [[code, money(sums.revenue)]] : [])),
      ),
      timezone: account.calendar.timeZone,
      cached: false,
      settlement_through: through(settledThrough),
      transactions_through: through(postedThrough),
      data_since: postedSince === null ? null : dayText(postedSince),
    },
  };
}
