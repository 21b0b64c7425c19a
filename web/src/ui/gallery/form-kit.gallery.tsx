/*
 * Runs a complete supplier form with validation, repeating rows and simulated server errors. The
 * schema defines the rules and, through its output type, the shape shared by the defaults and the
 * save function. SupplierForm passes all three to useForm and hands the resulting form object to
 * each field, which finds its value by name. Field names therefore have to match the schema's
 * keys. Saving goes to saveSupplier, which only waits and, for two special names, throws.
 */
import { z } from "zod";
import { toApiError } from "#core/api/api-error.ts";
import { Button } from "../controls/button.tsx";
import {
  CheckboxField,
  RadioField,
  SegmentedField,
  SelectField,
  SwitchField,
} from "../form/choice-fields.tsx";
import { FieldRows } from "../form/field-rows.tsx";
import { FieldGrid, Form, SubmitButton } from "../form/form.tsx";
import { nonNegativeNumberText, optionalWholeNumberText, percentText } from "../form/number-text.ts";
import { DateField, MoneyField, NumberField, TextareaField, TextField } from "../form/text-fields.tsx";
import { useForm } from "../form/use-form.ts";
import { Specimen } from "./specimen.tsx";

/**
 * Numbers stay text after parsing, as the defaults show: the price is "8.40", not 8.4. Names are
 * trimmed before the length check, so a name of only spaces is refused. The date is a plain
 * string, which lets an empty one through.
 */
const SUPPLIER_SCHEMA = z.object({
  name: z.string().trim().min(1, "Enter a name"),
  kind: z.enum(["shop", "wholesaler"]),
  price: nonNegativeNumberText("The price"),
  discount: percentText("The discount"),
  lead_days: optionalWholeNumberText("The lead time"),
  until: z.string(),
  fulfillment: z.enum(["FBA", "FBM"]),
  prep: z.enum(["own", "supplier"]),
  fees: z.array(
    z.object({ label: z.string().trim().min(1, "Name the fee"), amount: nonNegativeNumberText("The fee") }),
  ),
  notes: z.string(),
  invoices: z.boolean(),
  reminds: z.boolean(),
});
/**
 * The type after parsing, so a change to a schema field shows up as a type error in the defaults
 * or in saveSupplier.
 */
type Supplier = z.output<typeof SUPPLIER_SCHEMA>;

/**
 * Optional fields are empty strings rather than null or left out, because the schema expects text.
 * One fee is present so that the repeating rows don't start empty.
 */
const SAVED_SUPPLIER: Supplier = {
  name: "Northfield Trading",
  kind: "wholesaler",
  price: "8.40",
  discount: "5",
  lead_days: "",
  until: "",
  fulfillment: "FBA",
  prep: "own",
  fees: [{ label: "Pallet", amount: "25" }],
  notes: "",
  invoices: true,
  reminds: false,
};

/**
 * Waits 800 ms so the pending state can be seen, then resolves without a result unless the name
 * asks for an error. The comparison is exact, so "taken" saves normally.
 */
async function saveSupplier({ name }: Supplier) {
  await new Promise((resolve) => setTimeout(resolve, 800));
  // Imitates a validation response for one field. The last part of "loc" is the form's own field
  // name, which ties the message to the Name field.
  if (name === "Taken")
    throw toApiError(422, {
      detail: [{ loc: ["body", "name"], msg: "You already have a supplier with this name." }],
    });
  // Imitates a server that is unavailable: there is no body, so no field can be blamed.
  if (name === "Down") throw toApiError(503, null);
}

/**
 * The schema, defaults and save function are constants outside the component, so useForm receives
 * the same objects on every render.
 */
function SupplierForm() {
  const form = useForm({
    unsavedName: false,
    schema: SUPPLIER_SCHEMA,
    defaults: SAVED_SUPPLIER,
    send: saveSupplier,
  });
  // Rows count from zero in field paths and from one in labels: the first fee is "fees.0.label"
  // and reads "Fee 1". Discard needs type="button", because a plain button inside a form submits
  // it by default, and it stays disabled until something has changed.
  return (
    <Form form={form} aria-label="Supplier" className="grid w-full max-w-2xl gap-5">
      <FieldGrid className="grid-cols-2">
        <TextField form={form} name="name" label="Name" hint="Enter “Taken” or “Down” to see an error." />
        <SelectField
          form={form}
          name="kind"
          label="Kind"
          options={[
            { value: "shop", label: "Shop" },
            { value: "wholesaler", label: "Wholesaler" },
          ]}
        />
      </FieldGrid>
      <FieldGrid>
        <MoneyField form={form} name="price" label="Price" />
        <NumberField form={form} name="discount" label="Discount" suffix="%" />
        <NumberField form={form} name="lead_days" label="Lead time" suffix="days" optional />
        <DateField form={form} name="until" label="Valid until" optional />
      </FieldGrid>
      <div className="grid grid-cols-2 gap-3">
        <SegmentedField
          form={form}
          name="fulfillment"
          label="Fulfillment"
          options={[
            { value: "FBA", label: "By Amazon" },
            { value: "FBM", label: "By you" },
          ]}
        />
        <RadioField
          form={form}
          name="prep"
          label="Who prepares the units"
          options={[
            { value: "own", label: "You do" },
            { value: "supplier", label: "The supplier", hint: "Labeled and bagged on arrival." },
          ]}
        />
      </div>
      <FieldRows form={form} name="fees" rowName="fee" newRow={{ label: "", amount: "" }}>
        {(row) => (
          <>
            <TextField form={form} name={`fees.${row}.label`} label={`Fee ${row + 1}`} />
            <MoneyField form={form} name={`fees.${row}.amount`} label="Amount" />
          </>
        )}
      </FieldRows>
      <TextareaField form={form} name="notes" label="Notes" optional />
      <CheckboxField form={form} name="invoices" label="Amazon accepts their invoices" />
      <SwitchField form={form} name="reminds" label="Remind me" hint="A week before the price runs out." />
      <div className="flex justify-end gap-2">
        <Button type="button" variant="ghost" disabled={!form.isDirty} onClick={form.discard}>
          Discard
        </Button>
        <SubmitButton form={form}>Save changes</SubmitButton>
      </div>
    </Form>
  );
}

const Demo = () => (
  <Specimen name="With validation">
    <SupplierForm />
  </Specimen>
);

export default { title: "Complete form", order: 21, Demo };
