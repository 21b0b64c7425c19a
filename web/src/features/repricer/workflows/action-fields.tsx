/*
 * Edits the ordered list of actions that a workflow runs. `ActionFields` draws one row per action
 * with a type select, and `ActionTypeFields` adds the inputs which that type needs. Nothing is
 * stored here: each edit builds a new action, and the changed list goes up through `onChange`.
 */
import type { WorkflowAction } from "#core/api/records/repricer-workflows.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { SelectControl, StrategySelect, SwitchControl, TypedControl } from "../parts/controls.tsx";
import { FieldGroup, RowsControl } from "../parts/field-groups.tsx";
import { SendingNote } from "../parts/notices.tsx";
import { useRepricerStrategies } from "../parts/queries.ts";
import { toNumberOrText, toNumberOrZero } from "../parts/typed-text.ts";
import { WORKFLOW_ACTION_TYPES } from "./workflow-model.ts";

const MAX_ACTIONS = 20;

/**
 * Pairs each limit's field name in the action with its label; the order is the order on screen.
 */
const LIMITS = [
  ["min_price", "Min"],
  ["max_price", "Max"],
  ["map_price", "MAP"],
] as const;

/**
 * Choosing another type starts a new action, so inputs of the old type, such as a price, don't
 * linger in it. `set_hyperdrive` starts with `value: true`, because its switch would otherwise
 * show as off.
 */
export const ActionFields = ({
  actions,
  onChange,
}: {
  /**
   * The order matters, as the actions are presented as running from first to last.
   */
  actions: WorkflowAction[];
  onChange: (actions: WorkflowAction[]) => void;
}) => (
  <FieldGroup name="Actions" title="Then (in order)">
    <RowsControl<WorkflowAction>
      value={actions}
      onChange={onChange}
      newRow={{ type: "enable" }}
      minRows={1}
      maxRows={MAX_ACTIONS}
      addLabel="Add an action"
      getRemoveLabel={(number) => `Remove action ${number}`}
      boxed
    >
      {(action, updateAction, number) => (
        <>
          <SelectControl
            label={`Action ${number}`}
            options={WORKFLOW_ACTION_TYPES}
            value={action.type}
            onChange={(type) => updateAction(type === "set_hyperdrive" ? { type, value: true } : { type })}
          />
          <ActionTypeFields action={action} onChange={updateAction} />
        </>
      )}
    </RowsControl>
    <p className="col-span-full text-ink-3 text-label">
      Actions change repricer settings with the same checks as your own edits (plan limits included). Prices
      then follow the strategy. <SendingNote />
    </p>
  </FieldGroup>
);

/**
 * The switch on `type` also narrows the action, so each case can reach its own fields. Each
 * control spreads the current action and replaces one field, which keeps the others.
 */
function ActionTypeFields({
  action,
  onChange,
}: {
  action: WorkflowAction;
  onChange: (action: WorkflowAction) => void;
}) {
  // Read before the switch because hooks must run in the same order on each render, although just
  // two of the cases use the list.
  const strategies = useRepricerStrategies("amazon").data;
  switch (action.type) {
    case "assign_strategy":
      return (
        <StrategySelect
          strategies={strategies}
          value={action.strategy_id}
          onChange={(strategy_id) => onChange({ ...action, strategy_id })}
        />
      );
    // Price and minutes may both be absent, and are then passed to their fields as null.
    case "pause":
      return (
        <>
          <TypedControl
            label="Temporary price"
            inputMode="decimal"
            parse={blankToNull}
            value={action.price ?? null}
            onChange={(price) => onChange({ ...action, price })}
            className="col-start-1 col-end-4"
          />
          <TypedControl
            label="For (minutes)"
            hint="Then the previous strategy and state return"
            inputMode="numeric"
            parse={toNumberOrText}
            value={action.minutes ?? null}
            onChange={(minutes) => onChange({ ...action, minutes })}
          />
        </>
      );
    case "set_limits":
      // The computed key writes one limit and leaves the other two alone. Changing "Max" on an
      // action with a `min_price` of "5" keeps that "5".
      return LIMITS.map(([name, label]) => (
        <TypedControl
          key={name}
          label={label}
          inputMode="decimal"
          parse={blankToNull}
          value={action[name] ?? null}
          onChange={(limit) => onChange({ ...action, [name]: limit })}
          className="col-span-1"
        />
      ));
    case "set_hyperdrive":
      // Anything but true, including a missing value, shows as off.
      return (
        <SwitchControl
          name="Priority repricing"
          label={`Priority repricing ${action.value ? "on" : "off"}`}
          value={action.value === true}
          onChange={(value) => onChange({ ...action, value })}
          className="h-field content-center self-end"
        />
      );
    case "switch_by_age":
      // An action that has just been given this type has no `buckets` yet, so the rows start from
      // an empty list. A step edit replaces its own row, and the whole list is then written back
      // to the action. New steps begin at 90 days.
      return (
        <RowsControl
          value={action.buckets ?? []}
          onChange={(buckets) => onChange({ ...action, buckets })}
          newRow={{ min_days: 90, strategy_id: "" }}
          addLabel="Add an age step"
          getRemoveLabel={() => "Remove this age step"}
        >
          {(step, updateStep) => (
            <>
              <TypedControl
                label="From age (days)"
                inputMode="numeric"
                parse={toNumberOrZero}
                value={step.min_days}
                onChange={(min_days) => updateStep({ ...step, min_days })}
              />
              <StrategySelect
                strategies={strategies}
                value={step.strategy_id}
                onChange={(strategy_id) => updateStep({ ...step, strategy_id })}
              />
            </>
          )}
        </RowsControl>
      );
    // Types without settings, such as `enable`, show just the type select.
    default:
      return null;
  }
}
