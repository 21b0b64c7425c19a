/*
 * Lays out the filter inputs of the seller search and binds them to the form handle it is given.
 * It keeps no values of its own, and submitting and resetting belong to the form's owner. Text
 * fields, selects and the switch connect by field name, while the category picker, which only
 * knows a selection and a change callback, is connected through a controller.
 */
import { useController } from "react-hook-form";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { SelectField, SwitchField } from "#ui/form/choice-fields.tsx";
import { FieldGrid } from "#ui/form/form.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import type { FormHandle } from "#ui/form/use-form.ts";
import { KeepaCategoryPicker } from "../keepa-category-picker.tsx";
import { SELLER_FINDER_NUMBER_FIELDS, type SellerFinderForm } from "./finder-form.ts";

const FBA_OPTIONS = [
  { value: "any", label: "Any" },
  { value: "yes", label: "Uses FBA" },
  { value: "no", label: "No FBA" },
] as const;

/**
 * The form stores `value` under `sort`, and only `label` is shown, so labels can be reworded
 * without changing stored searches.
 */
const SORT_OPTIONS = [
  { value: "currentRatingCount", label: "Lifetime ratings" },
  { value: "currentRating", label: "Rating %" },
  { value: "ratingCount30", label: "Ratings last 30 days" },
  { value: "totalStorefrontAsins", label: "Storefront size" },
  { value: "buyBoxNewOwnershipRate", label: "Buy Box ownership" },
  { value: "trackedSince", label: "Tracked since" },
];

const ORDER_OPTIONS = [
  { value: "desc", label: "High to low" },
  { value: "asc", label: "Low to high" },
] as const;

/**
 * Page sizes are strings because they are select values. `as const` keeps them typed as `"50"` or
 * `"100"` through the `map`, where a plain array would widen them to `string`.
 */
const PAGE_SIZES = (["50", "100"] as const).map((value) => ({ value, label: value }));

/**
 * The number inputs come from `SELLER_FINDER_NUMBER_FIELDS`, the same list that `useSellerFinder`
 * checks for invalid numbers before it submits, so an entry added there gets both an input and the
 * check. They are text fields: `inputMode="numeric"` only suggests a keypad and doesn't stop other
 * characters from being typed.
 */
export function SellerFilterFields({
  form,
  hasKeepa,
}: {
  form: FormHandle<SellerFinderForm>;
  /**
   * When false, only the category picker is disabled, since finding categories is itself a Keepa
   * request. The other filters stay editable.
   */
  hasKeepa: boolean;
}) {
  // The value is an array of objects, which no native input can hold. The picker hands `onChange`
  // a whole new array for each change.
  const categoriesField = useController({ control: form.control, name: "categories" }).field;
  return (
    <>
      <FieldGrid className="grid-cols-4">
        <TextField
          form={form}
          name="brands"
          label="Brands they carry"
          placeholder="canon, sony"
          onPaste={pasteAsList}
        />
        <TextField
          form={form}
          name="primaryBrand"
          label="Largest brand"
          placeholder="acme"
          onPaste={pasteAsList}
        />
        <TextField
          form={form}
          name="countries"
          label="Business country"
          placeholder="us, gb, -cn"
          onPaste={pasteAsList}
        />
        <SelectField form={form} name="fba" label="Fulfillment by Amazon" options={FBA_OPTIONS} />
        {SELLER_FINDER_NUMBER_FIELDS.map((field) => (
          <TextField key={field.name} form={form} inputMode="numeric" {...field} />
        ))}
        <TextField
          form={form}
          name="competitorsOf"
          label="Competitors of seller IDs"
          placeholder="A1B2C3D4E5F6G7"
          onPaste={pasteAsList}
        />
      </FieldGrid>
      <fieldset className="min-w-0">
        <legend className="mb-1.5 font-medium text-ink-2 text-label">Root categories</legend>
        <KeepaCategoryPicker
          selection={categoriesField.value}
          onChange={categoriesField.onChange}
          disabled={!hasKeepa}
        />
      </fieldset>
      <div className="grid grid-cols-4 items-end gap-3">
        <SelectField form={form} name="sort" label="Sort by" options={SORT_OPTIONS} />
        <SelectField form={form} name="order" label="Order" options={ORDER_OPTIONS} />
        <SelectField form={form} name="perPage" label="Per page" options={PAGE_SIZES} />
        <SwitchField
          form={form}
          name="activeOnly"
          label="Active in the last 31 days"
          className="min-h-field content-center"
        />
      </div>
    </>
  );
}
