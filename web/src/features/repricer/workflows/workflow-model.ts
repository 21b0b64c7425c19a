/*
 * Holds the workflow logic that needs no React: default values, the conversion between records and
 * request bodies, validation of ranges, and the texts that describe triggers, actions and runs.
 * The editor builds drafts and triggers here, while the table and the run log use the text
 * functions. The functions return new values and leave their arguments unchanged.
 */
import type {
  Workflow,
  WorkflowAction,
  WorkflowBody,
  WorkflowFilters,
  WorkflowRun,
  WorkflowSchedule,
  WorkflowTrigger,
} from "#core/api/records/repricer-workflows.ts";
import { formatInteger } from "#shared/format.ts";
import { findOptionLabel } from "#ui/controls/select-options.ts";
import { isInverted } from "../parts/is-inverted.ts";
import { repricerLabel, repricerMoney } from "../parts/vocabulary.ts";
import { DEFAULT_RUN_TIME, formatZoneCity, localTimeZone } from "../time-zones.ts";

/**
 * The position is the weekday number stored in a schedule, starting at 0 for Monday. Reordering
 * the names would change the meaning of stored schedules.
 */
export const WEEKDAY_NAMES = ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"];

export const WORKFLOW_ACTION_TYPES: readonly { value: WorkflowAction["type"]; label: string }[] = [
  { value: "assign_strategy", label: "Assign a strategy" },
  { value: "enable", label: "Turn repricing on" },
  { value: "disable", label: "Turn repricing off" },
  { value: "pause", label: "Pause with a temporary price" },
  { value: "switch_by_age", label: "Strategy by inventory age" },
  { value: "set_limits", label: "Set min / max / MAP" },
  { value: "set_hyperdrive", label: "Priority repricing on or off" },
];

/**
 * A function rather than a constant, so that each new draft gets its own arrays and the user's
 * time zone at that moment.
 */
export const newWorkflowDraft = (): WorkflowBody => ({
  name: "",
  enabled: true,
  trigger: {
    type: "schedule",
    schedule: { kind: "daily", time_local: DEFAULT_RUN_TIME, timezone: localTimeZone(), weekdays: [] },
  },
  filters: { skus: [], asins: [], tags: [] },
  actions: [{ type: "enable" }],
});

/**
 * Picks the editable fields by name, so the id, the run times and other values of the record
 * aren't sent back in an update. A missing enabled flag becomes an explicit true.
 */
export const workflowBody = ({
  name,
  enabled = true,
  trigger,
  filters,
  actions,
}: Workflow): WorkflowBody => ({
  name,
  enabled,
  trigger,
  filters,
  actions,
});

/** The temporary prices and the max prices that the actions set. */
export function getPrices(actions: readonly WorkflowAction[]): number[] {
  // Converts to numbers because the caller takes their minimum. Actions without a price are
  // skipped, since an empty value would become 0 and look like an extremely low price. A min price
  // isn't collected.
  const prices: number[] = [];
  for (const action of actions) {
    if (action.type === "pause" && action.price) prices.push(Number(action.price));
    if (action.type === "set_limits" && action.max_price) prices.push(Number(action.max_price));
  }
  return prices;
}

export type TriggerKind = WorkflowSchedule["kind"] | "new_listing";

/**
 * Builds the trigger from scratch, so nothing from the previous kind lingers. Weekly starts with
 * Monday ([0]) and interval with 60 minutes, which gives these kinds a usable value at once. A
 * "once" trigger starts without a date.
 */
export const createTrigger = (kind: TriggerKind, timezone: string): WorkflowTrigger =>
  kind === "new_listing"
    ? { type: kind, schedule: null }
    : {
        type: "schedule",
        schedule: {
          kind,
          time_local: DEFAULT_RUN_TIME,
          timezone,
          weekdays: kind === "weekly" ? [0] : [],
          every_minutes: kind === "interval" ? 60 : null,
          at: null,
        },
      };

