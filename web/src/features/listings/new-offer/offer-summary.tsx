/*
 * Turns the current draft into label and value rows for the read-only summary. Sleek first builds
 * the payload with `buildOfferPayload` and lists what that contains, while Aura reads the form's
 * raw text. Both row builders take the same arguments and share the limit rows, so `OfferSummary`
 * can call whichever one the layout selects. Nothing is stored: the rows are rebuilt on each
 * render.
 */
import { joinWithDots } from "#shared/format.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { buildOfferPayload, type OfferDraft } from "../offer-draft.ts";
import { conditionLabel } from "../offer-terms.ts";
import { type Fact, ListingFactsList } from "../parts/facts.tsx";
import {
  FULFILLMENT_LABELS,
  formatLimits,
  formatOptionalMoney,
  formatPrep,
  humanizeCodes,
} from "../parts/format.ts";
import type { OfferFlow } from "./use-offer-draft.ts";

/**
 * The payload rows fall back to this with `??`, which replaces null or undefined. The form rows
 * use `||`, because a blank form field is an empty string, which `??` would let through. The same
 * goes for `NO_TYPE`.
 */
const NO_SKU = "Made from your SKU format when saved";
const NO_TYPE = "The catalog's, or Amazon's generic PRODUCT";
/**
 * A typed price has no label, so null leaves the amount standing alone in the "Price" row.
 */
const PRICE_SOURCES = {
  manual: null,
  buy_box_stored: "Buy Box (stored)",
  buy_box_fetched: "Buy Box (fetched)",
};

/**
 * `currency` comes after the spread, so it wins over any field of that name in the draft.
 */
const getLimitRows = (form: OfferDraft, currency?: string | null): Fact[] => [
  ["Min / max", formatLimits({ ...form, currency })],
  ["MAP", formatOptionalMoney(form.map_price, currency)],
];

function getPayloadRows(form: OfferDraft, currency?: string | null): Fact[] {
  const payload = buildOfferPayload(form);
  // The text shows whether anything was entered, and the payload shows whether it became a finite
  // number. A quantity of 0 passes the number check and is shown as 0, whereas a handling time of
  // 0 is falsy and gives null below.
  const hasValidQuantity = form.quantity.trim() !== "" && Number.isFinite(payload.quantity);
  // FBM offers list stock and shipping, other offers list prep. `formatPrep` gets an empty list
  // here because the prep types have a row of their own.
  const shippingRows: Fact[] =
    payload.fulfillment === "FBM"
      ? [
          ["Quantity", hasValidQuantity ? payload.quantity : null],
          ["Handling time", payload.handling_time_days ? `${payload.handling_time_days} days` : null],
          ["Shipping template", payload.merchant_shipping_group],
        ]
      : [
          ["FBA prep", formatPrep(payload.prep_category, [])],
          ["Prep types", humanizeCodes(payload.prep_types)],
        ];
  return [
    ["ASIN", payload.asin],
    ["SKU", payload.sku ?? NO_SKU],
    ["Product type", payload.product_type ?? NO_TYPE],
    ["Condition", conditionLabel(payload.condition)],
    ["Fulfillment", FULFILLMENT_LABELS[payload.fulfillment]],
    [
      "Price",
      joinWithDots(formatOptionalMoney(payload.price, currency), PRICE_SOURCES[payload.price_source]),
    ],
    ...getLimitRows(form, currency),
    ...shippingRows,
    ["Condition note", payload.condition_note],
    ["Unit cost", formatOptionalMoney(payload.cost, currency)],
    ["Supplier", payload.supplier],
  ];
}

function getFormRows(form: OfferDraft, currency?: string | null): Fact[] {
  const { quantity, handling_time_days: days } = form;
  const isFba = form.fulfillment === "FBA";
  // Gaps are spelled out inside the one line: a quantity of "5" with no handling time joins "FBM",
  // "5 units" and "handling time not set".
  const fbmText = joinWithDots(
    "FBM",
    quantity ? `${quantity} units` : "quantity not set",
    days ? `${days} days handling` : "handling time not set",
  );
  return [
    ["ASIN", form.asin],
    ["Product type", form.product_type || NO_TYPE],
    ["Condition", conditionLabel(form.condition)],
    ["Price", formatOptionalMoney(form.price, currency)],
    ...getLimitRows(form, currency),
    ["Fulfillment", isFba ? FULFILLMENT_LABELS.FBA : fbmText],
    ["SKU", form.sku || NO_SKU],
    ["FBA prep", isFba ? formatPrep(form.prep_category, form.prep_types) : null],
    ["Cost", formatOptionalMoney(form.cost, currency)],
    ["Supplier", form.supplier],
  ];
}

const getRows = byLayout(getPayloadRows, getFormRows);

export function OfferSummary({ flow, className }: { flow: OfferFlow; className?: string }) {
  const currency = useCurrency();
  return (
    <ListingFactsList
      rows={getRows(flow.form, currency)}
      empty={<MutedText>Not set</MutedText>}
      className={className}
    />
  );
}
