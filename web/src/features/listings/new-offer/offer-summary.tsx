import { dotted } from "#shared/format.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import { buildOfferPayload, type OfferDraft } from "../offer-draft.ts";
import { conditionLabel } from "../offer-terms.ts";
import { type Fact, ListingFactsList } from "../parts/facts.tsx";
import { FULFILLMENT_LABELS, humanizeCodes, limitsText, optionalMoney, prepText } from "../parts/words.ts";
import type { OfferFlow } from "./use-offer-draft.ts";

const NO_SKU = "Made from your SKU format when saved";
const NO_TYPE = "The catalog's, or Amazon's generic PRODUCT";
const PRICE_SOURCES = {
  manual: null,
  buy_box_stored: "Buy Box (stored)",
  buy_box_fetched: "Buy Box (fetched)",
};

const limitRows = (form: OfferDraft, currency?: string | null): Fact[] => [
  ["Min / max", limitsText({ ...form, currency })],
  ["MAP", optionalMoney(form.map_price, currency)],
];

function sentRows(form: OfferDraft, currency?: string | null): Fact[] {
  const body = buildOfferPayload(form);
  const shipping: Fact[] =
    body.fulfillment === "FBM"
      ? [
          ["Quantity", form.quantity.trim() && Number.isFinite(body.quantity) ? body.quantity : null],
          ["Handling time", body.handling_time_days ? `${body.handling_time_days} days` : null],
          ["Shipping template", body.merchant_shipping_group],
        ]
      : [
          ["FBA prep", prepText(body.prep_category, [])],
          ["Prep types", humanizeCodes(body.prep_types)],
        ];
  return [
    ["ASIN", body.asin],
    ["SKU", body.sku ?? NO_SKU],
    ["Product type", body.product_type ?? NO_TYPE],
    ["Condition", conditionLabel(body.condition)],
    ["Fulfillment", FULFILLMENT_LABELS[body.fulfillment]],
    ["Price", dotted(optionalMoney(body.price, currency), PRICE_SOURCES[body.price_source])],
    ...limitRows(form, currency),
    ...shipping,
    ["Condition note", body.condition_note],
    ["Unit cost", optionalMoney(body.cost, currency)],
    ["Supplier", body.supplier],
  ];
}

function typedRows(form: OfferDraft, currency?: string | null): Fact[] {
  const { quantity, handling_time_days: days } = form;
  const isFba = form.fulfillment === "FBA";
  const fbm = dotted(
    "FBM",
    quantity ? `${quantity} units` : "quantity not set",
    days ? `${days} days handling` : "handling time not set",
  );
  return [
    ["ASIN", form.asin],
    ["Product type", form.product_type || NO_TYPE],
    ["Condition", conditionLabel(form.condition)],
    ["Price", optionalMoney(form.price, currency)],
    ...limitRows(form, currency),
    ["Fulfillment", isFba ? FULFILLMENT_LABELS.FBA : fbm],
    ["SKU", form.sku || NO_SKU],
    ["FBA prep", isFba ? prepText(form.prep_category, form.prep_types) : null],
    ["Cost", optionalMoney(form.cost, currency)],
    ["Supplier", form.supplier],
  ];
}

const rowsOf = byLayout(sentRows, typedRows);

export function OfferSummary({ flow, className }: { flow: OfferFlow; className?: string }) {
  const currency = useCurrency();
  return (
    <ListingFactsList
      rows={rowsOf(flow.form, currency)}
      empty={<Muted>Not set</Muted>}
      className={className}
    />
  );
}
