/*
 * Renders the commercial terms of a new offer: condition, fulfillment, prices, stock, prep, cost
 * and supplier. Inputs read from the form in `flow` and write back to it, so the condition and
 * fulfillment chosen at the top decide which groups appear further down. Suggestions come from two
 * sources: the Buy Box for the price, and the product's sourcing lead for cost and supplier. Lead
 * values are shown as hints and enter the form only when the user clicks "use".
 */
import { type ReactNode, useId } from "react";
import { useProductLead } from "#features/sourcing/use-product-lead.ts";
import { formatCurrency, toCurrencyCode, toNumberOrNull } from "#shared/format.ts";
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
import { FULFILLMENT_LABELS, humanizeCode } from "../../parts/format.ts";
import { ListingErrorAlert, Note } from "../../parts/notices.tsx";
import { BuyBoxBlock } from "./buy-box-block.tsx";
import { AmountField, OfferField, type SectionProps } from "./offer-field.tsx";
import { useBuyBox } from "./use-buy-box.ts";

/**
 * Keys are optional because the layouts explain different fields. A missing key leaves that field
 * without a hint, as with `max` and `supplier` in the second set.
 */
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
const getPriceHint = byLayout<(currency: string) => string | undefined>(
  () => undefined,
  (currency) => `Your selling price in ${currency}.`,
);
const NOTE_PROPS = byLayout({ rows: 3 }, { rows: 2 });

const FULFILLMENT_OPTIONS = (["FBA", "FBM"] as const).map((value) => ({
  value,
  label: FULFILLMENT_LABELS[value],
}));
const TWO_COLUMNS = "grid items-start gap-4 @lg:grid-cols-2";
const THREE_COLUMNS = "grid items-start gap-4 @lg:grid-cols-3";

interface LeadValueProps {
  value: string;
  canUse: boolean;
  onUse: () => void;
}

/**
 * The button disappears once the form already holds the value, or when the value can't be used as
 * it stands. The text stays in both cases, so the user can still compare.
 */
const LeadValueHint = ({ value, canUse, onUse }: LeadValueProps) => (
  <>
    In its lead: {value}
    {canUse && (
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

/**
 * FBM shows quantity, handling time and shipping template, while FBA shows the prep fields
 * instead. The condition note appears for every condition except `new_new`. Switching only hides
 * inputs: nothing here resets the values they had.
 */
export function OfferTermsSection({ flow }: SectionProps) {
  const { form, set } = flow;
  // Called once, with the result shared by the price hint, the Buy Box block and the error alert.
  // A second call would keep its own fetched records and its own note, so the price hint could
  // miss a price applied from the block.
  const buyBox = useBuyBox(flow);
  const currency = toCurrencyCode(useCurrency());
  const noteId = useId();
  return (
    <div className="@container grid gap-4">
      <div className={TWO_COLUMNS}>
        <ChoiceField
          label="Condition"
          options={OFFER_CONDITIONS}
          value={form.condition}
          onChange={(condition) => set({ condition })}
        />
        <FormField label="Fulfillment">
          <SegmentedFilter
            label="Fulfillment"
            items={FULFILLMENT_OPTIONS}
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
          hint={buyBox.priceNote ?? getPriceHint(currency)}
        />
        <BuyBoxBlock buyBox={buyBox} hasAsin={flow.asin !== null} />
      </div>
      <ListingErrorAlert error={buyBox.error} />
      {form.fulfillment === "FBM" && (
        <div className={THREE_COLUMNS}>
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
            allowsSpaces
            hint={HINTS.template}
          />
        </div>
      )}
      <div className={THREE_COLUMNS}>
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
            rows={NOTE_PROPS.rows}
            maxLength={1000}
            value={form.condition_note}
            onChange={({ target }) => set({ condition_note: target.value })}
          />
        </FormField>
      )}
      {form.fulfillment === "FBA" && <PrepFields flow={flow} />}
      <CostFields flow={flow} currency={currency} />
    </div>
  );
}

/**
 * Works out which hint goes under cost and supplier. Both lookups use the normalized ASIN, which
 * is null until the ASIN is complete.
 */
function CostFields({ flow, currency }: SectionProps & { currency: string }) {
  const { form, set } = flow;
  const { data: lead } = useProductLead(flow.asin);
  const { data: product } = useCatalogItem(flow.asin);
  // Undefined until the product is loaded, which counts as not sold as new, so the advice about
  // returned units waits for the data.
  const isSoldAsNew = product?.own_listings.some((it) => it.condition_type === "new_new");
  const isPossiblyReturned = form.condition !== "new_new" && isSoldAsNew;
  // Two decimals, to match how the form stores an applied value: a cost of 12.5 becomes "12.50".
  // The later comparison with `form.cost` is between strings, so a typed "12.5" still offers the
  // button. A cost of zero becomes "0.00", which is a non-empty string and therefore still shown.
  const leadCost = toNumberOrNull(lead?.acquisition_cost)?.toFixed(2);
  const leadSupplier = lead?.supplier_name;

  // The most specific hint wins: advice for a returned unit, then the lead's cost, then the
  // layout's general text. The returned case must come first, because the lead's cost would
  // contradict the advice to enter 0. In a currency other than USD the lead's cost is shown
  // without the button, since copying it would put a dollar amount in a field of another currency.
  let costHint: ReactNode = HINTS.cost;
  if (isPossiblyReturned) costHint = "For a returned unit, enter 0. Its cost was counted when it first sold.";
  else if (leadCost)
    costHint = (
      <LeadValueHint
        // A lead's cost is always in dollars.
        value={formatCurrency(leadCost) ?? leadCost}
        canUse={currency === "USD" && form.cost !== leadCost}
        onUse={() => set({ cost: leadCost })}
      />
    );
  const supplierHint = leadSupplier ? (
    <LeadValueHint
      value={leadSupplier}
      canUse={form.supplier !== leadSupplier}
      onUse={() => set({ supplier: leadSupplier })}
    />
  ) : (
    HINTS.supplier
  );
  return (
    <div className={TWO_COLUMNS}>
      <AmountField flow={flow} name="cost" label="Unit cost" hint={costHint} />
      <OfferField
        flow={flow}
        name="supplier"
        label="Supplier"
        optional
        allowsSpaces
        maxLength={120}
        hint={supplierHint}
      />
    </div>
  );
}

/**
 * `heading` also decides where the prep note goes: under the heading if there is one, otherwise as
 * the hint of the category field. With `maxTypes` equal to the number of types, the first layout
 * has no effective limit.
 */
const PREP = byLayout<{ heading?: string; category: string; types: string; maxTypes: number }>(
  { category: "FBA prep category", types: "FBA prep types", maxTypes: PREP_TYPES.length },
  { heading: "FBA prep", category: "Prep category", types: "Prep types", maxTypes: 8 },
);
const PREP_NOTE =
  "Stored with the listing and applied when you create the inbound shipment. Zanquill doesn't send it with the listing.";
const PREP_CATEGORY_OPTIONS = PREP_CATEGORIES.map((value) => ({ value, label: humanizeCode(value) }));

/**
 * A selection over `maxTypes` is dropped whole rather than cut short. With a limit of 8 and 8
 * types chosen, pressing a ninth delivers 9 values, the comparison fails and the form keeps its 8.
 * Removing one delivers 7 and goes through.
 */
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
      emptyLabel="Not set"
      options={PREP_CATEGORY_OPTIONS}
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
        onValueChange={(prep_types) => prep_types.length <= PREP.maxTypes && set({ prep_types })}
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
