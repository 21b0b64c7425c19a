import { useEffect } from "react";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { PAGE_SEARCH_MARK } from "#ui/page-keys.ts";
import { RAISED_BLOCK } from "#ui/surface.tsx";
import { CalcChoice, CalcField, FieldGrid } from "./calc-field.tsx";
import { CalcGroup } from "./calc-group.tsx";
import { CostFields } from "./cost-fields.tsx";
import { FeeFields } from "./fee-fields.tsx";
import { CALCULATOR_DEFAULTS, type CalculatorFormValues } from "./form-values.ts";
import { type FieldNotes, useCalculatorForm } from "./use-calculator-form.ts";

interface CalculatorFormProps {
  defaultValues?: CalculatorFormValues;
  /** The fields whose value came from the buying criteria. */
  fromSettings?: FieldNotes;
  /** Hears the trimmed values after every change, and null while one is invalid. */
  onValidChange: (values: CalculatorFormValues | null) => void;
}

const NO_NOTES: FieldNotes = {};

export function CalculatorForm({
  defaultValues = CALCULATOR_DEFAULTS,
  fromSettings = NO_NOTES,
  onValidChange,
}: CalculatorFormProps) {
  const form = useCalculatorForm(defaultValues, fromSettings);
  const { values, valid } = form;
  useEffect(() => onValidChange(valid), [valid, onValidChange]);
  useUnsavedChanges(JSON.stringify(values) !== JSON.stringify(defaultValues), "Profit calculator");

  return (
    <form
      aria-label="Profit calculator inputs"
      noValidate
      onSubmit={(event) => event.preventDefault()}
      className={RAISED_BLOCK}
    >
      <CalcGroup group="price" form={form}>
        <CalcField
          form={form}
          name="sale_price"
          label="Sale price"
          prefix="$"
          hint="Per unit, what the buyer pays."
          autoFocus
          {...PAGE_SEARCH_MARK}
        />
      </CalcGroup>
      <CalcGroup group="cost" form={form}>
        <CostFields form={form} />
      </CalcGroup>
      <CalcGroup group="fees" form={form}>
        <FeeFields form={form} />
      </CalcGroup>
      <CalcGroup group="targets" form={form}>
        <FieldGrid>
          <CalcField form={form} name="min_profit" label="Minimum profit" prefix="$" />
          <CalcField form={form} name="min_roi_pct" label="Minimum ROI" suffix="%" />
          <CalcField form={form} name="min_margin_pct" label="Minimum margin" suffix="%" />
        </FieldGrid>
        <CalcChoice
          form={form}
          name="roi_basis"
          legend="ROI measured on"
          options={{ acquisition: "Cost price", landed_cost: "Landed cost" }}
        />
      </CalcGroup>
      <CalcGroup group="bulk" form={form}>
        <FieldGrid>
          <CalcField form={form} name="quantity" label="Quantity" suffix="units" placeholder="e.g. 48" />
          <CalcField
            form={form}
            name="est_monthly_units_for_you"
            label="Your expected monthly sales"
            suffix="/ month"
            placeholder="e.g. 12"
          />
        </FieldGrid>
      </CalcGroup>
    </form>
  );
}
