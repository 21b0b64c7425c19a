import type {
  ProfitDashboard,
  ProfitKpi,
  ProfitTrend,
  ProfitTrendPoint,
} from "#core/api/records/business-analytics.ts";
import { dayText } from "#service/shop/days.ts";
import { money } from "#service/shop/money.ts";
import type { Figures } from "#service/shop/sums.ts";
import { DAILY_STEP_MAX_DAYS } from "#ui/money/profit-period.ts";
import {
  bucketed,
  changePct,
  figuresIn,
  MEASURES,
  type Measure,
  measured,
  measuredBefore,
  missingCostsText,
  outcomeOf,
  profitFigures,
  totalBefore,
  totalOf,
  written,
} from "../figures.ts";
import {
  type Bucket,
  comparedBuckets,
  comparedSpan,
  labelledComparison,
  likeForLike,
  rangeText,
} from "../periods.ts";
import { frameOf, type Question } from "./question.ts";

export function dashboardOf(question: Question): ProfitDashboard {
  const { account, span, compare, granularity } = question;
  const frame = frameOf(question);
  const comparison = compare === "none" ? null : likeForLike(span, compare, account.postedThrough);
  const now = totalOf(account, span);
  const before = comparison && totalBefore(account, comparison);
  const step = granularity ?? (span.to - span.from < DAILY_STEP_MAX_DAYS ? "day" : "month");
  const buckets = bucketed(account, span, step);

  const kpis = Object.entries<Measure>(MEASURES).map(([key, measure]): ProfitKpi => {
    const { value, status, note } = measured(measure, now);
    const earlier = before && measuredBefore(measure, before, now);
    const previous = earlier?.value ?? null;
    return {
      key,
      label: measure.label,
      unit: measure.unit,
      value: written(measure, value),
      previous: written(measure, previous),
      previous_status: earlier?.status ?? null,
      delta_abs: written(measure, value === null || previous === null ? null : value - previous),
      // Percentages have no relative change, because the page shows their change in percentage points.
      delta_pct: measure.unit === "pct" ? null : changePct(value, previous),
      higher_is_better: !measure.lowerIsBetter,
      status,
      note,
      source: measure.costed ? "ledger+costs" : (now.lines && frame.provenance.ledger) || "transactions",
      spark: buckets.map(({ from, figures }) =>
        from > account.postedThrough ? null : written(measure, measure.of(figures)),
      ),
    };
  });

  const unposted = { from: Math.max(span.from, account.postedThrough + 1), to: span.to };
  return {
    ...frame,
    comparison: comparison && labelledComparison(comparison, account.postedSince),
    compare,
    has_data: now.lines > 0,
    kpis,
    totals: profitFigures(now),
    previous_totals: before?.lines
      ? { ...profitFigures(before), cogs: money(measuredBefore(MEASURES.cogs, before, now).value) }
      : null,
    notes: [
      "Amounts count on the day Amazon posts them, so a refund can fall in a later period than its sale.",
      ...(unposted.from <= unposted.to
        ? [
            `Amazon hasn't posted ${rangeText(unposted)} yet, so the totals aren't final. Changes compare the days posted so far.`,
          ]
        : []),
      ...(now.withoutCost > 0 ? [missingCostsText(now)] : []),
    ],
  };
}

export const pointOf = ({
  from,
  to,
  label,
  partial,
  figures,
}: Bucket & { figures: Figures }): ProfitTrendPoint => ({
  bucket_start: dayText(from),
  bucket_end: dayText(to),
  label,
  partial,
  ...outcomeOf(figures),
  refunds: money(figures.refunds),
  fees: money(figures.fees),
  advertising: money(figures.advertising),
});

export function trendOf(question: Question): ProfitTrend {
  const { account, span, compare, granularity = "day" } = question;
  const points = bucketed(account, span, granularity).map(pointOf);
  if (compare === "none") return { ...frameOf(question), comparison: null, points };
  return {
    ...frameOf(question),
    comparison: labelledComparison(comparedSpan(span, compare), account.postedSince),
    points,
    comparison_points: figuresIn(account, comparedBuckets(span, compare, granularity)).map(pointOf),
  };
}
