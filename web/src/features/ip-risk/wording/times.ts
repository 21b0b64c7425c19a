/*
 * Parses and words the times of IP-risk events. Parsing goes through one function that yields NaN
 * for unreadable input, and the formatters then fall back to the original text or an empty string.
 */
import type { IpRiskEvent } from "#core/api/records/ip-risk.ts";
import {
  formatCount,
  formatDateTime,
  formatDay,
  formatRelativeTime,
  parseServerTime,
} from "#shared/format.ts";

/** Returns milliseconds, or NaN if the time can't be read. */
export const parseIpRiskTime = (time: number | string | null | undefined): number =>
  typeof time === "number" ? time : parseServerTime(time ?? "");

export const formatExactTime = (time: string) => formatDateTime(parseIpRiskTime(time)) ?? time;

export const ipRiskTimeTexts = (time: string, now = Date.now()) => ({
  exact: formatExactTime(time),
  relative: formatRelativeTime(time, now),
});

export const ipRiskShortDate = (time: number | string) => formatDay(parseIpRiskTime(time)) ?? "";

const UTC_DATE = new Intl.DateTimeFormat("en-US", { dateStyle: "medium", timeZone: "UTC" });

function formatUtcMoment(time: string, withTime: boolean): string {
  const timestamp = parseIpRiskTime(time);
  if (Number.isNaN(timestamp)) return time;
  return withTime
    ? `${UTC_DATE.format(timestamp)} ${new Date(timestamp).toISOString().slice(11, 16)} UTC`
    : UTC_DATE.format(timestamp);
}

function formatDuration(hours: number): string {
  // Keeps very short spans from reading as zero: 0.001 hours rounds to 0 minutes and is raised to
  // 1.
  if (hours < 1) return formatCount(Math.max(1, Math.round(hours * 60)), "minute");
  return hours < 36 ? formatCount(Math.round(hours), "hour") : formatCount(Math.round(hours / 24), "day");
}

export function describeTiming({ after, by, max_hours }: NonNullable<IpRiskEvent["timing"]>): string {
  // Clock times are shown only for spans under 48 hours. The choice covers both bounds, so they
  // share one format.
  const needsTime = max_hours < 48;
  const [from, to] = [after, by].map((bound) => formatUtcMoment(bound, needsTime));
  return `Between ${from} and ${to} (at most ${formatDuration(max_hours)})`;
}
