import type { IpRiskEventType, IpRiskSnippet } from "#core/api/records/ip-risk.ts";
import { DAY, HOUR, iso } from "#service/kernel/clock.ts";
import type { Happening } from "./happening.ts";
import { type History, type Point, pointsOf } from "./history.ts";

const MARGIN = 7 * DAY;
const CONFIRMED_EVERY = 4 * HOUR;

const BANDS: Partial<Record<IpRiskEventType, { kind: "stockout" | "gap"; label: string }>> = {
  stockout: { kind: "stockout", label: "Out of stock" },
  coverage_gap: { kind: "gap", label: "Data gap" },
};

const FOLDED: Partial<Record<IpRiskEventType, string>> = {
  amazon_entry: "Amazon entries and exits",
  amazon_exit: "Amazon entries and exits",
  variation_change: "variation changes",
};

/**
 * Returns the points between `from` and `to`. Includes the last point before `from`, because its value still applies.
 */
const within = (points: readonly Point[], from: number, to: number) =>
  points.filter(([at], i) => at <= to && (points[i + 1]?.[0] ?? Number.POSITIVE_INFINITY) > from);

/** Repeats each value every few hours. Otherwise, the page couldn't tell a short spike from a lasting level. */
const confirmed = (points: readonly Point[], from: number, to: number) =>
  points.flatMap(([at, value], i): Point[] => {
    const since = Math.max(at, from);
    const times = value === null ? 1 : Math.ceil(((points[i + 1]?.[0] ?? to) - since) / CONFIRMED_EVERY);
    return Array.from({ length: Math.max(1, times) }, (_, n) => [since + n * CONFIRMED_EVERY, value]);
  });

/** Returns a function that extracts the part of the history around an event. */
export function snippetsOf(history: History, all: readonly Happening[]) {
  const series = [
    {
      key: "third_party",
      label: "Third-party sellers",
      unit: "count",
      role: "primary",
      points: pointsOf(history, ({ count }) => count, true),
    },
    {
      key: "buy_box_price",
      label: "Buy Box price",
      unit: "price",
      role: "context",
      points: pointsOf(history, ({ price }) => price),
    },
    {
      key: "amazon",
      label: "Amazon selling",
      unit: "flag",
      role: "context",
      points: pointsOf(history, ({ hasAmazon }) => Number(hasAmazon)),
    },
  ] as const;

  return (event: Happening): IpRiskSnippet => {
    const { at, start = at, end = at } = event;
    const from = Math.max(history.readings[0]!.at, start - MARGIN);
    const to = Math.min(history.now, end + MARGIN);
    const near = all.filter((other) => other.at <= to && (other.end ?? other.at) >= from);
    const folded = Map.groupBy(
      near.filter((other) => other.at !== at && !BANDS[other.type]),
      ({ type }) => FOLDED[type] ?? "other flagged moments",
    );
    return {
      from: iso(from),
      to: iso(to),
      series: series
        .map((one) => {
          const points = within(one.points, from, to);
          return { ...one, points: one.role === "primary" ? confirmed(points, from, to) : points };
        })
        .filter(({ unit, points }) => unit !== "flag" || points.some(([, value]) => value === 1)),
      markers: [{ at: iso(at), label: "" }],
      bands: [
        ...(BANDS[event.type]
          ? []
          : [{ from: iso(start), to: iso(end), label: event.title, kind: "flag" as const }]),
        ...near.flatMap((other) => {
          const band = BANDS[other.type];
          return band ? { ...band, from: iso(other.at), to: iso(other.end ?? other.at) } : [];
        }),
      ],
      folded: [...folded].map(([label, events]) => ({ label, count: events.length })),
    };
  };
}
