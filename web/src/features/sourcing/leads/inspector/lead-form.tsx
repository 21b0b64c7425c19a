/*
 * Renders the form for editing a lead and, for a lead on the "amazon" plane, a panel with a button
 * that starts a new analysis. The form state, the saving and the analysis belong to the editor
 * that is passed in; the components here bind fields to it by name. Submitting doesn't collect
 * values, it just asks the editor to flush its edits. Tags aren't a single input, so TagsField
 * connects the tag editor to the same form state by itself.
 */
import type { ReactNode } from "react";
import { useWatch } from "react-hook-form";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { getPackCostHint } from "#features/profit/product-helpers.ts";
import { Button } from "#ui/controls/button.tsx";
import { SelectField } from "#ui/form/choice-fields.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { useField } from "#ui/form/use-field.ts";
import { Well } from "#ui/page/surface.tsx";
import { useProductNotes } from "#ui/product/product-notes.tsx";
import { LEAD_STAGE_OPTIONS } from "../../lead-stages.ts";
import { LeadTagEditor } from "../../tags/lead-tag-editor.tsx";
import { getLeadFieldId, type LeadField } from "./lead-form-values.ts";
import type { LeadEditor } from "./use-lead-autosave.ts";

/**
 * The form is a grid of two columns, so this makes an element take a whole row.
 */
const FULL_WIDTH = "col-span-2";

interface LeadFormProps {
  lead: PlaneLead;
  editor: LeadEditor;
  readOnly: boolean;
}

export function LeadForm({ lead, editor, readOnly }: LeadFormProps) {
  const { form, flush, isAnalyzing, analyze } = editor;
  // The form holds the quantity as text. "6" gives 6 and shows the pack cost hint; "" gives 0 and
  // "abc" gives NaN, and neither is greater than 1, so the hint stays away while the input is
  // unfinished.
  const packQuantity = Number(useWatch({ control: form.control, name: "pack_quantity" }));
  // These notes are looked up by ASIN, not by lead. They appear as a hint below the lead's own
  // notes and aren't part of the form's values.
  const productNotes = useProductNotes(lead.asin);
  // The type parameter keeps the exact field name, so the field components can check it against
  // the type of that field's value.
  const getFieldProps = <Name extends LeadField>(name: Name, hint?: ReactNode) => ({
    form,
    name,
    id: getLeadFieldId(name),
    hint,
  });
  // `noValidate` turns off the browser's own checks, such as the one for the URL input, so they
  // can't block a submit. The sale price input holds just the user's own price; the placeholder
  // shows the lead's current price when the input is empty.
  return (
    <form
      noValidate
      aria-label="Edit lead"
      className="grid grid-cols-2 gap-3"
      onSubmit={(event) => {
        // Without this, pressing Enter in a field would make the browser submit the form and load
        // a page.
        event.preventDefault();
        void flush();
      }}
    >
      <fieldset disabled={readOnly} className="contents">
        <SelectField
          {...getFieldProps("status")}
          instant
          label="Stage"
          options={LEAD_STAGE_OPTIONS}
          className={FULL_WIDTH}
        />
        <TextField
          {...getFieldProps("acquisition_cost", packQuantity > 1 && getPackCostHint(packQuantity))}
          label="Your cost per unit ($)"
          inputMode="decimal"
        />
        <TextField
          {...getFieldProps("sale_price")}
          label="Sale price ($)"
          inputMode="decimal"
          placeholder={lead.sale_price ?? undefined}
        />
        <TextField
          {...getFieldProps("pack_quantity", "Supplier units needed per Amazon listing unit.")}
          label="Pack quantity"
          inputMode="numeric"
          className={FULL_WIDTH}
        />
        <TextField {...getFieldProps("supplier_name")} label="Supplier" optional className={FULL_WIDTH} />
        <TextField {...getFieldProps("supplier_url")} label="Supplier URL" optional type="url" />
        <TextField {...getFieldProps("supplier_sku")} label="Supplier SKU" optional />
        <TagsField form={form} />
        <TextareaField
          {...getFieldProps("notes", productNotes)}
          label="Notes"
          rows={4}
          className={FULL_WIDTH}
        />
      </fieldset>
      {/* Browsers only submit a form with several fields on Enter if it has a submit button. */}
      <button type="submit" hidden />
      {lead.plane === "amazon" && (
        <Well className={`${FULL_WIDTH} grid justify-items-start gap-1.5`}>
          <h4 className="font-medium text-ink">Re-analyze on Amazon</h4>
          <p className="mb-1 text-ink-2 text-label">
            Sends one request to your Amazon account to refresh fees, eligibility and profit with the saved
            cost and price. Your edits save on their own; nothing goes to Amazon unless you press this.
          </p>
          <Button
            id="lead-reanalyze"
            type="button"
            variant="amazon"
            size="sm"
            loading={isAnalyzing}
            disabled={isAnalyzing}
            onClick={analyze}
          >
            Run on Amazon
          </Button>
        </Well>
      )}
    </form>
  );
}

function TagsField({ form }: Pick<LeadEditor, "form">) {
  const { value, onChange, fieldProps, controlProps } = useField({
    form,
    name: "tags",
    label: "Tags",
    hint: "Pick tags, or add a new one with its colour.",
  });
  // The group has the id of the FieldNote as its description, so screen readers connect the hint
  // or the error with the tag editor as a whole.
  return (
    <fieldset
      aria-describedby={controlProps["aria-describedby"]}
      className={`${FULL_WIDTH} grid min-w-0 grid-cols-1 gap-1.5`}
    >
      <legend className="mb-1.5 font-medium text-ink-2 text-label">{fieldProps.label}</legend>
      <LeadTagEditor value={value} onChange={onChange} />
      <FieldNote id={controlProps["aria-describedby"]} error={fieldProps.error} hint={fieldProps.hint} />
    </fieldset>
  );
}
