import type { ReactNode } from "react";
import { useWatch } from "react-hook-form";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { packCostHint } from "#features/profit/product-helpers.ts";
import { Button } from "#ui/controls/button.tsx";
import { SelectField } from "#ui/form/choice-fields.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { useField } from "#ui/form/use-field.ts";
import { Well } from "#ui/page/surface.tsx";
import { useProductNotes } from "#ui/product/product-notes.tsx";
import { LEAD_STAGE_OPTIONS } from "../../lead-stages.ts";
import { LeadTagEditor } from "../../tags/lead-tag-editor.tsx";
import { type LeadField, leadFieldId } from "./lead-form-values.ts";
import type { LeadEditor } from "./use-lead-autosave.ts";

const WIDE = "col-span-2";

interface LeadFormProps {
  lead: PlaneLead;
  editor: LeadEditor;
  readOnly: boolean;
}

export function LeadForm({ lead, editor, readOnly }: LeadFormProps) {
  const { form, flush, analyzing, analyze } = editor;
  const packQuantity = Number(useWatch({ control: form.control, name: "pack_quantity" }));
  const productNotes = useProductNotes(lead.asin);
  const field = <Name extends LeadField>(name: Name, hint?: ReactNode) => ({
    form,
    name,
    id: leadFieldId(name),
    hint,
  });
  return (
    <form
      noValidate
      aria-label="Edit lead"
      className="grid grid-cols-2 gap-3 **:scroll-my-24"
      onSubmit={(event) => {
        event.preventDefault();
        void flush();
      }}
    >
      <fieldset disabled={readOnly} className="contents">
        <SelectField
          {...field("status")}
          instant
          label="Stage"
          options={LEAD_STAGE_OPTIONS}
          className={WIDE}
        />
        <TextField
          {...field("acquisition_cost", packQuantity > 1 && packCostHint(packQuantity))}
          label="Your cost per unit ($)"
          inputMode="decimal"
        />
        <TextField
          {...field("sale_price")}
          label="Sale price ($)"
          inputMode="decimal"
          placeholder={lead.sale_price ?? undefined}
        />
        <TextField
          {...field("pack_quantity", "Supplier units needed per Amazon listing unit.")}
          label="Pack quantity"
          inputMode="numeric"
          className={WIDE}
        />
        <TextField {...field("supplier_name")} label="Supplier" optional className={WIDE} />
        <TextField {...field("supplier_url")} label="Supplier URL" optional type="url" />
        <TextField {...field("supplier_sku")} label="Supplier SKU" optional />
        <TagsField form={form} />
        <TextareaField {...field("notes", productNotes)} label="Notes" rows={4} className={WIDE} />
      </fieldset>
      {/* Browsers only submit a form with several fields on Enter if it has a submit button. */}
      <button type="submit" hidden />
      {lead.plane === "amazon" && (
        <Well className={`${WIDE} grid justify-items-start gap-1.5`}>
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
            loading={analyzing}
            disabled={analyzing}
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
  const { value, onChange, frame, control } = useField({
    form,
    name: "tags",
    label: "Tags",
    hint: "Pick tags, or add a new one with its colour.",
  });
  return (
    <fieldset
      aria-describedby={control["aria-describedby"]}
      className={`${WIDE} grid min-w-0 grid-cols-1 gap-1.5`}
    >
      <legend className="mb-1.5 font-medium text-ink-2 text-label">{frame.label}</legend>
      <LeadTagEditor value={value} onChange={onChange} />
      <FieldNote id={control["aria-describedby"]} error={frame.error} hint={frame.hint} />
    </fieldset>
  );
}
