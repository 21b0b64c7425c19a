/*
 * Edits the settings for printing FNSKU labels and shows their effect before they are saved.
 * Stored settings, which may be partial, are first filled up to a complete set of form values. The
 * fields write to the form, and the preview and the test print both read the unsaved values back
 * from it.
 */
import { Printer } from "lucide-react";
import { useWatch } from "react-hook-form";
import type { LabelSettings } from "#core/api/records/shipments.ts";
import { Button } from "#ui/controls/button.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { SelectField, SwitchField } from "#ui/form/choice-fields.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { useField } from "#ui/form/use-field.ts";
import type { FormHandle } from "#ui/form/use-form.ts";
import { findLabelStock, LABEL_STOCKS } from "../label-stocks.ts";
import { toLabelOptions } from "../labels/label-documents.ts";
import { LabelPreview } from "../labels/label-preview.tsx";
import { printFnskuLabels } from "../labels/print.ts";

/**
 * Each setting must be present here, unlike in the stored record. `saved` is left out because it
 * isn't something the user edits.
 */
export type LabelValues = Required<Omit<LabelSettings, "saved">>;

export function toLabelValues(stored: Partial<LabelSettings> = {}): LabelValues {
  // The label options get their fallbacks from `toLabelOptions`, which keeps them the same as for
  // other code that calls it. The names change from camel case back to the snake case of the
  // record.
  const options = toLabelOptions(stored);
  return {
    format: findLabelStock(stored.format).id,
    include_title: options.includeTitle,
    include_expiration: options.includeExpiration,
    condition: options.condition,
    offset_x_mm: stored.offset_x_mm ?? 0,
    offset_y_mm: stored.offset_y_mm ?? 0,
    auto_print: stored.auto_print === true,
  };
}

const STOCK_OPTIONS = LABEL_STOCKS.map(({ id, name }) => ({ value: id, label: name }));
/**
 * Sample data for the preview and the test print, so neither needs a real product. The title and
 * the expiration date are there so that both switches have something to show or hide.
 */
const EXAMPLE_LABEL = {
  fnsku: "X00EXAMPLE",
  title: "Example product name, 2-pack, blue",
  expiration: "2027-03-31",
};

export function LabelPrinterFields({ form }: { form: FormHandle<LabelValues> }) {
  // These are the values as they stand in the form. A user can nudge the offsets and print a test
  // label again and again without saving in between.
  const draft = useWatch({ control: form.control });
  // The preview replaces the chosen format with a fixed one, so it looks the same for each stock,
  // as its caption hints. The test print passes the draft unchanged and so uses the chosen stock
  // and offsets.
  return (
    <div className="grid gap-4">
      <SelectField
        form={form}
        name="format"
        label="FNSKU label stock"
        options={STOCK_OPTIONS}
        hint={findLabelStock(draft.format).printer}
      />
      <div className="grid gap-2.5">
        <SwitchField form={form} name="auto_print" label="Print labels as I add units" />
        <SwitchField form={form} name="include_title" label="Product title on the label" />
        <SwitchField form={form} name="include_expiration" label="Expiration date on the label" />
      </div>
      <div className="grid grid-cols-3 gap-3">
        <TextField form={form} name="condition" label="Condition" />
        <OffsetField form={form} name="offset_x_mm" label="Nudge right (mm)" />
        <OffsetField form={form} name="offset_y_mm" label="Nudge down (mm)" />
      </div>
      <div className="flex flex-wrap items-start justify-between gap-4">
        <figure className="grid gap-1.5">
          <LabelPreview
            title="Label preview"
            label={EXAMPLE_LABEL}
            settings={{ ...draft, format: "dymo_30334" }}
          />
          <figcaption className="text-ink-3 text-label">Preview (not to scale)</figcaption>
        </figure>
        <Button
          type="button"
          size="sm"
          onClick={() => printFnskuLabels([{ ...EXAMPLE_LABEL, title: "Test label" }], draft)}
        >
          <Printer aria-hidden="true" />
          Print a test label
        </Button>
      </div>
    </div>
  );
}

/**
 * Limited to the two offset names, since it treats the value as a number that may not be blank.
 */
function OffsetField(props: {
  form: FormHandle<LabelValues>;
  name: "offset_x_mm" | "offset_y_mm";
  label: string;
}) {
  // Clearing the input writes "0" to the form, so an offset is never left as empty text. Other
  // input is passed on as typed, as a string.
  const { value, onChange, fieldProps, controlProps } = useField(props);
  return (
    <FormField {...fieldProps}>
      <UnitInput {...controlProps} value={value} onChange={({ target }) => onChange(target.value || "0")} />
    </FormField>
  );
}
