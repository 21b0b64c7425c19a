/*
 * Renders the inputs behind the buy decision and sends each edit to `inputs.set`, which also
 * updates the query for the next figures. The fields hold no text of their own: the cost comes
 * from the `cost` prop, the price from `pageState.inputs` and the selected fulfillment method from
 * the analysis. The hint under the cost offers the last used cost, the lead's cost or advice, in
 * that order, and its links act on the same field.
 */
import { useId, useRef } from "react";
import type { Decimal } from "#core/api/records/common.ts";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { getCostError, getPackCostHint, salePriceSourceNote } from "#features/profit/product-helpers.ts";
import { useProductLead } from "#features/sourcing/use-product-lead.ts";
import { formatCurrency } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Label } from "#ui/controls/label.tsx";
import { Tabs, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { mainElement } from "#ui/keyboard/focus.ts";
import { useInitialFocus } from "#ui/keyboard/use-initial-focus.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Well } from "#ui/page/surface.tsx";
import type { ProductPageState } from "../use-product-analysis.ts";
import type { BuyDecisionInputs } from "./use-decision-inputs.ts";

const INLINE_LINK = "text-label aura:text-label";

/**
 * The amount is kept as typed, so an unfinished or invalid entry stays in the field while its
 * error shows.
 */
interface CostState {
  value: string;
  lastUsed: string | null;
}

interface DecisionFieldsProps {
  analysis: ProductAnalysis;
  pageState: ProductPageState;
  cost: CostState;
  className?: string;
}

/** The cost, price and fulfillment method. The figures update while the user types. */
export function DecisionFields({ analysis, pageState, cost, className }: DecisionFieldsProps) {
  const { inputs, amountErrors } = pageState;
  const id = useId();
  // The check of the text comes first, and the error from `amountErrors` shows if that check finds
  // nothing. The price follows the same rule.
  const costError = getCostError(cost.value) ?? amountErrors.cost;
  const priceError = getCostError(inputs.salePrice, "price") ?? amountErrors.price;
  // Shared by the initial focus and the `change` link in the hint.
  const costField = useRef<HTMLInputElement>(null);
  // `switchTo` is set if the hint has another price to offer. Choosing it writes that price to the
  // field as if the user had typed it.
  const { text: priceHint, switchTo } = salePriceSourceNote(analysis.quick_info, inputs.salePrice);
  // Don't take the focus if the user has moved on during the analysis.
  useInitialFocus(
    costField,
    () => cost.value === "" && [document.body, mainElement()].includes(document.activeElement as HTMLElement),
  );
  // Missing if there is no lead data or the lead has no cost. `CostHint` then leaves out the `use`
  // link, so `String(leadCost)` isn't called with null or undefined.
  const leadCost = useProductLead(analysis.asin).data?.acquisition_cost;
  // The old amount is selected, not cleared, so the figures stay until the user types, and the
  // first key replaces the whole amount.
  const focusCostField = () => {
    costField.current?.focus();
    costField.current?.select();
  };

  // An unknown pack quantity counts as 1, which leads to the per-unit hint. An empty price field
  // shows the price of the analysis as its placeholder, or 0.00 if there is none.
  return (
    <Well className={mergeClasses("grid grid-cols-2 content-start gap-3", className)}>
      <FormField
        label="Cost price"
        htmlFor={`${id}-cost`}
        hint={
          <CostHint
            cost={cost}
            leadCost={leadCost}
            packSize={analysis.catalog.package_quantity ?? 1}
            onChange={focusCostField}
            onUseLeadCost={() => inputs.set({ cost: String(leadCost) })}
          />
        }
        error={costError}
      >
        <UnitInput
          ref={costField}
          id={`${id}-cost`}
          prefix="$"
          placeholder="Your cost"
          value={cost.value}
          aria-invalid={costError ? true : undefined}
          onChange={({ target }) => inputs.set({ cost: target.value })}
        />
      </FormField>
      <FormField label="Sale price" htmlFor={`${id}-price`} hint={priceHint} error={priceError}>
        <UnitInput
          id={`${id}-price`}
          prefix="$"
          placeholder={String(analysis.quick_info.sale_price ?? "0.00")}
          value={inputs.salePrice}
          aria-invalid={priceError ? true : undefined}
          onChange={({ target }) => inputs.set({ salePrice: target.value })}
        />
      </FormField>
      {switchTo && (
        <Button
          type="button"
          variant="link"
          className={`col-span-2 w-fit ${INLINE_LINK}`}
          onClick={() => inputs.set({ salePrice: switchTo.value })}
        >
          {switchTo.label}
        </Button>
      )}
      <FulfillmentToggle current={analysis.fulfillment ?? "FBA"} inputs={inputs} />
    </Well>
  );
}

interface CostHintProps {
  cost: CostState;
  leadCost: Decimal | null | undefined;
  packSize: number;
  /**
   * Moves the focus to the cost field. It doesn't change the cost itself.
   */
  onChange: () => void;
  onUseLeadCost: () => void;
}

/**
 * The first case that applies wins, so a last used cost hides the lead's cost, and both hide the
 * pack hint.
 */
function CostHint({ cost, leadCost, packSize, onChange, onUseLeadCost }: CostHintProps) {
  if (cost.lastUsed)
    return (
      <>
        Last used {formatCurrency(cost.lastUsed)} ·{" "}
        <Button type="button" variant="link" className={INLINE_LINK} onClick={onChange}>
          change
        </Button>
      </>
    );
  // Needs an empty field, so the link can't replace an amount that the user typed, and it
  // disappears once the lead's cost is filled in.
  if (cost.value === "" && leadCost)
    return (
      <>
        In its lead {formatCurrency(leadCost)} ·{" "}
        <Button type="button" variant="link" className={INLINE_LINK} onClick={onUseLeadCost}>
          use
        </Button>
      </>
    );
  if (packSize > 1) return getPackCostHint(packSize);
  return "Per unit, from your supplier. Empty: profit stays unknown.";
}

/**
 * Shows the fulfillment method that the figures are for, so that the toggle and the figures change at the same time.
 */
function FulfillmentToggle({ current, inputs }: { current: Fulfillment; inputs: BuyDecisionInputs }) {
  // Ties the visible label to the tab list through `aria-labelledby`, because the list isn't a
  // form control that a label can point to.
  const id = useId();
  // Both handlers are needed: arrow keys only call `onValueChange`, and a click on the selected tab only calls
  // `onClick`.
  const choose = (fulfillment: Fulfillment) => {
    // Compares with the requested method first, because `current` lags behind. After a switch from
    // FBA to FBM, a second click on FBM does nothing, while a click on FBA switches back even
    // though FBA is still shown as selected. Skipping a repeated choice also matters because `set`
    // marks the inputs as changed.
    if (fulfillment !== (inputs.fulfillment ?? current)) inputs.set({ fulfillment });
  };
  // `value` is the method of the analysis, so a click doesn't move the selection until new figures
  // arrive. The callback gives a plain string, which is narrowed to one of the two methods, with
  // FBA as the fallback.
  return (
    <Tabs
      mode="filter"
      value={current}
      onValueChange={(method) => choose(method === "FBM" ? "FBM" : "FBA")}
      className="col-span-2 flex-row items-center justify-between"
    >
      <Label id={id}>Fulfillment</Label>
      <TabsList variant="segment" aria-labelledby={id}>
        {(["FBA", "FBM"] as const).map((method) => (
          <TabsTrigger key={method} value={method} onClick={() => choose(method)}>
            {method}
          </TabsTrigger>
        ))}
      </TabsList>
    </Tabs>
  );
}
