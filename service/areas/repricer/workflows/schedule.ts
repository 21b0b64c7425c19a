import type { WorkflowTrigger } from "#core/api/records/repricer-workflows.ts";
import { localInputToUtc, utcToLocalInput } from "#features/repricer/time-zones.ts";
import { DAY, MINUTE, toIsoDate, toIsoString } from "#service/kernel/clock.ts";

/** Returns the time at which a trigger is next due, or null if it won't be due again. */
export function getNextRunTime({ schedule }: WorkflowTrigger, after: number): number | null {
  if (!schedule) return null;
  if (schedule.kind === "interval") return after + Number(schedule.every_minutes) * MINUTE;
  if (schedule.kind === "once") {
    const at = Date.parse(schedule.at ?? "");
    return at > after ? at : null;
  }
  const { time_local, timezone, time_utc, weekdays = [] } = schedule;
  const [time, zone] = time_local && timezone ? [time_local, timezone] : [time_utc, "UTC"];
  const today = Date.parse(utcToLocalInput(toIsoString(after), zone).slice(0, 10));
  for (let date = today; date <= today + 7 * DAY; date += DAY) {
    // In a workflow, Monday is 0. In JavaScript, it's 1.
    const weekday = (new Date(date).getUTCDay() + 6) % 7;
    const at = Date.parse(localInputToUtc(`${toIsoDate(date)}T${time}`, zone) ?? "");
    if (at > after && (schedule.kind === "daily" || weekdays.includes(weekday))) return at;
  }
  return null;
}