function scheduleTimeLabel({ time_local, timezone, time_utc }: WorkflowSchedule): string {
  // A local time counts only together with its zone: "09:00" in "UTC" reads "09:00 UTC". Otherwise
  // the older time_utc is used if there is one.
  if (time_local && timezone)
    return `${time_local} ${timezone === "UTC" ? timezone : formatZoneCity(timezone)}`;
  return time_utc ? `${time_utc} UTC` : "a set time";
}

export function triggerSummary({ type, schedule }: WorkflowTrigger): string {
  if (type === "new_listing") return "When a listing is imported";
  switch (schedule?.kind) {
    case "once":
      return `Once, ${schedule.at ? new Date(schedule.at).toLocaleString() : "at a set time"}`;
    case "interval":
      return schedule.every_minutes ? `Every ${schedule.every_minutes} minutes` : "At a set interval";
    case "daily":
      return `Daily at ${scheduleTimeLabel(schedule)}`;
    case "weekly":
      // Weekdays [0, 2] give "Weekly (Mon, Wed) at …".
      return `Weekly (${(schedule.weekdays ?? []).map((day) => WEEKDAY_NAMES[day]).join(", ")}) at ${scheduleTimeLabel(schedule)}`;
    // Also covers a trigger whose schedule is null.
    default:
      return "Schedule";
  }
}

export function actionSummary(
  action: WorkflowAction,
  getStrategyName: (id: string) => string,
  currency?: string | null,
): string {
  const { type } = action;
  switch (action.type) {
    case "assign_strategy":
      return `Assign “${getStrategyName(action.strategy_id ?? "")}”`;
    case "pause":
      return `Pause at ${repricerMoney(action.price, currency)} for ${action.minutes ?? "?"} min`;
    case "switch_by_age":
      return `Strategy by age (${action.buckets?.length ?? 0} steps)`;
    case "set_limits":
      return `Set limits ${repricerMoney(action.min_price, currency)} – ${repricerMoney(action.max_price, currency)}`;
    case "set_hyperdrive":
      return `Priority repricing ${action.value ? "on" : "off"}`;
    // Turning repricing on or off has no details to show, so the label from the action list is
    // enough. A type that isn't in the list gets a general label.
    default:
      return findOptionLabel(WORKFLOW_ACTION_TYPES, type) ?? repricerLabel(type);
  }
}

/**
 * Returns one message per inverted range, and an empty list when saving may go ahead. A price from
 * 2 to 1 gives "The price range is inverted: “from” is above “to”."
 */
export function getRangeErrors(filters: WorkflowFilters): string[] {
  const invertedRanges: string[] = [];
  if (isInverted(filters.price_min, filters.price_max)) invertedRanges.push("price");
  if (isInverted(filters.inventory_age_min, filters.inventory_age_max)) invertedRanges.push("inventory age");
  return invertedRanges.map((name) => `The ${name} range is inverted: “from” is above “to”.`);
}

export const formatRunCounts = ({ matched, changed }: Pick<WorkflowRun, "matched" | "changed">) =>
  `${formatInteger(matched)} matched, ${formatInteger(changed)} changed`;

/**
 * Changes are joined by commas, then the log lines follow after semicolons: changes "a" and "b"
 * with the log line "c" give "S1: a, b; c". The filter removes the empty string that join returns
 * when there are no changes, which would otherwise leave a stray separator.
 */
function formatLogEntry({ sku, changes, log }: WorkflowRun["log"][number]): string {
  const details = [changes.join(", "), ...log].filter(Boolean);
  return `${sku}: ${details.join("; ") || "no change"}`;
}

/**
 * Shows the first four entries at most, to keep a run short in the log.
 */
export const formatRunDetails = ({ log }: WorkflowRun) =>
  log.slice(0, 4).map(formatLogEntry).join(" · ") || "No listing changed";
