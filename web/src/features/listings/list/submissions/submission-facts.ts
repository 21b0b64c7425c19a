/*
 * Turns the raw fields of a submission into labels, yes-or-no facts and display rows for the table
 * and the detail panel. `submissionRequestRows` sends each payload entry through `formatField` and
 * drops the entries that give no text.
 */
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { formatDateTime } from "#shared/format.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { conditionLabel } from "../../offer-terms.ts";
import { humanizeCode, humanizeCodes, moneyText } from "../../parts/format.ts";

const SUBMISSION_KIND_LABELS = { create_offer: "New offer", price: "Price change", delete: "Delete" };

export const getKindLabel = ({ kind }: ListingSubmission) =>
  SUBMISSION_KIND_LABELS[kind] ?? humanizeCode(kind);

/**
 * In the first layout an Amazon status is enough to count as sent; the second requires
 * `submitted_at`.
 */
export const isSentSubmission = byLayout<(submission: ListingSubmission) => boolean>(
  ({ submitted_at, amazon_status }) => Boolean(submitted_at || amazon_status),
  ({ submitted_at }) => Boolean(submitted_at),
);

export const isResendableOffer = ({ kind, status }: ListingSubmission) =>
  kind === "create_offer" && ["draft", "failed", "not_sent"].includes(status);

const FIELD_LABELS = new Map([
  ["asin", "ASIN"],
  ["sku", "SKU"],
  ["map_price", "MAP"],
  ["handling_time_days", "Handling time (days)"],
  ["merchant_shipping_group", "Shipping template"],
  ["template_id", "SKU format"],
]);

function formatField(name: string, value: unknown, currency?: string | null): string | null {
  if (Array.isArray(value)) return humanizeCodes(value.map(String));
  // `typeof null` is "object", so null is dropped here too, while 0 and false continue as text.
  if (value === undefined || value === "" || typeof value === "object") return null;
  const text = String(value);
  if (name === "condition") return conditionLabel(text);
  // `map_price` ends in "price" and becomes money; `price_source` doesn't, so it reaches the next
  // test.
  if (name.endsWith("price") || name === "cost") return moneyText(text, currency);
  if (name === "price_source" || name === "prep_category") return humanizeCode(text);
  return name === "price_observed_at" ? formatDateTime(text) : text;
}

/** The fields of a request, in their original order. */
export const submissionRequestRows = (
  { payload, currency }: ListingSubmission,
  defaultCurrency?: string | null,
) =>
  Object.entries(payload ?? {}).flatMap(([name, value]) => {
    // The submission's own currency takes precedence over the default.
    const text = formatField(name, value, currency ?? defaultCurrency);
    // Returning an empty array makes `flatMap` skip the field.
    return text ? [[FIELD_LABELS.get(name) ?? humanizeCode(name), text] as const] : [];
  });
