/*
 * Provides the controls for changing many selected listings at once and the note that explains the
 * chosen action and its result. The picker holds the typed values and builds the request, but the
 * parent owns the selected action, the selection and the sending. One table of actions supplies
 * the options, the help texts and the type of the action, so the picker and the note can't
 * disagree about them.
 */
import { useState } from "react";
import type {
  RepricerBulkRequest,
  RepricerBulkResult,
  RepricerListingRow,
} from "#core/api/records/repricer.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { SelectControl, StrategySelect, TextControl } from "../parts/controls.tsx";
import { SendingNote } from "../parts/notices.tsx";
import { useRepricerStrategies } from "../parts/queries.ts";

/**
 * Keep `as const`: `BulkAction` is derived from these literal values, and without it the type
 * would widen to string. A new action that takes a value also needs an input, a request field and,
 * if the value is required, a check in `isIncomplete`.
 */
const REPRICER_BULK_ACTIONS = [
  {
    value: "assign_strategy",
    label: "Assign strategy",
    help: "Use one strategy for every selected listing.",
  },
  { value: "enable", label: "Turn repricing on", help: "Each selected listing follows its own strategy." },
  { value: "disable", label: "Turn repricing off", help: "Prices stay as they are." },
  {
    value: "set_limits",
    label: "Set min / max",
    help: "The same min, max and MAP for every selected listing.",
  },
  {
    value: "hyperdrive_on",
    label: "Priority repricing on",
    help: "Prioritise these listings (plan limits apply).",
  },
  { value: "hyperdrive_off", label: "Priority repricing off", help: "Back to event-driven repricing." },
  { value: "add_note", label: "Set note", help: "Replace the note of every selected listing." },
] as const;

export type BulkAction = (typeof REPRICER_BULK_ACTIONS)[number]["value"];

/**
 * Limits only the list of reasons; the count above it still comes from `result.failed`. With 20
 * failures, the note says 20 not changed and lists 8.
 */
const MAX_LISTED_FAILURES = 8;

interface PickerProps {
  ids: ReadonlySet<string>;
  action: BulkAction;
  onAction: (action: BulkAction) => void;
  pending: boolean;
  onApply: (request: RepricerBulkRequest) => void;
}

export function RepricerBulkActionPicker({ ids, action, onAction, pending, onApply }: PickerProps) {
  const strategies = useRepricerStrategies().data;
  // One object holds the inputs of all actions, so typed text survives switching to another action
  // and back. The capitalised keys double as the labels and placeholders of the limit fields.
  const [inputs, setInputs] = useState({ strategy: "", Min: "", Max: "", MAP: "", Note: "" });
  const getInputProps = (name: keyof typeof inputs) => ({
    hideLabel: true,
    value: inputs[name],
    onChange: (text: string) => setInputs({ ...inputs, [name]: text }),
  });
  // Gives null unless the action uses this field and its text isn't empty. If "12.00" was typed as
  // Min and the action is then changed to add_note, `min_price` becomes null, so leftovers of
  // another action are never sent.
  const getValueFor = (requiredAction: BulkAction, text: string) =>
    (action === requiredAction && text) || null;
  const request: RepricerBulkRequest = {
    settings_ids: [...ids],
    action,
    strategy_id: getValueFor("assign_strategy", inputs.strategy),
    min_price: getValueFor("set_limits", inputs.Min),
    max_price: getValueFor("set_limits", inputs.Max),
    map_price: getValueFor("set_limits", inputs.MAP),
    note: getValueFor("add_note", inputs.Note),
  };
  // Limits need at least one of the three fields, and the ones left empty go out as null. An empty
  // note doesn't block the button: add_note then sends a null note.
  const isIncomplete =
    (action === "assign_strategy" && !inputs.strategy) ||
    (action === "set_limits" && !(inputs.Min || inputs.Max || inputs.MAP));

  return (
    <div className="flex flex-wrap items-center gap-2 px-1 [&_:is(input,select)]:h-7">
      <SelectControl
        label="Action"
        hideLabel
        options={REPRICER_BULK_ACTIONS}
        value={action}
        onChange={onAction}
        className="w-48"
      />
      {action === "assign_strategy" && (
        <StrategySelect strategies={strategies} {...getInputProps("strategy")} className="w-52" />
      )}
      {action === "set_limits" &&
        (["Min", "Max", "MAP"] as const).map((name) => (
          <TextControl
            key={name}
            label={name}
            placeholder={name}
            inputMode="decimal"
            {...getInputProps(name)}
            className="w-20"
          />
        ))}
      {action === "add_note" && (
        <TextControl label="Note" placeholder="Note" {...getInputProps("Note")} className="w-60" />
      )}
      <Button
        variant="primary"
        size="sm"
        loading={pending}
        disabled={pending || isIncomplete}
        onClick={() => onApply(request)}
      >
        Apply to {ids.size}
      </Button>
    </div>
  );
}

/** Shows a result such as "12 updated · 3 not changed". */
export const ResultCounts = ({
  ok,
  failed,
  failedLabel,
}: {
  ok: number;
  failed: number;
  failedLabel: string;
}) => (
  <>
    <span className="text-positive">{ok} updated</span>
    {failed > 0 && <span className="text-negative">{` · ${failed} ${failedLabel}`}</span>}
  </>
);

interface NoteProps {
  action: BulkAction;
  /**
   * The rows that the warnings are counted over; the picker's button counts `ids` instead.
   */
  rows: readonly RepricerListingRow[];
  result?: RepricerBulkResult;
}

interface BulkWarning {
  /**
   * Called twice for each warning: first to decide whether to show it at all, then to count the
   * rows it applies to.
   */
  isAffected: (row: RepricerListingRow) => boolean;
  /** Follows the number of affected listings. */
  message: string;
}

/**
 * The warnings are independent, so a manual row without a strategy counts in both. They are shown
 * only for the enable action.
 */
const ENABLE_WARNINGS: BulkWarning[] = [
  {
    // Checks for null alone, so a limit of zero would count as set.
    isAffected: ({ strategy_name, min_price, max_price }) =>
      strategy_name === null || min_price === null || max_price === null,
    message: "won't be repriced yet: a listing needs a strategy, a min and a max.",
  },
  { isAffected: ({ mode }) => mode === "manual", message: "will no longer have a fixed price." },
];

/**
 * The help text and the result can show together. Failures are listed in the order of the results,
 * and a row without a SKU still gets its error shown.
 */
export const RepricerBulkNote = ({ action, rows, result }: NoteProps) => (
  <>
    <p>
      {REPRICER_BULK_ACTIONS.find(({ value }) => value === action)?.help} <SendingNote />
    </p>
    {action === "enable" &&
      ENABLE_WARNINGS.filter(({ isAffected }) => rows.some(isAffected)).map(({ isAffected, message }) => (
        <p key={message} className="text-warning">
          {formatInteger(rows.filter(isAffected).length)} of {formatInteger(rows.length)} {message}
        </p>
      ))}
    {result && (
      <div role="status" className="mt-1">
        <ResultCounts ok={result.ok} failed={result.failed} failedLabel="not changed" />
        <ul className="text-ink-2">
          {result.results
            .filter(({ ok }) => !ok)
            .slice(0, MAX_LISTED_FAILURES)
            .map(({ settings_id, sku, error }) => (
              <li key={settings_id}>
                {sku ?? "Unknown SKU"}: {error}
              </li>
            ))}
        </ul>
      </div>
    )}
  </>
);
