/*
 * Cuts the part of a product's history around one event into chart data: series, a marker, bands
 * and counts of events that aren't drawn. The series are built once per history, and the returned
 * function then slices them for each event. A slice reaches seven days beyond the event on both
 * sides, but never past the first reading or the current time.
 */
import type { IpRiskEventType, IpRiskSnippet } from "#core/api/records/ip-risk.ts";
import { DAY, HOUR, toIsoString } from "#service/kernel/clock.ts";
import type { EventDraft } from "./event-draft.ts";
import { buildPoints, type History, type Point } from "./history.ts";

const MARGIN = 7 * DAY;
const REPEAT_INTERVAL = 4 * HOUR;

const BANDS: Partial<Record<IpRiskEventType, { kind: "stockout" | "gap"; label: string }>> = {
  stockout: { kind: "stockout", label: "Out of stock" },
  coverage_gap: { kind: "gap", label: "Data gap" },
};

/**
 * Entries and exits share a label on purpose, so they are grouped and counted together.
 */
const HIDDEN_MARKER_LABELS: Partial<Record<IpRiskEventType, string>> = {
  amazon_entry: "Amazon entries and exits",
  amazon_exit: "Amazon entries and exits",
  variation_change: "variation changes",
};

/**
 * Returns the points between `from` and `to`. Includes the last point before `from`, because its value still applies.
 */
const getPointsWithin = (points: readonly Point[], from: number, to: number) =>
  points.filter(([at], i) => {
    // A value applies until the next point, and the last one has no end.
    const nextTime = points[i + 1]?.[0] ?? Number.POSITIVE_INFINITY;
    return at <= to && nextTime > from;
  });

/** Repeats each value every few hours. Otherwise, the page couldn't tell a short spike from a lasting level. */
const repeatValues = (points: readonly Point[], from: number, to: number) =>
  points.flatMap(([at, value], i): Point[] => {
    const start = Math.max(at, from);
    const end = points[i + 1]?.[0] ?? to;
    // A value that lasts 10 hours gives ceil(10 / 4) = 3 points, at 0, 4 and 8 hours. A null value
    // needs one point, and the minimum of 1 keeps a point that falls exactly on `to`.
    const pointCount = value === null ? 1 : Math.max(1, Math.ceil((end - start) / REPEAT_INTERVAL));
    return Array.from({ length: pointCount }, (_, n) => [start + n * REPEAT_INTERVAL, value]);
  });

/** Returns a function that extracts the part of the history around an event. */
export function createSnippetBuilder(history: History, allEvents: readonly EventDraft[]) {
  const series = [
    {
      key: "third_party",
      label: "Third-party sellers",
      unit: "count",
      role: "primary",
      points: buildPoints(history, ({ count }) => count, { includeBlips: true }),
    },
    {
      key: "buy_box_price",
      label: "Buy Box price",
      unit: "price",
      role: "context",
      points: buildPoints(history, ({ price }) => price),
    },
    {
      key: "amazon",
      label: "Amazon selling",
      unit: "flag",
      role: "context",
      points: buildPoints(history, ({ hasAmazon }) => Number(hasAmazon)),
    },
  ] as const;

  return (event: EventDraft): IpRiskSnippet => {
    // An event without a start or end is treated as a single moment.
    const { at, start = at, end = at } = event;
    // The history must have at least one reading, or this throws.
    const from = Math.max(history.readings[0]!.at, start - MARGIN);
    const to = Math.min(history.now, end + MARGIN);
    const nearbyEvents = allEvents.filter((other) => other.at <= to && (other.end ?? other.at) >= from);
    // Leaves out events at the same moment as this one, which has its own marker, and events that
    // are drawn as bands.
    const hiddenEventsByLabel = Map.groupBy(
      nearbyEvents.filter((other) => other.at !== at && !BANDS[other.type]),
      ({ type }) => HIDDEN_MARKER_LABELS[type] ?? "other flagged moments",
    );
    return {
      from: toIsoString(from),
      to: toIsoString(to),
      series: series
        .map((item) => {
          // The slice comes before the repetition, so values are only repeated inside the window.
          const points = getPointsWithin(item.points, from, to);
          return { ...item, points: item.role === "primary" ? repeatValues(points, from, to) : points };
        })
        .filter(({ unit, points }) => unit !== "flag" || points.some(([, value]) => value === 1)),
      markers: [{ at: toIsoString(at), label: "" }],
      bands: [
        ...(BANDS[event.type]
          ? []
          : [{ from: toIsoString(start), to: toIsoString(end), label: event.title, kind: "flag" as const }]),
        ...nearbyEvents.flatMap((other) => {
          const band = BANDS[other.type];
          return band ? { ...band, from: toIsoString(other.at), to: toIsoString(other.end ?? other.at) } : [];
        }),
      ],
      folded: [...hiddenEventsByLabel].map(([label, events]) => ({ label, count: events.length })),
    };
  };
}
