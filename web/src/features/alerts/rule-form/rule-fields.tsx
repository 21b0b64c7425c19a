/*
 * Renders two parts of the alert rule form: the condition with its value, and the channels to
 * notify. Both read the shared state from useAlertRuleForm, so a new condition type also changes
 * which channels are offered. Field values live in the form object inside that state.
 */
import { useId } from "react";
import { alertMetricPlane } from "#core/api/plane.ts";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { SelectField } from "#ui/form/choice-fields.tsx";
import { FieldNote, FormField } from "#ui/form/form-field.tsx";
import { NumberField } from "#ui/form/text-fields.tsx";
import { useField } from "#ui/form/use-field.ts";
import {
  ALERT_CHANNEL_LABELS,
  ALERT_CHANNELS,
  ALERT_OPERATOR_HELP,
  ALERT_OPERATOR_LABELS,
  ALERT_OPERATORS,
  alertChannelsForMetric,
  alertConditionGroups,
} from "../alert-conditions.ts";
import { DiscordMissingNote } from "./discord-missing-note.tsx";
import { getValueHint } from "./rule-choices.ts";
import type { AlertRuleFormState } from "./use-alert-rule-form.ts";

const OPERATOR_OPTIONS = ALERT_OPERATORS.map((value) => ({ value, label: ALERT_OPERATOR_LABELS[value] }));

/**
 * The select holds a type key and not a metric, and setTypeKey handles the change. Types without a
 * value to compare show their hint in place of the two fields. With the operator "changed", the
 * value field stays visible but disabled, and getValueHint explains why.
 */
export function ConditionFields({ state }: { state: AlertRuleFormState }) {
  const { form, type, operator, unavailableReason } = state;
  const id = useId();
  return (
    <>
      <FormField
        label="What to watch"
        htmlFor={id}
        hint={unavailableReason ? `Not available: ${unavailableReason}.` : type.help}
      >
        <NativeSelect id={id} value={type.key} onChange={({ target }) => state.setTypeKey(target.value)}>
          {alertConditionGroups(state.keepaAvailable).map(({ label, types }) => (
            <optgroup key={label} label={label}>
              {types.map((conditionType) => {
                // A type with a reason can't be picked, but it stays in the list with the reason
                // in its label. A reason of undefined means that it is available.
                const { reason } = state.getChoice(conditionType);
                return (
                  <option key={conditionType.key} value={conditionType.key} disabled={reason !== undefined}>
                    {reason ? `${conditionType.label} (${reason})` : conditionType.label}
                  </option>
                );
              })}
            </optgroup>
          ))}
        </NativeSelect>
      </FormField>
      {state.hasValue ? (
        <div className="grid grid-cols-2 items-start gap-3">
          <SelectField
            form={form}
            name="operator"
            label="Condition"
            options={OPERATOR_OPTIONS}
            hint={ALERT_OPERATOR_HELP[operator]}
          />
          <NumberField
            form={form}
            name="threshold"
            label="Value"
            hint={getValueHint(type, operator)}
            disabled={operator === "changed"}
          />
        </div>
      ) : (
        <p className="text-copy text-ink-2">{type.hint}</p>
      )}
    </>
  );
}

/**
 * The keys are data planes, looked up with the plane of the chosen metric.
 */
const CHANNEL_NOTES = {
  keepa: "Keepa alerts notify in the app and by email.",
  amazon: "Discord needs a webhook on the Integrations page.",
};

/**
 * The compact form leaves out the general channel note, but still shows the warning about a
 * missing Discord connection.
 */
export function ChannelsField({ state, compact }: { state: AlertRuleFormState; compact: boolean }) {
  const { form, metric, isDiscordMissing } = state;
  const { value, onChange, fieldProps, controlProps } = useField({
    form,
    name: "channels",
    label: "Notify me by",
  });
  // Each toggle rebuilds the value by filtering ALERT_CHANNELS, so the channels keep that order
  // however they were ticked, and none appears twice. The form's ref goes to the first checkbox,
  // which gives the whole group one element to focus.
  return (
    <fieldset aria-describedby={controlProps["aria-describedby"]} className="grid gap-1.5">
      <legend className="mb-1.5 font-medium text-ink-2 text-label">{fieldProps.label}</legend>
      <div className="flex flex-wrap gap-x-5 gap-y-2 aura:gap-x-2">
        {alertChannelsForMetric(metric).map((channel, index) => (
          <label
            key={channel}
            htmlFor={`${controlProps.id}-${channel}`}
            className="flex cursor-pointer items-center gap-2 text-copy text-ink aura:h-8 aura:rounded-pill aura:bg-well aura:pr-3.5 aura:pl-2.5 aura:has-data-[state=checked]:bg-accent-soft"
          >
            <Checkbox
              id={`${controlProps.id}-${channel}`}
              ref={index === 0 ? controlProps.ref : undefined}
              checked={value.includes(channel)}
              onCheckedChange={(isOn) =>
                onChange(ALERT_CHANNELS.filter((it) => (it === channel ? isOn : value.includes(it))))
              }
            />
            {ALERT_CHANNEL_LABELS[channel]}
          </label>
        ))}
      </div>
      <FieldNote id={controlProps["aria-describedby"]} error={fieldProps.error} />
      {isDiscordMissing ? (
        <DiscordMissingNote />
      ) : (
        !compact && <FieldNote hint={CHANNEL_NOTES[alertMetricPlane(metric)]} />
      )}
    </fieldset>
  );
}
