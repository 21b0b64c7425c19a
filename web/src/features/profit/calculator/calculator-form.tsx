/*
 * Holds the calculator's inputs in one form and reports each change two ways: to the stored draft
 * and to the parent. On mount the saved edits are laid over the defaults, then handleChange runs
 * once by hand and after that on every change of a value. It stores the difference from the
 * defaults even while a value is invalid, whereas the parent gets either a fully parsed set of
 * values or null. The groups below share this one form object.
 */
import { memo, useEffect } from "react";
import { FieldGrid, Form } from "#ui/form/form.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { copyOf, getEdits } from "#ui/form/values.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { CARD_STYLE } from "#ui/page/surface.tsx";
import { CalcChoice, CalcField, type FieldNotes, FieldNotesContext } from "./calc-field.tsx";
import { CalcGroup } from "./calc-group.tsx";
import { calculatorDraft } from "./calculator-draft.ts";
import { CostFields } from "./cost-fields.tsx";
import { FeeFields } from "./fee-fields.tsx";
import { CALCULATOR_DEFAULTS, CALCULATOR_SCHEMA, type CalculatorFormValues } from "./form-values.ts";

interface CalculatorFormProps {
  /**
   * What the form starts from, and also what its values are compared with before the edits are
   * stored. CALCULATOR_DEFAULTS serves both purposes if it's left out.
   */
  defaultValues?: CalculatorFormValues;
  /** Notes for the fields that were filled in from the settings. */
  fieldNotes?: FieldNotes;
  /** Called with the trimmed values after every change, or with null while a value is invalid. */
  onValidChange: (values: CalculatorFormValues | null) => void;
}

/** Memoized, because the results next to the form change with every keystroke. */
export const CalculatorForm = memo(function CalculatorForm({
  defaultValues = CALCULATOR_DEFAULTS,
  fieldNotes,
  onValidChange,
}: CalculatorFormProps) {
  const form = useForm({
    unsavedName: false,
    schema: CALCULATOR_SCHEMA,
    defaults: defaultValues,
    validateOn: "always",
  });
  const { getValues, setValues, subscribe } = form;
  const handleChange = useLatestCallback(() => {
    const values = copyOf(getValues());
    // Spreads the draft as it is now, so that the generation, product and scenarios survive. Runs
    // before the check, so half-typed or invalid input is kept too.
    calculatorDraft.set({ ...calculatorDraft.get(), edits: getEdits(values, defaultValues) });
    // A failed parse has no `data`, which becomes null here: the parent never gets a partly valid
    // set.
    onValidChange(CALCULATOR_SCHEMA.safeParse(values).data ?? null);
  });
  // The order matters. The saved edits must be in the form before handleChange runs, because it
  // overwrites the draft's edits with what the form holds at that moment. The returned unsubscribe
  // function ends the subscription on unmount.
  useEffect(() => {
    setValues(calculatorDraft.get().edits, { shouldDirty: true });
    handleChange();
    return subscribe({ formState: { values: true }, callback: handleChange });
  }, [setValues, subscribe, handleChange]);
  useUnsavedChanges(form.isDirty, "Profit calculator");

  // CostFields and FeeFields only receive the form, so the notes reach the fields nested in them
  // through the context.
  return (
    <FieldNotesContext value={fieldNotes}>
      <Form form={form} aria-label="Profit calculator inputs" className={CARD_STYLE}>
        <CalcGroup group="price" form={form}>
          <CalcField
            form={form}
            name="sale_price"
            label="Sale price"
            prefix="$"
            hint="Per unit, what the buyer pays."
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
            label="ROI measured on"
            options={[
              { value: "acquisition", label: "Cost price" },
              { value: "landed_cost", label: "Landed cost" },
            ]}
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
      </Form>
    </FieldNotesContext>
  );
});
