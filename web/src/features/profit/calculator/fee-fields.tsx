import { CalcChoice, CalcField, FieldGrid, FieldsHeading } from "./calc-field.tsx";
import { CalcRows } from "./calc-rows.tsx";
import type { CalcForm } from "./use-calculator-form.ts";

export const FeeFields = ({ form }: { form: CalcForm }) => (
  <>
    <FieldsHeading>Referral fee</FieldsHeading>
    <CalcChoice
      form={form}
      name="referral_mode"
      legend="Entered as"
      hideLegend
      options={{ rate: "% of price", amount: "Fixed amount", schedule: "Tiered schedule (advanced)" }}
      fields={{ rate: "referral_rate", amount: "referral_amount", schedule: "referral_tiers" }}
    />
    <ReferralFields form={form} />

    <FieldsHeading>Fulfilment fee</FieldsHeading>
    <CalcChoice
      form={form}
      name="fulfillment_mode"
      legend="Entered as"
      hideLegend
      options={{ fee: "Single fee", bands: "By price band" }}
      fields={{ fee: "fulfillment_fee", bands: "fulfillment_bands" }}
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

const MinimumFee = ({ form }: { form: CalcForm }) => (
  <CalcField form={form} name="referral_min_fee" label="Minimum referral fee" prefix="$" />
);

function ReferralFields({ form }: { form: CalcForm }) {
  switch (form.values.referral_mode) {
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
    case "schedule":
      return (
        <>
          <CalcChoice
            form={form}
            name="tier_basis"
            legend="Tier basis"
            options={{ whole: "Whole price", marginal: "Marginal" }}
          />
          <p className="text-ink-3 text-label">
            Tiers by sale price. Leave “up to” blank on the last tier for no upper limit.{" "}
            {form.values.tier_basis === "whole"
              ? "Whole: the tier containing the price sets the rate for the whole price."
              : "Marginal: each tier's rate applies only to the part of the price inside it."}
          </p>
          <CalcRows
            form={form}
            list="referral_tiers"
            item="tier"
            newRow={{ up_to: "", rate_pct: "" }}
            least={1}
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
          </CalcRows>
          <FieldGrid>
            <MinimumFee form={form} />
          </FieldGrid>
        </>
      );
  }
}

const FulfillmentFields = ({ form }: { form: CalcForm }) =>
  form.values.fulfillment_mode === "fee" ? (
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
    <CalcRows form={form} list="fulfillment_bands" item="band" newRow={{ up_to: "", fee: "" }}>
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
    </CalcRows>
  );
