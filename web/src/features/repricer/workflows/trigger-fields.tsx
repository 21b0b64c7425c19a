/*
 * Renders the fields that decide when a workflow runs. The select mixes two levels of the data:
 * the schedule kinds and the "new_listing" trigger type, which has no schedule. Picking a kind
 * builds a fresh trigger, whereas the other fields change single values of the current schedule.
 * The parent owns the trigger and passes the time zone in which times are read and entered.
 */
import type { WorkflowSchedule, WorkflowTrigger } from "#core/api/records/repricer-workflows.ts";
import {
  CheckboxesControl,
  type Choice,
  SelectControl,
  TextControl,
  TypedControl,
} from "../parts/controls.tsx";
import { FieldGroup } from "../parts/field-groups.tsx";
import { toNumberOrZero } from "../parts/typed-text.ts";
import {
  DEFAULT_RUN_TIME,
  localInputToUtc,
  localTimeAsUtc,
  runsAtTimeOfDay,
  timeZoneLabel,
  utcToLocalInput,
} from "../time-zones.ts";
import { createTrigger, type TriggerKind, WEEKDAY_NAMES } from "./workflow-model.ts";

const TRIGGER_KINDS: Choice<TriggerKind>[] = [
  { value: "once", label: "Once" },
  { value: "interval", label: "Every N minutes" },
  { value: "daily", label: "Daily" },
  { value: "weekly", label: "Weekly" },
  { value: "new_listing", label: "When a listing is imported" },
];

/**
 * The value is the position in WEEKDAY_NAMES, so Monday is 0 and Sunday is 6. This differs from
 * getDay() in JavaScript, where Sunday is 0.
 */
const WEEKDAYS = WEEKDAY_NAMES.map((label, value) => ({ value, label }));

interface TriggerFieldsProps {
  trigger: WorkflowTrigger;
  /** The time zone in which times are shown and entered. */
  zone: string;
  onChange: (trigger: WorkflowTrigger) => void;
}

export function TriggerFields({ trigger, zone, onChange }: TriggerFieldsProps) {
  // Null here means "runs on import" and hides all the schedule fields. A scheduled trigger that
  // lacks its schedule is shown as a daily one, so that the fields have something to edit.
  const schedule = trigger.type === "new_listing" ? null : (trigger.schedule ?? { kind: "daily" });
  // Merges changes into the current schedule and does nothing for an import trigger. A new time of
  // day is passed together with its zone and a null time_utc, so that the schedule doesn't hold
  // two competing times.
  const updateSchedule = (changes: Partial<WorkflowSchedule>) =>
    schedule && onChange({ ...trigger, schedule: { ...schedule, ...changes } });
  // The default is for a missing time. An empty string stays empty, and the UTC hint is then left
  // out.
  const time = schedule?.time_local ?? DEFAULT_RUN_TIME;
  return (
    <FieldGroup name="Trigger" title="When">
      <SelectControl<TriggerKind>
        label="Trigger"
        hint={
          !schedule &&
          "Offers you create in Seller Central are included once “Add stored listings” has imported them"
        }
        options={TRIGGER_KINDS}
        value={schedule?.kind ?? "new_listing"}
        onChange={(kind) => onChange(createTrigger(kind, zone))}
      />
      {schedule?.kind === "once" && (
        <TypedControl<string | null>
          label={`At (${timeZoneLabel(zone)})`}
          type="datetime-local"
          parse={(text) => localInputToUtc(text, zone)}
          format={(at) => utcToLocalInput(at, zone)}
          value={schedule.at ?? null}
          onChange={(at) => updateSchedule({ at })}
        />
      )}
      {schedule?.kind === "interval" && (
        <TypedControl
          label="Every (minutes)"
          hint="At least 15"
          inputMode="numeric"
          parse={toNumberOrZero}
          value={schedule.every_minutes ?? 0}
          onChange={(every_minutes) => updateSchedule({ every_minutes })}
        />
      )}
      {schedule && runsAtTimeOfDay(schedule) && (
        <TextControl
          label={`Time (${timeZoneLabel(zone)})`}
          type="time"
          hint={time && `= ${localTimeAsUtc(time, zone)} today`}
          value={time}
          onChange={(time_local) => updateSchedule({ time_local, timezone: zone, time_utc: null })}
        />
      )}
      {schedule?.kind === "weekly" && (
        <CheckboxesControl
          label="Weekdays"
          options={WEEKDAYS}
          value={schedule.weekdays ?? []}
          onChange={(days) => updateSchedule({ weekdays: days.toSorted((a, b) => a - b) })}
        />
      )}
    </FieldGroup>
  );
}
