import { useId } from "react";
import { useLeadOf } from "#features/sourcing/use-lead-of.ts";
import { currencyCode, formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { ToggleGroup, ToggleGroupItem } from "#ui/controls/toggle-group.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { prepTypeLabel } from "../../amazon-names.ts";
import { useCatalogItem } from "../../data/queries.ts";
import { OFFER_CONDITIONS, PREP_CATEGORIES, PREP_TYPES } from "../../offer-terms.ts";
import { ChoiceField } from "../../parts/choice-field.tsx";
import { ListingErrorAlert, Note } from "../../parts/notices.tsx";
import { FULFILLMENT_LABELS, humanizeCode } from "../../parts/words.ts";
import { BuyBoxBlock } from "./buy-box-block.tsx";
import { AmountField, OfferField, type SectionProps } from "./offer-field.tsx";
import { useBuyBox } from "./use-buy-box.ts";

const HINTS = byLayout<Partial<Record<"template" | "max" | "cost" | "supplier", string>>>(
  {
    template: "Blank uses your default in Seller Central.",
    max: "Amazon blocks prices above it.",
    cost: "Used by {COST} in SKU formats.",
    supplier: "Used by {SUPPLIER} in SKU formats.",
  },
  {
    template: "Your shipping settings name or ID. Blank uses the default.",
    cost: "What one unit cost you; used for {COST} in SKU formats and your profit.",
  },
);
const priceHint = byLayout<(currency: string) => string | undefined>(
  () => undefined,
  (currency) => `Your selling price in ${currency}.`,
);
const NOTE = byLayout({ rows: 3 }, { rows: 2 });

const FULFILLMENTS = (["FBA", "FBM"] as const).map((value) => ({ value, label: FULFILLMENT_LABELS[value] }));
const PAIR = "grid items-start gap-4 @lg:grid-cols-2";
const TRIO = "grid items-start gap-4 @lg:grid-cols-3";

interface InLeadProps {
  value: string;
  isUsed: boolean;
  onUse: () => void;
}

const InLead = ({ value, isUsed, onUse }: InLeadProps) => (
  <>
    In its lead: {value}
    {!isUsed && (
      <>
        {" · "}
        <Button
          variant="link"
          aria-label={`Use ${value}`}
          className="text-label aura:text-label"
          onClick={onUse}
        >
          use
        </Button>
      </>
    )}
  </>
);

export function OfferTermsSection({ flow }: SectionProps) {
  const { form, set } = flow;
  const buyBox = useBuyBox(flow);
  const { data: lead } = useLeadOf(flow.asin);
  const currency = currencyCode(useCurrency());
  const { data: product } = useCatalogItem(flow.asin);
  const isSoldAsNew = product?.own_listings.some((it) => it.condition_type === "new_new");
  const mayBeReturned = form.condition !== "new_new" && isSoldAsNew;
  const leadCost = toNumberOrNull(lead?.acquisition_cost)?.toFixed(2);
  const leadSupplier = lead?.supplier_name;
  const noteId = useId();
  return (
    <div className="@container grid gap-4">
      <div className={PAIR}>
        <ChoiceField
          label="Condition"
          choices={OFFER_CONDITIONS}
          value={form.condition}
          onChange={(condition) => set({ condition })}
        />
        <FormField label="Fulfillment">
          <SegmentedFilter
            label="Fulfillment"
            items={FULFILLMENTS}
            value={form.fulfillment}
            onChange={(fulfillment) => set({ fulfillment })}
            className="min-h-field"
          />
        </FormField>
        <AmountField
          flow={flow}
          name="price"
          label="Price"
          optional={false}
          placeholder="0.00"
          hint={buyBox.priceNote ?? priceHint(currency)}
        />
        <BuyBoxBlock buyBox={buyBox} hasAsin={flow.asin !== null} />
      </div>
      <ListingErrorAlert error={buyBox.error} />
      {form.fulfillment === "FBM" && (
        <div className={TRIO}>
          <OfferField
            flow={flow}
            name="quantity"
            label="Quantity"
            inputMode="numeric"
            hint="Units you can ship now."
          />
          <OfferField
            flow={flow}
            name="handling_time_days"
            label="Handling time (days)"
            inputMode="numeric"
          />
          <OfferField
            flow={flow}
            name="merchant_shipping_group"
            label="Shipping template"
            optional
            words
            hint={HINTS.template}
          />
        </div>
      )}
      <div className={TRIO}>
        <AmountField
          flow={flow}
          name="min_price"
          label="Minimum price"
          hint="Amazon blocks prices below this."
        />
        <AmountField flow={flow} name="max_price" label="Maximum price" hint={HINTS.max} />
        <AmountField
          flow={flow}
          name="map_price"
          label="MAP"
          hint="Minimum advertised price, if the brand sets one."
        />
      </div>
      {form.condition !== "new_new" && (
        <FormField
          label="Condition note"
          htmlFor={noteId}
          optional
          hint="What a buyer should know about this unit's condition."
        >
          <Textarea
            id={noteId}
            rows={NOTE.rows}
            maxLength={1000}
            value={form.condition_note}
            onChange={({ target }) => set({ condition_note: target.value })}
          />
        </FormField>
      )}
      {form.fulfillment === "FBA" && <PrepFields flow={flow} />}
      <div className={PAIR}>
        <AmountField
          flow={flow}
          name="cost"
          label="Unit cost"
          hint={
            mayBeReturned ? (
              "For a returned unit, enter 0. Its cost was counted when it first sold."
            ) : leadCost ? (
              <InLead
                value={formatCurrency(leadCost, currency) ?? leadCost}
                isUsed={form.cost === leadCost}
                onUse={() => set({ cost: leadCost })}
              />
            ) : (
              HINTS.cost
            )
          }
        />
        <OfferField
          flow={flow}
          name="supplier"
          label="Supplier"
          optional
          words
          maxLength={120}
          hint={
            leadSupplier ? (
              <InLead
                value={leadSupplier}
                isUsed={form.supplier === leadSupplier}
                onUse={() => set({ supplier: leadSupplier })}
              />
            ) : (
              HINTS.supplier
            )
          }
        />
      </div>
    </div>
  );
}

const PREP = byLayout<{ heading?: string; category: string; types: string; mostTypes: number }>(
  { category: "FBA prep category", types: "FBA prep types", mostTypes: PREP_TYPES.length },
  { heading: "FBA prep", category: "Prep category", types: "Prep types", mostTypes: 8 },
);
const PREP_NOTE =
  "Stored with the listing and applied when you create the inbound shipment. Zanquill doesn't send it with the listing.";
const PREP_CHOICES = PREP_CATEGORIES.map((value) => ({ value, label: humanizeCode(value) }));

const PrepFields = ({ flow: { form, set } }: SectionProps) => (
  <div className="grid gap-4 border-rule border-y py-4">
    {PREP.heading && (
      <div>
        <h3 className="font-semibold text-ink">{PREP.heading}</h3>
        <Note>{PREP_NOTE}</Note>
      </div>
    )}
    <ChoiceField
      label={PREP.category}
      optional
      hint={!PREP.heading && PREP_NOTE}
      none="Not set"
      choices={PREP_CHOICES}
      value={form.prep_category}
      onChange={(prep_category) => set({ prep_category })}
      className="*:[select]:max-w-80"
    />
    <FormField label={PREP.types}>
      <ToggleGroup
        type="multiple"
        variant="outline"
        size="sm"
        spacing={1.5}
        aria-label={PREP.types}
        value={form.prep_types}
        onValueChange={(prep_types) => prep_types.length <= PREP.mostTypes && set({ prep_types })}
        className="flex-wrap"
      >
        {PREP_TYPES.map((type) => (
          <ToggleGroupItem key={type} value={type} title={prepTypeLabel(type)}>
            {humanizeCode(type)}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
    </FormField>
  </div>
);
