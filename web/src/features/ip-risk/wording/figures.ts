/*
 * Turns the measured values of an IP-risk event or indicator into labelled figures and into
 * one-line summaries. The figures are chosen and ordered first, each value being formatted
 * according to its key, and the summary is then assembled from the finished figures by looking up
 * those same keys. Indicators are reshaped into events so that both kinds share one path. How long
 * a seller stayed is worded separately.
 */
import type { IpRiskEvent, IpRiskIndicator, IpRiskMetrics, IpRiskSeller } from "#core/api/records/ip-risk.ts";
import { capitalize, formatDecimal, joinWithDots, pluralize } from "#shared/format.ts";
import { isFiniteNumber } from "#ui/chart/chart-series.ts";

export interface Figure {
  key: string;
  label: string;
  value: string;
}

type MeasuredEvent = Pick<IpRiskEvent, "type" | "values">;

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

const formatWithUnit = (value: number, unit: string) => `${formatDecimal(value)} ${pluralize(value, unit)}`;

/**
 * Keys without a listed label are made readable: "top_share_pct" loses its suffix and underscores
 * and becomes "Top share".
 */
const metricLabel = (key: string) =>
  IP_RISK_METRIC_LABELS[key] ?? capitalize(key.replace(/_pct$/, "").replaceAll("_", " ").trim());

function metricValue(key: string, value: IpRiskMetrics[string]): string {
  if (typeof value === "boolean") return value ? "Yes" : "No";
  if (typeof value === "string") return value;
  if (!isFiniteNumber(value)) return "Unknown";
  // The sign is fixed and the magnitude is taken, so 75 and -75 both read "−75%".
  if (key === "lost_pct") return `−${formatDecimal(Math.abs(value))}%`;
  // Matches "days" itself or a key ending in "_days", so median_days gets a unit too, and the unit
  // follows the value: 1 gives "1 day".
  if (/(^|_)days$/.test(key)) return formatWithUnit(value, "day");
  if (/(^|_)hours$/.test(key)) return formatWithUnit(value, "hour");
  return `${formatDecimal(value)}${key.endsWith("_pct") ? "%" : ""}`;
}

const isAmazonEvent = ({ type }: MeasuredEvent) => type === "amazon_entry" || type === "amazon_exit";

export function eventFigures(event: MeasuredEvent): Figure[] {
  const values = event.values ?? {};
  const hasNumber = (key: string) => isFiniteNumber(values[key]);
  const createFigure = (key: string, label = metricLabel(key), sign = "") => ({
    key,
    label,
    value: sign + metricValue(key, values[key]),
  });
  const hasChange = hasNumber("before") && hasNumber("after");

  // Entries whose value isn't a finite number become false and are filtered out. When days are
  // present they take the label "Over", so hours fall back to "Hours".
  const mainFigures = [
    hasChange && {
      key: "change",
      label: isAmazonEvent(event) ? "Count" : "Sellers",
      value: `${createFigure("before").value} → ${createFigure("after").value}`,
    },
    hasNumber("lost_pct") && createFigure("lost_pct"),
    hasNumber("gained_pct") && createFigure("gained_pct", "Change", "+"),
    hasNumber("days") && createFigure("days", "Over"),
    hasNumber("hours") && createFigure("hours", hasNumber("days") ? "Hours" : "Over"),
  ].filter((entry) => entry !== false);

  // The two counts are hidden only once both are merged into the change. With before 4 and after
  // null there is no change figure, so "Before 4" still appears.
  const hiddenKeys = [
    ...IP_RISK_HIDDEN_METRICS,
    ...mainFigures.map(({ key }) => key),
    ...(hasChange ? ["before", "after"] : []),
  ];
  // Null, undefined and empty strings are dropped, while 0 and false are real readings and stay.
  const otherKeys = Object.keys(values).filter(
    (key) => !hiddenKeys.includes(key) && (values[key] ?? "") !== "",
  );
  return [...mainFigures, ...otherKeys.map((key) => createFigure(key))];
}

/**
 * Must match the keys of the main figures, because the summary leaves these out of its trailing
 * list to avoid repeating them.
 */
const MAIN_FIGURE_KEYS = ["change", "lost_pct", "gained_pct", "days", "hours"];

/** Summarizes an event's figures, for example as "8 → 2 sellers, −75% in 3 days · Sellers left 5". */
export function eventSummary(event: MeasuredEvent): string {
  const figures = eventFigures(event);
  // Returns the first match in figure order, not argument order. Days precede hours, so with days
  // 1 and hours 24 the summary says "in 1 day".
  const findValue = (...keys: string[]) => figures.find(({ key }) => keys.includes(key))?.value;
  const change = findValue("change");
  const percentage = findValue("lost_pct", "gained_pct");
  const duration = findValue("days", "hours");

  const changes: string[] = [];
  if (change) changes.push(isAmazonEvent(event) ? change : `${change} sellers`);
  if (percentage) changes.push(percentage);
  let mainText = changes.join(", ");
  if (duration) mainText = mainText ? `${mainText} in ${duration}` : `Over ${duration}`;

  return joinWithDots(
    mainText,
    ...figures
      .filter(({ key }) => !MAIN_FIGURE_KEYS.includes(key))
      .map(({ label, value }) => `${label} ${value}`),
  );
}

/** Indicators have no event type. It only matters whether they are about Amazon. */
function toEvent({ key, metrics }: IpRiskIndicator): MeasuredEvent {
  const isAboutAmazon = key.includes("amazon");
  // The type only decides whether the change reads as a plain count or as sellers, so either
  // Amazon type would give the same result.
  return { type: isAboutAmazon ? "amazon_entry" : "seller_drop", values: metrics };
}

export const indicatorFigures = (indicator: IpRiskIndicator) => eventFigures(toEvent(indicator));
export const indicatorSummary = (indicator: IpRiskIndicator) => eventSummary(toEvent(indicator));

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
  const days = formatWithUnit(observed_days, "day");
  if (!censoring) return days;
  const isActive = status === "active";
  const reasons = {
    right: isActive ? "still active" : "still listed at the end",
    left: "selling before the history starts",
    both: `the whole history${isActive ? ", still active" : ""}`,
  };
  // Uncensored stays have already returned, so a reason is looked up only for a cut-off stay.
  return `≥ ${days} (${reasons[censoring]})`;
}
