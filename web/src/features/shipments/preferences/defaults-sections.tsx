/*
 * Lays out the fields for the shipment defaults: the ship-from address, the prep and label
 * choices, the marketplace and the default box. The form handle and the `disabled` flag are passed
 * down unchanged, so each field reads and writes the form by its name and nothing here saves. Two
 * parts look at form values themselves: the address section watches for missing fields, and the
 * marketplace field keeps the value it started with.
 */
import { Fragment, useState } from "react";
import { useWatch } from "react-hook-form";
import { marketplaceName } from "#features/listings/amazon-names.ts";
import { countryOptions } from "#ui/countries.ts";
import { SelectField } from "#ui/form/choice-fields.tsx";
import { NumberField, TextField } from "#ui/form/text-fields.tsx";
import type { FormHandle } from "#ui/form/use-form.ts";
import { Section } from "#ui/page/section.tsx";
import { SIDES } from "../box.ts";
import {
  BOX_CONTENT_SOURCES,
  BOX_LABEL_PAGE_TYPES,
  BOX_UNITS,
  PREP_OWNERS,
  SHIPMENT_MARKETPLACES,
} from "../shipment-choices.ts";
import { type DefaultsValues, getMissingFields, SHIP_FROM_FIELDS } from "./defaults-form.ts";

interface DefaultsProps {
  form: FormHandle<DefaultsValues>;
  /**
   * Reaches each field through the props spread, so a new field must spread the props too or it
   * stays editable.
   */
  disabled: boolean;
}

export const DefaultsSections = (props: DefaultsProps) => (
  <>
    <ShipFromSection {...props} />
    <Section size="sm" title="Prep, labels and boxes" divider bodyClassName="grid grid-cols-2 gap-3">
      <SelectField {...props} name="prep_owner" label="Who preps units" options={PREP_OWNERS} />
      <SelectField {...props} name="label_owner" label="Who labels units" options={PREP_OWNERS} />
      <SelectField
        {...props}
        name="box_content_source"
        label="Box contents sent as"
        options={BOX_CONTENT_SOURCES}
      />
      <MarketplaceField {...props} />
      <SelectField
        {...props}
        name="box_label_page_type"
        label="Box label paper"
        options={BOX_LABEL_PAGE_TYPES}
        className="col-span-2"
      />
      <DefaultBoxFields {...props} />
    </Section>
  </>
);

/**
 * Offers the stored marketplace even if it isn't among the usual choices. Without that option the
 * select couldn't show the current value.
 */
function MarketplaceField(props: DefaultsProps) {
  // Read once, when the field mounts. Following the live value instead would drop the extra option
  // as soon as another one is picked, and the user couldn't go back to it. The form must therefore
  // hold the stored values before this mounts.
  const [stored] = useState(props.form.getValues("marketplace_id"));
  // An empty value counts as listed, because the first option below already stands for it.
  const isListed = !stored || SHIPMENT_MARKETPLACES.some(({ value }) => value === stored);
  // If the stored id is "A1PA6795UKMFR9" and the list lacks it, it comes second, after the empty
  // choice and before the usual ones.
  const options = [
    { value: "", label: "Your Amazon account's own" },
    ...(isListed ? [] : [{ value: stored, label: marketplaceName(stored) }]),
    ...SHIPMENT_MARKETPLACES,
  ];
  return <SelectField {...props} name="marketplace_id" label="Marketplace" options={options} />;
}

function ShipFromSection(props: DefaultsProps) {
  // Watches the whole address, so the note about required fields appears and goes away while the
  // user types.
  const address = useWatch({ control: props.form.control, name: "ship_from" });
  // The current code is passed in, so the options are worked out again when the country changes.
  // The code is added to each label, as in "(US)".
  const countries = countryOptions(address.countryCode).map(({ code, name }) => ({
    value: code,
    label: `${name} (${code})`,
  }));
  return (
    <Section size="sm" title="Ship from" bodyClassName="grid grid-cols-2 gap-3">
      {SHIP_FROM_FIELDS.map(({ key, label, required }) =>
        key === "countryCode" ? (
          <SelectField key={key} {...props} name="ship_from.countryCode" label={label} options={countries} />
        ) : (
          <TextField key={key} {...props} name={`ship_from.${key}`} label={label} optional={!required} />
        ),
      )}
      {getMissingFields(address).length > 0 && (
        <p className="col-span-2 text-label text-warning">
          Fill the required fields to use this address for new drafts.
        </p>
      )}
    </Section>
  );
}

/**
 * Lays out the box as one row for size and one for weight, under a single legend.
 */
function DefaultBoxFields(props: DefaultsProps) {
  // The words "Size" and "Weight" head the rows, so the fields hide their own labels. Each field
  // still gets a label of its own, such as "Box length", to tell it from its neighbours.
  const fieldProps = { ...props, hideLabel: true, className: "w-20" };
  return (
    <fieldset className="col-span-2 mt-1 grid grid-cols-[auto_1fr] items-start gap-x-4 gap-y-2 text-ink-2 text-label">
      <legend className="mb-1.5 font-medium">
        Default box size <span className="ml-1 font-normal text-ink-3">Optional</span>
      </legend>
      <span className="flex h-field items-center">Size</span>
      <div className="flex gap-1.5">
        {SIDES.map((side, index) => (
          <Fragment key={side}>
            {index > 0 && <span className="flex h-field items-center">×</span>}
            <NumberField
              {...fieldProps}
              name={`box.${side}`}
              label={`Box ${side}`}
              placeholder={side[0]?.toUpperCase()}
            />
          </Fragment>
        ))}
        <SelectField
          {...fieldProps}
          name="box.dimension_unit"
          label="Size unit"
          options={BOX_UNITS.dimension_unit}
        />
      </div>
      <span className="flex h-field items-center">Weight</span>
      <div className="flex gap-1.5">
        <NumberField {...fieldProps} name="box.weight" label="Box weight" placeholder="0" />
        <SelectField
          {...fieldProps}
          name="box.weight_unit"
          label="Weight unit"
          options={BOX_UNITS.weight_unit}
        />
      </div>
      <p className="col-span-2 text-ink-3">
        New boxes start with this size and weight; you can change each box when packing.
      </p>
    </fieldset>
  );
}
