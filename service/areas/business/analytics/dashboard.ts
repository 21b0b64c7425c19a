/*
 * Builds the profit dashboard and the trend series from an account's posted amounts. Both split
 * the span into buckets with getFiguresByStep. The dashboard also compares its totals with an
 * earlier span, and passes one shared set of figures to createKpi for each measure, so that all
 * KPIs describe the same periods. The points of the trend have the same form as those in the
 * comparison of breakdown rows.
 */
import type {
  ProfitDashboard,
  ProfitKpi,
  ProfitTrend,
  ProfitTrendPoint,
} from "#core/api/records/business-analytics.ts";
import { formatDay } from "#service/shop/days.ts";
import { centsToAmount } from "#service/shop/money.ts";
import type { Figures } from "#service/shop/sums.ts";
import { DAILY_STEP_MAX_DAYS } from "#ui/money/profit-period.ts";
import {
  describeMissingCosts,
  evaluateMeasure,
  evaluatePreviousMeasure,
  getBucketFigures,
  getChangePct,
  getComparisonFigures,
  getFiguresByStep,
  getTotalFigures,
  MEASURES,
  type Measure,
  serializeValue,
  toProfitFigures,
  toProfitOutcome,
} from "../figures.ts";
import {
  type Bucket,
  createComparisonBuckets,
  formatSpan,
  getComparisonSpan,
  getPostedComparisonSpan,
  toLabelledComparison,
} from "../periods.ts";
import { getSharedFields, type ProfitQuery } from "./profit-query.ts";

interface KpiFigures {
  currentFigures: Figures;
  previousFigures: Figures | null;
  /** The figures of each bucket, or null if it isn't posted yet. */
  postedBuckets: readonly (Figures | null)[];
  ledger: ProfitKpi["source"];
}

function createKpi(
  key: string,
  measure: Measure,
  { currentFigures, previousFigures, postedBuckets, ledger }: KpiFigures,
): ProfitKpi {
  const { value, status, note } = evaluateMeasure(measure, currentFigures);
  const previousMeasure =
    previousFigures && evaluatePreviousMeasure(measure, previousFigures, currentFigures);
  const previous = previousMeasure?.value ?? null;
  // A change needs both values, and a missing one gives null instead of counting as 0. With 1500
  // now and 1200 before, the change is 300.
  const change = value === null || previous === null ? null : value - previous;
  return {
    key,
    label: measure.label,
    unit: measure.unit,
    value: serializeValue(measure, value),
    previous: serializeValue(measure, previous),
    previous_status: previousMeasure?.status ?? null,
    delta_abs: serializeValue(measure, change),
    // Percentages have no relative change, because the page shows their change in percentage points.
    delta_pct: measure.unit === "pct" ? null : getChangePct(value, previous),
    higher_is_better: !measure.lowerIsBetter,
    status,
    note,
    source: measure.dependsOnCosts ? "ledger+costs" : ledger,
    spark: postedBuckets.map((figures) => figures && serializeValue(measure, measure.getValue(figures))),
  };
}

export function getDashboard(query: ProfitQuery): ProfitDashboard {
  const { account, span, compare, granularity } = query;
  const sharedFields = getSharedFields(query);
  // The last posted day is passed along so that a period in progress is compared by its posted
  // days, as the note below tells the reader.
  const comparison =
    compare === "none" ? null : getPostedComparisonSpan(span, compare, account.lastPostedDay);
  const currentFigures = getTotalFigures(account, span);
  const hasPostings = currentFigures.lines > 0;
  const previousFigures = comparison && getComparisonFigures(account, comparison);
  // Both ends belong to the span, so 30 days differ by 29, and a span of exactly
  // DAILY_STEP_MAX_DAYS days still gets daily buckets.
  const step = granularity ?? (span.to - span.from < DAILY_STEP_MAX_DAYS ? "day" : "month");
  const buckets = getFiguresByStep(account, span, step);

  // A bucket that starts after the last posted day becomes null in the sparkline, so that it
  // doesn't look like a time without sales. A bucket that's only partly posted keeps its figures.
  const kpiFigures: KpiFigures = {
    currentFigures,
    previousFigures,
    postedBuckets: buckets.map(({ from, figures }) => (from > account.lastPostedDay ? null : figures)),
    ledger: hasPostings ? account.getSource(span.from, span.to) : "transactions",
  };

  const notes = [
    "Amounts count on the day Amazon posts them, so a refund can fall in a later period than its sale.",
  ];
  // With 100 as the last posted day and a span from 95 to 103, days 101 to 103 are missing. If the
  // span ends at 100, the start of 101 lies after the end, and there is no note.
  const unpostedSpan = { from: Math.max(span.from, account.lastPostedDay + 1), to: span.to };
  if (unpostedSpan.from <= unpostedSpan.to) {
    notes.push(
      `Amazon hasn't posted ${formatSpan(unpostedSpan)} yet, so the totals aren't final. Changes compare the days posted so far.`,
    );
  }
  if (currentFigures.unitsWithoutCost > 0) notes.push(describeMissingCosts(currentFigures));

  // previous_totals is null if the earlier span has no ledger lines. Otherwise, its cogs is
  // replaced by the value that the KPI compares with, so that both show the same cost.
  return {
    ...sharedFields,
    comparison: comparison && toLabelledComparison(comparison, account.firstPostedDay),
    compare,
    has_data: hasPostings,
    kpis: Object.entries<Measure>(MEASURES).map(([key, measure]) => createKpi(key, measure, kpiFigures)),
    totals: toProfitFigures(currentFigures),
    previous_totals: previousFigures?.lines
      ? {
          ...toProfitFigures(previousFigures),
          cogs: centsToAmount(evaluatePreviousMeasure(MEASURES.cogs, previousFigures, currentFigures).value),
        }
      : null,
    notes,
  };
}

export const toTrendPoint = ({
  from,
  to,
  label,
  partial,
  figures,
}: Bucket & { figures: Figures }): ProfitTrendPoint => ({
  bucket_start: formatDay(from),
  bucket_end: formatDay(to),
  label,
  partial,
  ...toProfitOutcome(figures),
  refunds: centsToAmount(figures.refunds),
  fees: centsToAmount(figures.fees),
  advertising: centsToAmount(figures.advertising),
});

/**
 * The step defaults to days here, however long the span is. Unlike in the dashboard, the
 * comparison span doesn't depend on the last posted day.
 */
export function getTrend(query: ProfitQuery): ProfitTrend {
  const { account, span, compare, granularity = "day" } = query;
  const points = getFiguresByStep(account, span, granularity).map(toTrendPoint);
  if (compare === "none") return { ...getSharedFields(query), comparison: null, points };
  return {
    ...getSharedFields(query),
    comparison: toLabelledComparison(getComparisonSpan(span, compare), account.firstPostedDay),
    points,
    comparison_points: getBucketFigures(account, createComparisonBuckets(span, compare, granularity)).map(
      toTrendPoint,
    ),
  };
}
