/*
 * Shows the choice of strategy kind and, below it, the settings that belong to the chosen kind.
 * Choosing a kind writes just the `kind` setting through the shared config, and the next render
 * swaps the group of fields. The settings of the kind that was left stay in the config, so
 * switching back shows them again. The rule kind has no group here. Read-only mode comes from a
 * context rather than from props.
 */
import { use, useId } from "react";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { RadioGroup, RadioGroupItem } from "#ui/controls/radio-group.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { ReadOnlyContext, TextControl, TypedControl } from "../parts/controls.tsx";
import { FieldGroup, RowsControl } from "../parts/field-groups.tsx";
import { toNumberOrZero } from "../parts/typed-text.ts";
import { REPRICER_NOTES } from "../parts/vocabulary.ts";
import { ConfigNumberField, ConfigSwitchField, useConfig } from "./config-fields.tsx";
import { STRATEGY_KINDS } from "./options.ts";
import { describeAggressiveness, getAggressiveness } from "./plain-words.ts";

/** Lets the user choose the kind of strategy, and shows the settings that only this kind has. */
export function KindFields({ channel }: { channel: RepricerChannel }) {
  // `set` receives the stored value of the kind, such as "maven", while the user sees its label,
  // "Profit optimiser".
  const { config, set } = useConfig();
  // One generated id serves as the base for the group's heading and its radio buttons, for example
  // `${id}-rule`, so labels stay linked to their own buttons even if the form is rendered twice.
  const id = useId();
  return (
    <>
      <RadioGroup
        aria-labelledby={id}
        value={config.kind}
        onValueChange={(kind) => set("kind", kind)}
        disabled={use(ReadOnlyContext)}
        className="grid-cols-3 gap-x-2 gap-y-1.5"
      >
        <p id={id} className="col-span-full font-medium text-ink-2 text-label">
          Kind of strategy
        </p>
        {STRATEGY_KINDS.map(({ value, label, help }) => {
          // The option stays visible but disabled, and its help text is replaced by the reason.
          // This blocks a new choice and doesn't change a config that already has this kind.
          const isUnavailable = value === "maven" && channel === "walmart";
          return (
            <label
              key={value}
              htmlFor={`${id}-${value}`}
              className="grid cursor-pointer grid-cols-[auto_minmax(0,1fr)] content-start items-center gap-x-2 gap-y-1 rounded-card p-3 inset-ring inset-ring-line-2 transition-colors hover:bg-hover has-disabled:cursor-not-allowed has-disabled:opacity-60 has-aria-checked:inset-ring-accent"
            >
              <RadioGroupItem id={`${id}-${value}`} value={value} disabled={isUnavailable} />
              <span className="font-medium">{label}</span>
              <span className="col-span-full text-ink-2 text-label">
                {isUnavailable ? "Not on Walmart: Walmart provides no Buy Box win history." : help}
              </span>
            </label>
          );
        })}
      </RadioGroup>
      {config.kind === "maven" && <OptimiserFields />}
      {config.kind === "liquidation" && <LiquidationFields />}
    </>
  );
}

/**
 * The slider and its label both go through `getAggressiveness`, so a config without a stored value
 * shows 50 in both places and the input always has a number to control it. Nothing is stored until
 * the user moves the slider. It moves in steps of 5, and `valueAsNumber` stores a number rather
 * than the input's text.
 */
function OptimiserFields() {
  const { config, set } = useConfig();
  const id = useId();
  return (
    <FieldGroup title="Profit optimiser" help={REPRICER_NOTES.maven}>
      <FormField
        htmlFor={id}
        label={`Aggressiveness: ${describeAggressiveness(config)}`}
        className="col-span-full"
      >
        <input
          id={id}
          type="range"
          min={0}
          max={100}
          step={5}
          disabled={use(ReadOnlyContext)}
          value={getAggressiveness(config)}
          onChange={({ target }) => set("maven.aggressiveness", target.valueAsNumber)}
          className="accent-accent"
        />
      </FormField>
      <ConfigSwitchField
        label="Yo-yo price tests"
        hint="Raise while holding the Buy Box; a loss reverts."
        path="maven.yo_yo"
      />
      <ConfigNumberField label="Test step %" path="maven.yo_yo_step_pct" />
      <ConfigNumberField label="Test interval (minutes)" path="maven.yo_yo_interval_minutes" integer />
      <ConfigSwitchField label="Back off in a price war" path="maven.price_war_backoff" />
      <ConfigSwitchField
        label="Automatic max"
        hint="From list price, 90-day Buy Box high and competitors."
        path="maven.auto_max"
      />
      <ConfigNumberField label="Automatic max headroom %" path="maven.auto_max_headroom_pct" />
      <ConfigNumberField
        label="Demand elasticity"
        hint="0–5; 1 = sales fall in proportion to price"
        path="maven.demand_elasticity"
      />
    </FieldGroup>
  );
}

/**
 * Edits the schedule as a list of steps, where a higher position is closer to min: 0% is max and
 * 100% is min. A new step starts at 90 days and 100%, which means min from that age. The days may
 * be held as a number or as text and are parsed on input, while the position stays text. Each edit
 * copies the step with one property replaced, so the other property survives.
 */
function LiquidationFields() {
  // `set` replaces the whole schedule, since a path can't point at a single step. A config without
  // a schedule is shown as an empty list.
  const { config, set } = useConfig();
  return (
    <FieldGroup title="Liquidation" help="Position between max (0%) and min (100%) by inventory age.">
      <RowsControl<{ after_days: number | string; position_pct: string }>
        value={config.liquidation.schedule ?? []}
        onChange={(steps) => set("liquidation.schedule", steps)}
        newRow={{ after_days: 90, position_pct: "100" }}
        addLabel="Add a step"
        getRemoveLabel={(number) => `Remove step ${number}`}
      >
        {(step, updateStep) => (
          <>
            <TypedControl
              label="After days"
              inputMode="numeric"
              parse={toNumberOrZero}
              value={step.after_days}
              onChange={(after_days) => updateStep({ ...step, after_days })}
            />
            <TextControl
              label="Position %"
              inputMode="decimal"
              value={step.position_pct}
              onChange={(position_pct) => updateStep({ ...step, position_pct })}
            />
          </>
        )}
      </RowsControl>
      <ConfigNumberField label="Max drop per change %" path="liquidation.step_pct" />
      <ConfigSwitchField label="Also beat cheaper competitors" path="liquidation.beat_competitors" />
    </FieldGroup>
  );
}
