import type { WorkflowSchedule } from "#core/api/records/repricer-workflows.ts";
import { DAY_MS, MINUTE_MS } from "#shared/durations.ts";

/** To find the UTC offsets before and after a clock change, look this far before and after the local time. */
const OFFSET_SEARCH_MS = 1.5 * DAY_MS;

export const DEFAULT_RUN_TIME = "06:00";

export function localTimeZone(): string {
  try {
    return new Intl.DateTimeFormat().resolvedOptions().timeZone || "UTC";
  } catch {
    return "UTC";
  }
}

/** Like `Date.UTC`, but doesn't turn a half-typed year such as 2 into 1902. */
function toUtcTime([year = 0, month = 1, day = 1, hour = 0, minute = 0]: readonly number[]): number {
  const date = new Date(0);
  date.setUTCFullYear(year, month - 1, day);
  return date.setUTCHours(hour, minute);
}

/** Returns the zone's local time at an instant, to the minute, as if it were UTC. */
function zonedWallTime(instant: number, timeZone: string): number {
  const parts = new Intl.DateTimeFormat("en-US", {
    timeZone,
    hourCycle: "h23",
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
  }).formatToParts(instant);
  const getPart = (type: string) => Number(parts.find((part) => part.type === type)?.value);
  return toUtcTime([
    getPart("year"),
    getPart("month"),
    getPart("day"),
    getPart("hour") % 24,
    getPart("minute"),
  ]);
}

const zoneOffsetMinutes = (instant: number, zone: string) =>
  zonedWallTime(instant, zone) / MINUTE_MS - Math.floor(instant / MINUTE_MS);

/** Formats a time as "YYYY-MM-DDTHH:MM". */
const formatIsoMinute = (time: number) => new Date(time).toISOString().slice(0, 16);

/** Formats an instant for a `datetime-local` field. */
export function utcToLocalInput(instant: string | null | undefined, zone = localTimeZone()): string {
  const time = Date.parse(instant ?? "");
  return Number.isNaN(time) ? "" : formatIsoMinute(zonedWallTime(time, zone));
}

/**
 * Converts the value of a `datetime-local` field to UTC. If the time occurs twice because the clocks change, returns
 * the first occurrence. If the clocks skip the time, moves it forward by the length of the change.
 */
export function localInputToUtc(wallTime: string, zone = localTimeZone()): string | null {
  const match = /^(\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d)/.exec(wallTime);
  if (!match) return null;
  const timeAsUtc = toUtcTime(match.slice(1).map(Number));
  const applyOffsetAt = (instant: number) => timeAsUtc - zoneOffsetMinutes(instant, zone) * MINUTE_MS;
  const withEarlierOffset = applyOffsetAt(timeAsUtc - OFFSET_SEARCH_MS);
  const withLaterOffset = applyOffsetAt(timeAsUtc + OFFSET_SEARCH_MS);
  const hasWallTime = (instant: number) => zonedWallTime(instant, zone) === timeAsUtc;
  // The earlier offset gives the first occurrence of a repeated time, and moves a skipped time forward.
  let instant = withEarlierOffset;
  if (!hasWallTime(withEarlierOffset) && hasWallTime(withLaterOffset)) instant = withLaterOffset;
  return `${formatIsoMinute(instant)}:00Z`;
}

/** Converts a time of day to UTC, using today's offset. */
export function localTimeAsUtc(time: string, zone = localTimeZone(), now = Date.now()): string {
  const today = formatIsoMinute(zonedWallTime(now, zone)).slice(0, 10);
  const instant = localInputToUtc(`${today}T${time}`, zone);
  return instant ? `${instant.slice(11, 16)} UTC` : "";
}

export const formatZoneCity = (zone: string) => `${zone.replace(/.*\//, "").replaceAll("_", " ")} time`;

export const timeZoneLabel = (zone = localTimeZone()) =>
  zone === "UTC" || zone === "Etc/UTC" ? "UTC" : formatZoneCity(zone);

export const runsAtTimeOfDay = ({ kind }: WorkflowSchedule) => kind === "daily" || kind === "weekly";

/** Converts an old schedule, which only has a UTC time, to local time, using today's offset. */
export function migrateLegacySchedule(
  schedule: WorkflowSchedule,
  zone = localTimeZone(),
  now = Date.now(),
): WorkflowSchedule {
  if (!runsAtTimeOfDay(schedule) || (schedule.time_local && schedule.timezone)) return schedule;
  const today = Math.floor(now / DAY_MS);
  const [hour = 0, minute = 0] = (schedule.time_utc || DEFAULT_RUN_TIME)
    .split(":")
    .map((part) => Number(part) || 0);
  const localTime = zonedWallTime(today * DAY_MS + (hour * 60 + minute) * MINUTE_MS, zone);
  const dayShift = Math.floor(localTime / DAY_MS) - today;
  return {
    ...schedule,
    time_local: formatIsoMinute(localTime).slice(11),
    timezone: zone,
    time_utc: null,
    weekdays: (schedule.weekdays ?? []).map((day) => (day + dayShift + 7) % 7).sort((a, b) => a - b),
  };
}
