/*
 * Edits the ordered list of conditions in a rule strategy; other kinds get a short note instead.
 * The list comes from the shared config context, and a changed row travels back in two steps:
 * `setConfigPath` builds the new condition, then the rows control hands the whole next list to
 * `set("conditions", …)`. The fields inside a row therefore use paths relative to that condition,
 * such as "then.action", not paths from the root of the config.
 */
import type { StrategyCondition } from "#core/api/records/repricer-strategies.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { SelectControl, TextControl, TypedControl } from "../parts/controls.tsx";
import { FieldGroup, RowsControl } from "../parts/field-groups.tsx";
import { setConfigPath } from "../strategy-config.ts";
import { useConfig } from "./config-fields.tsx";
import { CONDITION_ACTIONS, CONDITION_CRITERIA, STRATEGY_TARGETS, useAdjustmentOptions } from "./options.ts";

const MAX_CONDITIONS = 20;
/** Created with `setConfigPath`, because the linter rejects an object literal with a `then` property. */
const NEW_CONDITION = setConfigPath<StrategyCondition>(
  { name: "", when: { only_seller: true } },
  "then.action",
  "max",
);
/**
 * "Any" stores null, which `strategyWarnings` counts as no criterion. "No" stores false, which
 * does count: a condition with `only_seller: false` asks for other sellers, so it isn't reported
 * as empty.
 */
const ANY_YES_NO_OPTIONS = [
  { value: null, label: "Any" },
  { value: true, label: "Yes" },
  { value: false, label: "No" },
];

export function StrategyConditionsEditor() {
  const { config, set } = useConfig();
  // A config without a list is edited as an empty one; nothing is written until a row changes.
  const conditions = config.conditions ?? [];
  if (config.kind !== "rule") return <p className="text-ink-2">Conditions are for rule strategies.</p>;
  return (
    <FieldGroup title="Conditions" help="Different behaviour in particular situations.">
      {conditions.length === 0 && (
        <p className="col-span-full text-ink-2">
          No conditions: the strategy's target applies in every situation.
        </p>
      )}
      <RowsControl
        value={conditions}
        onChange={(next) => set("conditions", next)}
        newRow={NEW_CONDITION}
        maxRows={MAX_CONDITIONS}
        addLabel="Add a condition"
        getRemoveLabel={(number) => `Remove condition ${number}`}
        boxed
      >
        {(condition, updateCondition, number) => (
          <ConditionFields
            condition={condition}
            number={number}
            set={(path, value) => updateCondition(setConfigPath(condition, path, value))}
          />
        )}
      </RowsControl>
      <p className="col-span-full text-ink-3 text-label">The first matching condition wins.</p>
    </FieldGroup>
  );
}

interface ConditionFieldsProps {
  condition: StrategyCondition;
  number: number;
  set: (path: string, value: unknown) => void;
}

function ConditionFields({ condition: { name, when, then }, number, set }: ConditionFieldsProps) {
  // A condition without a stored action is shown as "target", the same fallback that
  // `getConditionWarnings` uses, so the target fields below appear for it too.
  const action = then?.action ?? "target";
  const adjustments = useAdjustmentOptions();
  return (
    <>
      <TextControl
        label={`Condition ${number} name`}
        value={name}
        onChange={(text) => set("name", text)}
        className="col-span-full"
      />
      <div className="col-span-full grid grid-cols-4 items-end gap-3">
        {CONDITION_CRITERIA.map(({ key, label, kind }) => {
          // Built once for both control types. The value type is unknown because a criterion holds
          // either a number or a yes/no answer, and a missing criterion becomes null so that the
          // select shows "Any".
          const controlProps = {
            label,
            value: when?.[key] ?? null,
            // With the key "offer_count_gte" the path is "when.offer_count_gte", so the other
            // criteria of the condition stay as they are.
            onChange: (value: unknown) => set(`when.${key}`, value),
          };
          return kind === "number" ? (
            <TypedControl<unknown> key={key} inputMode="numeric" parse={toNumberOrNull} {...controlProps} />
          ) : (
            <SelectControl<unknown> key={key} options={ANY_YES_NO_OPTIONS} {...controlProps} />
          );
        })}
      </div>
      <SelectControl
        label="Then"
        options={CONDITION_ACTIONS}
        value={action}
        onChange={(next) => set("then.action", next)}
        className="col-span-2"
      />
      {action === "target" && (
        <>
          <SelectControl
            label="Target"
            options={STRATEGY_TARGETS}
            value={then?.target ?? "lowest"}
            onChange={(target) => set("then.target", target)}
            className="col-span-2"
          />
          <SelectControl
            label="Adjustment"
            options={adjustments}
            value={then?.adjustment?.mode ?? "match"}
            onChange={(mode) => set("then.adjustment", { mode, value: then?.adjustment?.value ?? "0.01" })}
            className="col-span-2"
          />
        </>
      )}
    </>
  );
}
