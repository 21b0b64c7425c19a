import type { MoverMetric, ProfitMover, ProfitSales } from "#core/api/records/business-analytics.ts";
import { sorted } from "#service/kernel/lists.ts";
import { money } from "#service/shop/money.ts";
import type { Sku } from "#service/shop/sku.ts";
import type { Figures } from "#service/shop/sums.ts";
import { bySku, changePct, MEASURES, outcomeOf, totalOf, written } from "../figures.ts";
import {
  labelledComparison,
  labelledDays,
  likeForLike,
  type Preset,
  postedDays,
  type Span,
  spanOf,
} from "../periods.ts";
import { productOf, rowOf } from "./breakdown.ts";
import { frameOf, type Question } from "./question.ts";

const WINDOWS: Preset[] = ["today", "yesterday", "7d", "30d", "90d", "mtd", "qtd", "ytd", "last_year"];

const METRICS: Record<MoverMetric, (figures: Figures) => number | null> = {
  revenue: ({ revenue }) => revenue,
  net_profit: ({ profit }) => profit,
  units: ({ units }) => units,
};

function moversOf({ account, span, metric }: Question, comparison: Span, limit: number) {
  const valuesIn = (days: Span) =>
    new Map(bySku(account, days).map(({ sku, figures }) => [sku, METRICS[metric](figures)]));
  const [now, before] = [valuesIn(span), valuesIn(comparison)];
  const pick = (values: typeof now, sku: Sku) => (values.has(sku) ? (values.get(sku) ?? null) : 0);
  // Leave out all products if Amazon hasn't posted anything in the period yet. Otherwise, every product would seem to
  // have dropped.
  const skus = span.from > account.postedThrough ? [] : [...new Set([...now.keys(), ...before.keys()])];
  const known = skus.flatMap((sku) => {
    const [current, previous] = [pick(now, sku), pick(before, sku)];
    return current === null || previous === null
      ? []
      : { sku, current, previous, change: current - previous };
  });
  const towards = (sign: 1 | -1) =>
    sorted(
      known.filter(({ change }) => change * sign > 0),
      ({ change }) => -sign * change,
    )
      .slice(0, limit)
      .map(
        ({ sku, current, previous, change }): ProfitMover => ({
          key: sku.sku,
          label: sku.sku,
          ...productOf(sku),
          previous: written(MEASURES[metric], previous),
          current: written(MEASURES[metric], current),
          delta_abs: written(MEASURES[metric], change),
          delta_pct: changePct(current, previous),
        }),
      );
  return { gainers: towards(1), decliners: towards(-1), movers_excluded: skus.length - known.length };
}

export function salesOf(question: Question, limit = question.limit ?? 10): ProfitSales {
  const { account, span, compare, metric } = question;
  const comparison = likeForLike(span, compare === "none" ? "previous" : compare, account.postedThrough);
  const products = bySku(account, span);
  const losing = products.filter(({ figures }) => (figures.profit ?? figures.posted) < 0);
  const uncosted = products.filter(({ figures }) => figures.withoutCost > 0);
  return {
    ...frameOf(question),
    metric,
    comparison: labelledComparison(comparison, account.postedSince),
    periods: WINDOWS.map((preset) => {
      const days = spanOf({ period: preset }, account.today);
      const posted = postedDays(days, account.postedThrough);
      return { preset, ...labelledDays(posted), ...outcomeOf(totalOf(account, days)) };
    }),
    ...moversOf(question, comparison, limit),
    losing: sorted(losing, ({ figures }) => figures.profit ?? figures.posted).map(({ sku, figures }) => ({
      row: rowOf("sku", sku.sku, [sku], figures),
      certain: figures.posted < 0,
    })),
    missing_costs: sorted(uncosted, ({ figures }) => figures.withoutCost, "desc").map(({ sku, figures }) => ({
      ...productOf(sku),
      sku: sku.sku,
      units_missing_cost: figures.withoutCost,
      units_sold: figures.units,
      has_any_lot:
        sku.lots.some(({ day }) => day <= span.to) &&
        !account.stock(sku).left.some(({ day }) => day <= span.to),
      revenue: money(figures.revenue),
    })),
  };
}
