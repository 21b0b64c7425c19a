import type { IpRiskEvent, IpRiskIndicator, IpRiskMetrics, IpRiskSeller } from "#core/api/records/ip-risk.ts";
import { capitalize, dotted, formatDecimal, plural } from "#shared/format.ts";
import { isFiniteNumber } from "#ui/chart/chart-series.ts";

export interface Figure {
  key: string;
  label: string;
  value: string;
}

type Measured = Pick<IpRiskEvent, "type" | "values">;

const IP_RISK_METRIC_LABELS: Partial<Record<string, string>> = {
  before: "Before",
  after: "After",
  lost: "Sellers lost",
  lost_pct: "Change",
  gained_pct: "Change",
  days: "Days",
  hours: "Hours",
  exits: "Sellers left",
  entrants: "Short visits",
  median_days: "Median stay",
  swings: "Swings",
  low: "Low",
  high: "High",
  returns: "Returns",
  share_pct: "Share",
};
const IP_RISK_HIDDEN_METRICS = ["detector", "family", "uncounted_points"];

export const formatIpRiskNumber = (value: number | null | undefined, suffix = "") =>
  isFiniteNumber(value) ? `${formatDecimal(value)}${suffix}` : null;

const withUnit = (value: number, unit: string) => `${formatDecimal(value)} ${plural(value, unit)}`;

const metricLabel = (key: string) =>
  IP_RISK_METRIC_LABELS[key] ?? capitalize(key.replace(/_pct$/, "").replaceAll("_", " ").trim());

function metricValue(key: string, value: IpRiskMetrics[string]): string {
  if (typeof value === "boolean") return value ? "Yes" : "No";
  if (typeof value === "string") return value;
  if (!isFiniteNumber(value)) return "Unknown";
  if (key === "lost_pct") return `−${formatDecimal(Math.abs(value))}%`;
  if (/(^|_)days$/.test(key)) return withUnit(value, "day");
  if (/(^|_)hours$/.test(key)) return withUnit(value, "hour");
  return `${formatDecimal(value)}${key.endsWith("_pct") ? "%" : ""}`;
}

const isOfAmazon = ({ type }: Measured) => type === "amazon_entry" || type === "amazon_exit";

export function eventFigures(event: Measured): Figure[] {
  const values = event.values ?? {};
  const has = (key: string) => isFiniteNumber(values[key]);
  const figure = (key: string, label = metricLabel(key), sign = "") => ({
    key,
    label,
    value: sign + metricValue(key, values[key]),
  });
  const hasChange = has("before") && has("after");

  const leading = [
    hasChange && {
      key: "change",
      label: isOfAmazon(event) ? "Count" : "Sellers",
      value: `${figure("before").value} → ${figure("after").value}`,
    },
    has("lost_pct") && figure("lost_pct"),
    has("gained_pct") && figure("gained_pct", "Change", "+"),
    has("days") && figure("days", "Over"),
    has("hours") && figure("hours", has("days") ? "Hours" : "Over"),
  ].filter((one) => one !== false);

  const leftOut = [
    ...IP_RISK_HIDDEN_METRICS,
    ...leading.map(({ key }) => key),
    ...(hasChange ? ["before", "after"] : []),
  ];
  const others = Object.keys(values).filter((key) => !leftOut.includes(key) && (values[key] ?? "") !== "");
  return [...leading, ...others.map((key) => figure(key))];
}

const IN_HEAD = ["change", "lost_pct", "gained_pct", "days", "hours"];

/** Summarizes an event's figures, for example as "8 → 2 sellers, −75% in 3 days · Sellers left 5". */
export function eventSummary(event: Measured): string {
  const figures = eventFigures(event);
  const first = (...keys: string[]) => figures.find(({ key }) => keys.includes(key))?.value;
  const change = first("change");
  const over = first("days", "hours");
  const head = [change && (isOfAmazon(event) ? change : `${change} sellers`), first("lost_pct", "gained_pct")]
    .filter(Boolean)
    .join(", ");
  const timed = head ? `${head} in ${over}` : `Over ${over}`;
  return dotted(
    over ? timed : head,
    ...figures.filter(({ key }) => !IN_HEAD.includes(key)).map(({ label, value }) => `${label} ${value}`),
  );
}

const asEvent = ({ key, metrics }: IpRiskIndicator): Measured => ({
  type: key.includes("amazon") ? "amazon_entry" : "seller_drop",
  values: metrics,
});

export const indicatorFigures = (indicator: IpRiskIndicator) => eventFigures(asEvent(indicator));
export const indicatorSummary = (indicator: IpRiskIndicator) => eventSummary(asEvent(indicator));

/**
 * Describes how long a seller stayed. If the stay started before the period or continued after it, only its minimum
 * length is known.
 */
export function describeObservedStay({
  observed_days,
  censoring,
  status,
}: Pick<IpRiskSeller, "observed_days" | "censoring" | "status">): string {
  if (!isFiniteNumber(observed_days)) return "Unknown";
  const days = withUnit(observed_days, "day");
  if (!censoring) return days;
  const isActive = status === "active";
  const why = {
    right: isActive ? "still active" : "still listed at the end",
    left: "selling before the history starts",
    both: `the whole history${isActive ? ", still active" : ""}`,
  };
  return `≥ ${days} (${why[censoring]})`;
}
