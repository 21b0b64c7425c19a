/*
 * Lays out the inputs for Amazon's fees. The referral and the fulfilment fee can each be entered
 * in different ways: a choice writes the mode into the form, and a component below it watches that
 * mode and shows the matching fields. Only the fee of the chosen mode goes into the request, so
 * the mode decides which numbers count, not just which are visible. The remaining fees are plain
 * amounts without a mode.
 */
import { useWatch } from "react-hook-form";
import { FieldRows } from "#ui/form/field-rows.tsx";
import { FieldGrid } from "#ui/form/form.tsx";
import { CalcChoice, CalcField, type CalcForm, FieldsHeading } from "./calc-field.tsx";

/**
 * Each option names in `field` the value that its mode uses. These names have to agree with the
 * inputs that ReferralFields and FulfillmentFields show for the same mode.
 */
export const FeeFields = ({ form }: { form: CalcForm }) => (
  <>
    <FieldsHeading>Referral fee</FieldsHeading>
    <CalcChoice
      form={form}
      name="referral_mode"
      label="Entered as"
      hideLabel
      options={[
        { value: "rate", label: "% of price", field: "referral_rate" },
        { value: "amount", label: "Fixed amount", field: "referral_amount" },
        { value: "schedule", label: "Tiered schedule (advanced)", field: "referral_tiers" },
      ]}
    />
    <ReferralFields form={form} />

    <FieldsHeading>Fulfilment fee</FieldsHeading>
    <CalcChoice
      form={form}
      name="fulfillment_mode"
      label="Entered as"
      hideLabel
      options={[
        { value: "fee", label: "Single fee", field: "fulfillment_fee" },
        { value: "bands", label: "By price band", field: "fulfillment_bands" },
      ]}
    />
    <FulfillmentFields form={form} />

    <FieldsHeading>Other Amazon fees</FieldsHeading>
    <FieldGrid>
      <CalcField
        form={form}
        name="variable_closing_fee"
        label="Variable closing fee"
        prefix="$"
        hint="Media categories only."
      />
      <CalcField
        form={form}
        name="inbound_placement_fee"
        label="Inbound placement fee"
        prefix="$"
        hint="Per unit, for the shipment split you choose."
      />
      <CalcField form={form} name="storage_fee" label="Storage fee per unit" prefix="$" />
      <CalcField
        form={form}
        name="other_amazon_fees"
        label="Other Amazon fees"
        prefix="$"
        hint="Per-item fee (Individual plan), digital services fee and the rest of Amazon's estimate."
      />
    </FieldGrid>
  </>
);

/**
 * Shared by the "rate" and "schedule" modes, which both bind it to the same value. The "amount"
 * mode leaves it out, because a fixed fee is sent with a minimum of "0".
 */
const MinimumFee = ({ form }: { form: CalcForm }) => (
  <CalcField form={form} name="referral_min_fee" label="Minimum referral fee" prefix="$" />
);

/**
 * Shows the inputs of the chosen referral mode. There's a case for each of the three options above
 * and no default, so a new mode needs both an option and a case, or nothing appears under the
 * choice.
 */
function ReferralFields({ form }: { form: CalcForm }) {
  // Watches just these two values, so typing a rate doesn't render this component again. The basis
  // is only needed for the explanation in the "schedule" case.
  const [mode, basis] = useWatch({ control: form.control, name: ["referral_mode", "tier_basis"] });
  switch (mode) {
    case "rate":
      return (
        <FieldGrid>
          <CalcField form={form} name="referral_rate" label="Referral fee rate" suffix="%" />
          <MinimumFee form={form} />
        </FieldGrid>
      );
    case "amount":
      return (
        <FieldGrid>
          <CalcField form={form} name="referral_amount" label="Referral fee amount" prefix="$" />
        </FieldGrid>
      );
    // The basis changes the fee a lot. With 8% up to $10 and 15% above, a price of $20 costs 15%
    // of 20 = $3.00 as "whole", but 0.80 + 1.50 = $2.30 as "marginal". The tiers must ascend and
    // only the last may have a blank limit. `minRows` keeps one tier, as a schedule without any
    // has no rate.
    case "schedule":
      return (
        <>
          <CalcChoice
            form={form}
            name="tier_basis"
            label="Tier basis"
            options={[
              { value: "whole", label: "Whole price" },
              { value: "marginal", label: "Marginal" },
            ]}
          />
          <p className="text-ink-3 text-label">
            Tiers by sale price. Leave “up to” blank on the last tier for no upper limit.{" "}
            {basis === "whole"
              ? "Whole: the tier containing the price sets the rate for the whole price."
              : "Marginal: each tier's rate applies only to the part of the price inside it."}
          </p>
          <FieldRows
            form={form}
            name="referral_tiers"
            rowName="tier"
            newRow={{ up_to: "", rate_pct: "" }}
            minRows={1}
          >
            {(index) => (
              <>
                <CalcField
                  form={form}
                  name={`referral_tiers.${index}.up_to`}
                  label={`Tier ${index + 1}: up to`}
                  prefix="$"
                  placeholder="No limit"
                />
                <CalcField form={form} name={`referral_tiers.${index}.rate_pct`} label="Rate" suffix="%" />
              </>
            )}
          </FieldRows>
          <FieldGrid>
            <MinimumFee form={form} />
          </FieldGrid>
        </>
      );
  }
}

/**
 * Shows one fee or a list of bands by sale price; every mode other than "fee" gets the bands.
 * Unlike the tiers, the bands have no minimum number of rows, so the list can be empty, and the
 * check then asks for at least one. A fee of 0 and a blank one differ: 0 is a known cost, while a
 * blank fee is sent as null and counts as missing. A blank "up to" is sent as null too, but there
 * it means no limit.
 */
const FulfillmentFields = ({ form }: { form: CalcForm }) =>
  useWatch({ control: form.control, name: "fulfillment_mode" }) === "fee" ? (
    <FieldGrid>
      <CalcField
        form={form}
        name="fulfillment_fee"
        label="FBA fulfillment fee"
        prefix="$"
        hint="Use 0 for self-fulfilled (FBM)."
      />
    </FieldGrid>
  ) : (
    <FieldRows form={form} name="fulfillment_bands" rowName="band" newRow={{ up_to: "", fee: "" }}>
      {(index) => (
        <>
          <CalcField
            form={form}
            name={`fulfillment_bands.${index}.up_to`}
            label={`Band ${index + 1}: price up to`}
            prefix="$"
            placeholder="No limit"
          />
          <CalcField form={form} name={`fulfillment_bands.${index}.fee`} label="Fee" prefix="$" />
        </>
      )}
    </FieldRows>
  );
