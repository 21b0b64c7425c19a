/*
 * Shows how the profit changes under different prices, costs and fees, and lets the user add and
 * remove scenarios. The rows come from the last response of a calculation that the parent runs,
 * while the user's own scenarios are a list that the parent owns. Adding or removing one passes a
 * new list to onCustomChange, and the table changes only when a later response arrives. Only the
 * half-typed new scenario is kept here, in NewScenarioForm. Until there are rows, a placeholder
 * explains why.
 */
import { Plus, X } from "lucide-react";
import { type KeyboardEvent, type RefObject, useId, useRef, useState } from "react";
import type { ScenarioCalcRequest, ScenarioRow, WhatIfScenario } from "#core/api/records/profit.ts";
import { formatCurrency, formatPercent } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MetricValue, signTone } from "#ui/money/metric.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { NoMaxCostMark } from "#ui/product/max-cost.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";
import { scenarioMaxCostState } from "../max-cost.ts";
import { addScenario, isCompleteScenario, isScenarioChange, removeScenario } from "../what-if-scenarios.ts";
import { GREY_WHEN_OUTDATED, hasOutdatedResult, StatusLine } from "./status-line.tsx";
import type { Calculation } from "./use-calculation.ts";
import type { FormState } from "./use-calculator.ts";

interface ScenariosPanelProps {
  calculation: Calculation<ScenarioCalcRequest, ScenarioRow[]>;
  form: FormState;
  /**
   * The user's own scenarios only. The rows of the response contain others too.
   */
  customScenarios: readonly WhatIfScenario[];
  /**
   * Receives the complete new list, not just the added or removed scenario.
   */
  onCustomChange: (custom: WhatIfScenario[]) => void;
}

const TABLE_PROPS = byLayout({ resizableColumns: true }, { resizableColumns: false });

export function ScenariosPanel({ calculation, form, customScenarios, onCustomChange }: ScenariosPanelProps) {
  // Shared with NewScenarioForm, because both the remove buttons here and the form's own add step
  // move the focus to the name field.
  const nameField = useRef<HTMLInputElement>(null);
  // The last response stays in use while a new calculation runs, so the table doesn't vanish on
  // each keystroke.
  const rows = calculation.lastResponse?.data ?? [];
  const description =
    "How profit holds up if the price, your cost or Amazon's fees move. Estimates from your inputs.";
  // The form for new scenarios is part of the table, so it can't be used before the first rows
  // arrive.
  if (rows.length === 0) {
    return (
      <Panel title="What if things change?" description={description}>
        <ScenariosPlaceholder calculation={calculation} form={form} />
      </Panel>
    );
  }
  // The first row is marked as current purely by its position, so the response has to list the
  // base case first. A row gets a remove button if its label matches one of the custom scenarios.
  // A row with an error replaces its six figures with one cell spanning six columns. The outdated
  // attribute becomes undefined rather than false, because React would write a false data
  // attribute out as the text "false".
  return (
    <Panel
      title="What if things change?"
      description={description}
      actions={
        <span className="text-ink-3 text-label">
          <StatusLine role="status" calculation={calculation} form={form} />
        </span>
      }
      flush
      data-outdated={hasOutdatedResult(calculation, form) || undefined}
      className={`overflow-clip ${GREY_WHEN_OUTDATED}`}
    >
      <Table aria-label="What-if scenarios" {...TABLE_PROPS}>
        <TableCaption className="sr-only">What-if scenarios</TableCaption>
        <TableHeader>
          <TableRow>
            <TableHead>Scenario</TableHead>
            <TableHead numeric>Sale price</TableHead>
            <TableHead numeric>Cost</TableHead>
            <TableHead numeric>Profit</TableHead>
            <TableHead numeric>ROI</TableHead>
            <TableHead numeric>Margin</TableHead>
            <TableHead numeric>Max cost</TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {rows.map((row, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two scenarios may have the same name
            <TableRow key={index} data-state={index === 0 ? "selected" : undefined}>
              <TableCell>
                <span className="flex items-center gap-2">
                  <span className={index === 0 ? "font-semibold" : undefined}>{row.label}</span>
                  {index === 0 && <Badge>Current</Badge>}
                  {customScenarios.some(({ label }) => label === row.label) && (
                    <Button
                      variant="ghost"
                      size="icon-xs"
                      aria-label={`Remove scenario ${row.label}`}
                      onClick={() => {
                        // The label is the identity of a scenario here, both for showing the
                        // button and for removing the entry.
                        onCustomChange(removeScenario(customScenarios, row.label));
                        // The clicked button disappears together with its row. Without this,
                        // keyboard users would lose their place once the focused element is gone.
                        nameField.current?.focus();
                      }}
                    >
                      <X aria-hidden="true" />
                    </Button>
                  )}
                </span>
              </TableCell>
              {row.error ? (
                <TableCell colSpan={6} className="text-negative">
                  {row.error}
                </TableCell>
              ) : (
                <ScenarioFigures row={row} />
              )}
            </TableRow>
          ))}
        </TableBody>
        <NewScenarioForm
          nameField={nameField}
          onAdd={(newScenario) => onCustomChange(addScenario(customScenarios, newScenario))}
        />
      </Table>
    </Panel>
  );
}

/**
 * Rendered only when there are no rows. The order of the checks matters: an idle form comes first,
 * then the first load, then a first failure. What remains is mainly a response with an empty list.
 */
