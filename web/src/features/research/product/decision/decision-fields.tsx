import { useId, useRef } from "react";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { costRefusal, packCostHint, salePriceSourceNote } from "#features/profit/product-helpers.ts";
import { useLeadOf } from "#features/sourcing/use-lead-of.ts";
import { formatCurrency } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Label } from "#ui/controls/label.tsx";
import { Tabs, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { mainElement } from "#ui/keyboard/focus.ts";
import { useArrivalFocus } from "#ui/keyboard/use-arrival-focus.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Well } from "#ui/page/surface.tsx";
import type { ProductState } from "../use-product-analysis.ts";
import type { BuyDecisionInputs } from "./use-decision-inputs.ts";

const INLINE_LINK = "text-label aura:text-label";

interface DecisionFieldsProps {
  analysis: ProductAnalysis;
  product: ProductState;
  cost: { value: string; lastUsed: string | null };
  className?: string;
}

/** The cost, price and fulfillment method. The figures update while the user types. */
export function DecisionFields({ analysis, product, cost, className }: DecisionFieldsProps) {
  const { inputs, refused } = product;
  const id = useId();
  const costError = costRefusal(cost.value) ?? refused.cost;
  const priceError = costRefusal(inputs.salePrice, "price") ?? refused.price;
  const costField = useRef<HTMLInputElement>(null);
  const { text: priceHelp, switchTo } = salePriceSourceNote(analysis.quick_info, inputs.salePrice);
  // Don't take the focus if the user has moved on during the analysis.
  useArrivalFocus(
    costField,
    () => cost.value === "" && [document.body, mainElement()].includes(document.activeElement as HTMLElement),
  );
  const pack = analysis.catalog.package_quantity ?? 1;
  const selectCost = () => {
    costField.current?.focus();
    costField.current?.select();
  };
  const leadCost = useLeadOf(analysis.asin).data?.acquisition_cost;
  const costHelp = cost.lastUsed ? (
    <>
      Last used {formatCurrency(cost.lastUsed)} ·{" "}
      <Button type="button" variant="link" className={INLINE_LINK} onClick={selectCost}>
        change
      </Button>
    </>
  ) : cost.value === "" && leadCost ? (
    <>
      In its lead {formatCurrency(leadCost)} ·{" "}
      <Button
        type="button"
        variant="link"
        className={INLINE_LINK}
        onClick={() => inputs.set({ cost: String(leadCost) })}
      >
        use
      </Button>
    </>
  ) : pack > 1 ? (
    packCostHint(pack)
  ) : (
    "Per unit, from your supplier. Empty: profit stays unknown."
  );

  return (
    <Well className={mergeClasses("grid grid-cols-2 content-start gap-3", className)}>
      <FormField label="Cost price" htmlFor={`${id}-cost`} hint={costHelp} error={costError}>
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
      <FormField label="Sale price" htmlFor={`${id}-price`} hint={priceHelp} error={priceError}>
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
      <FulfillmentToggle shown={analysis.fulfillment ?? "FBA"} inputs={inputs} />
    </Well>
  );
}

/**
 * Shows the fulfillment method that the figures are for, so that the toggle and the figures change at the same time.
 */
function FulfillmentToggle({ shown, inputs }: { shown: Fulfillment; inputs: BuyDecisionInputs }) {
  const id = useId();
  const choose = (fulfillment: Fulfillment) => {
    if (fulfillment !== (inputs.fulfillment ?? shown)) inputs.set({ fulfillment });
  };
  return (
    <Tabs
      mode="filter"
      value={shown}
      onValueChange={(way) => choose(way === "FBM" ? "FBM" : "FBA")}
      className="col-span-2 flex-row items-center justify-between"
    >
      <Label id={id}>Fulfillment</Label>
      <TabsList variant="segment" aria-labelledby={id}>
        {(["FBA", "FBM"] as const).map((way) => (
          <TabsTrigger key={way} value={way} onClick={() => choose(way)}>
            {way}
          </TabsTrigger>
        ))}
      </TabsList>
    </Tabs>
  );
}
