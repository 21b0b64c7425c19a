import type { IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { countOf, formatDateTime, formatDay, formatRelativeTime, parseServerTime } from "#shared/format.ts";

/** Returns milliseconds, or NaN if the time can't be read. */
export const parseIpRiskTime = (time: number | string | null | undefined): number =>
  typeof time === "number" ? time : parseServerTime(time ?? "");

export const exactTime = (time: string) => formatDateTime(parseIpRiskTime(time)) ?? time;

export const ipRiskTimeTexts = (time: string, now = Date.now()) => ({
  exact: exactTime(time),
  relative: formatRelativeTime(time, now),
});

export const ipRiskShortDate = (time: number | string) => formatDay(parseIpRiskTime(time)) ?? "";

const UTC_DATE = new Intl.DateTimeFormat("en-US", { dateStyle: "medium", timeZone: "UTC" });

function formatUtcMoment(time: string, withTime: boolean): string {
  const at = parseIpRiskTime(time);
  if (Number.isNaN(at)) return time;
  return withTime
    ? `${UTC_DATE.format(at)} ${new Date(at).toISOString().slice(11, 16)} UTC`
    : UTC_DATE.format(at);
}

function durationOf(hours: number): string {
  if (hours < 1) return countOf(Math.max(1, Math.round(hours * 60)), "minute");
  return hours < 36 ? countOf(Math.round(hours), "hour") : countOf(Math.round(hours / 24), "day");
}

export function describeTiming({ after, by, max_hours }: NonNullable<IpRiskEvent["timing"]>): string {
  const [from, to] = [after, by].map((bound) => formatUtcMoment(bound, max_hours < 48));
  return `Between ${from} and ${to} (at most ${durationOf(max_hours)})`;
}