function ScenariosPlaceholder({
  calculation: { lastResponse, isFetching, error, retry },
  form,
}: Pick<ScenariosPanelProps, "calculation" | "form">) {
  if (form.isIdle) {
    return (
      <EmptyState title="No scenarios yet">
        Once there's a sale price, six scenarios appear here: the base case, the price 10% and 20% lower, 10%
        higher, your cost 10% higher and Amazon's fees 10% higher. Add your own below them.
      </EmptyState>
    );
  }
  // Tested before the error, so a retry shows the skeleton even if the old error is still set.
  if (!lastResponse && isFetching) return <TableSkeleton rows={4} />;
  if (!lastResponse && error) return <ErrorState dataName="the scenarios" error={error} onRetry={retry} />;
  return (
    <EmptyState title="No scenarios yet">
      Enter a sale price and fees above to see how profit changes when the price, your cost or fees move.
    </EmptyState>
  );
}

/**
 * Returns six cells without a wrapper, in the order of the table header after the scenario name.
 * The number has to match the colSpan of the error cell. Only profit and ROI are coloured by their
 * sign.
 */
const ScenarioFigures = ({ row }: { row: ScenarioRow }) => (
  <>
    <TableCell numeric>
      <MetricValue value={formatCurrency(row.sale_price)} />
    </TableCell>
    <TableCell numeric>
      <MetricValue value={formatCurrency(row.acquisition_cost)} />
    </TableCell>
    <TableCell numeric>
      <MetricValue value={formatCurrency(row.net_profit)} tone={signTone(row.net_profit)} />
    </TableCell>
    <TableCell numeric>
      <MetricValue value={formatPercent(row.roi_pct)} tone={signTone(row.roi_pct)} />
    </TableCell>
    <TableCell numeric>
      <MetricValue value={formatPercent(row.margin_pct)} />
    </TableCell>
    <TableCell numeric>
      {formatCurrency(row.max_cost) ?? <NoMaxCostMark d={scenarioMaxCostState(row)} short />}
    </TableCell>
  </>
);

/**
 * Both the starting state and the value after a reset. It can be shared because edits spread it
 * into a new object and don't change it.
 */
const EMPTY_SCENARIO: WhatIfScenario = {
  label: "",
  price_change_pct: "",
  cost_change_pct: "",
  fee_change_pct: "",
};

interface NewScenarioProps {
  /** Gets the focus after a scenario is added or removed. */
  nameField: RefObject<HTMLInputElement | null>;
  /**
   * Called only with a scenario that passed isCompleteScenario.
   */
  onAdd: (newScenario: WhatIfScenario) => void;
}

/**
 * Holds the draft until it is complete, then hands it to onAdd and starts over. The changes are
 * kept as text, so unfinished input such as a lone minus sign can stay in a field while the user
 * types.
 */
function NewScenarioForm({ nameField, onAdd }: NewScenarioProps) {
  const id = useId();
  const [newScenario, setNewScenario] = useState(EMPTY_SCENARIO);
  const canAdd = isCompleteScenario(newScenario);
  function add() {
    // The disabled button doesn't cover the Enter key, which calls this function directly from the
    // inputs.
    if (!canAdd) return;
    onAdd(newScenario);
    setNewScenario(EMPTY_SCENARIO);
    // Puts the user back at the first field, ready to type the next scenario.
    nameField.current?.focus();
  }
  // The inputs have no form element around them here, so Enter wouldn't submit anything by itself.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Enter") add();
  };
  // A function that returns an element, not a component. A component defined in here would be a
  // new type on each render, so React would remount the input and the focus would be lost after
  // each character.
  const renderChangeInput = (field: Exclude<keyof WhatIfScenario, "label">, label: string) => (
    <ScenarioChangeInput
      label={label}
      value={newScenario[field]}
      onChange={(value) => setNewScenario({ ...newScenario, [field]: value })}
      onKeyDown={onKeyDown}
    />
  );
  // The form sits in the table footer in a single cell. Its colSpan has to equal the number of
  // header columns, which is seven.
  return (
    <TableFooter>
      <TableRow>
        <td colSpan={7} className="p-panel">
          <div className="flex flex-wrap items-end gap-3 font-normal">
            <FormField label="Add your own scenario" htmlFor={id} className="min-w-48 flex-1">
              <Input
                ref={nameField}
                id={id}
                value={newScenario.label}
                maxLength={60}
                placeholder="Q4 price dip"
                autoComplete="off"
                onChange={(event) => setNewScenario({ ...newScenario, label: event.target.value })}
                onKeyDown={onKeyDown}
              />
            </FormField>
            {renderChangeInput("price_change_pct", "Price change %")}
            {renderChangeInput("cost_change_pct", "Cost change %")}
            {renderChangeInput("fee_change_pct", "Fee change %")}
            <Button disabled={!canAdd} onClick={add}>
              <Plus aria-hidden="true" />
              Add scenario
            </Button>
          </div>
        </td>
      </TableRow>
    </TableFooter>
  );
}

interface ScenarioChangeInputProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

/**
 * Invalid text is flagged but still passed to the parent, so the field keeps what the user typed.
 */
function ScenarioChangeInput({ label, value, onChange, onKeyDown }: ScenarioChangeInputProps) {
  const id = useId();
  // The title below puts the accepted range into words, so it has to change along with the rule in
  // isScenarioChange.
  const isInvalid = !isScenarioChange(value);
  return (
    <FormField label={label} htmlFor={id} className="w-28">
      <UnitInput
        id={id}
        value={value}
        suffix="%"
        placeholder="−10"
        aria-invalid={isInvalid || undefined}
        title={isInvalid ? "A number above −100, up to 1,000" : undefined}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={onKeyDown}
      />
    </FormField>
  );
}
