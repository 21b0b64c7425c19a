import type { IpRiskAssessment } from "#core/api/records/ip-risk.ts";
import { DAY_MS } from "#shared/durations.ts";
import {
  type BucketRow,
  bucketStepSeries,
  extendLinesToGaps,
  getExtent,
  pickBucketMs,
} from "#ui/chart/chart-series.ts";
import type { Interval } from "#ui/chart/event-marks.ts";
import { timeAxisTicks } from "#ui/chart/time-axis.ts";
import { niceTicks } from "#ui/chart/value-axis.ts";
import { parsePoints } from "../snippet/step-points.ts";
import { ipRiskShortDate } from "../wording/times.ts";

/** The period around an event. */
export interface Zoom {
  id: string;
  title: string;
  from: number;
  to: number;
}

const BUCKET_COUNT = 240;
/** If there are only a few sellers, the axis still covers this many. */
const MIN_HIGHEST_COUNT = 3;

/**
 * Returns the chart's data, or null if there are no points. A zoomed chart includes an extra day on each side, so that
 * its line extends to the edges.
 */
export function createSellerCountModel(
  { series, amazon_series }: Pick<IpRiskAssessment["seller_count"], "series" | "amazon_series">,
  zoom: Zoom | null,
) {
  const [sellerPoints, amazonPoints] = [parsePoints(series), parsePoints(amazon_series)];
  const times = [...sellerPoints, ...amazonPoints].map(([at]) => at);
  if (times.length === 0) return null;
  const domain: Interval = zoom ? [zoom.from, zoom.to] : getExtent(times);
  const margin = zoom ? DAY_MS : 0;
  const [start, end] = [domain[0] - margin, domain[1] + margin];
  const rows: BucketRow[] =
    end > start
      ? extendLinesToGaps(
          bucketStepSeries(
            { third: sellerPoints, amazon: amazonPoints },
            { start, end, bucketMs: pickBucketMs(end - start, BUCKET_COUNT) },
          ),
          ["third", "amazon"],
        )
      : [{ t: start, third: sellerPoints[0]?.[1] ?? null }];
  return { rows, domain, counts: sellerPoints };
}

/**
 * Returns the ticks of the y-axis: whole numbers up to just above the highest visible count. Spikes outside the zoomed
 * period are ignored, because they would flatten the line.
 */
export function getCountTicks(counts: ReturnType<typeof parsePoints>, [from, to]: Interval): number[] {
  const visibleCounts = counts.filter(([at], i) => {
    const nextTime = counts[i + 1]?.[0] ?? Infinity;
    return at <= to && nextTime > from;
  });
  const [, highestCount] = getExtent([MIN_HIGHEST_COUNT, ...visibleCounts.map(([, count]) => count ?? 0)]);
  const axisEnd = highestCount + 1;
  const ticks = niceTicks(0, axisEnd, 6);
  return ticks.every(Number.isInteger) ? ticks : niceTicks(0, axisEnd, 4);
}

/**
 * Moves the UI kit's ticks from midnight UTC to midnight in the user's time zone. Short dates would be ambiguous over
 * more than a year, so longer periods keep the UI kit's date format.
 */
export function getLocalTimeTicks([from, to]: Interval) {
  const toLocalTime = (time: number) => time - new Date(time).getTimezoneOffset() * 60_000;
  const { ticks, format } = timeAxisTicks(toLocalTime(from), toLocalTime(to));
  const midnights = ticks.map((tick) =>
    new Date(`${new Date(tick).toISOString().slice(0, 10)}T00:00`).getTime(),
  );
  return {
    ticks: midnights.length > 0 ? midnights : [from],
    format: (tick: number) => (to - from > 400 * DAY_MS ? format(toLocalTime(tick)) : ipRiskShortDate(tick)),
  };
}
