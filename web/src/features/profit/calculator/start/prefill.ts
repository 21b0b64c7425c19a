/** The initial values of the form. They come from the user's settings, but a product's own values override them. */
import type { Decimal } from "#core/api/records/common.ts";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type { StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { formatCurrency, formatDate, toNumberOrNull } from "#shared/format.ts";
import { toMoneyText } from "#ui/form/number-text.ts";
import type { FieldNotes } from "../calc-field.tsx";
import { CALCULATOR_DEFAULTS, type CalculatorFormValues } from "../form-values.ts";
import type { TextFieldName } from "../groups.ts";

const SETTINGS_NOTE = "From your settings";

/**
 * These names are the same in the settings and in the form, which lets one loop copy them. A
 * setting with a different form name needs its own call.
 */
const COPIED_SETTINGS = [
  "min_profit",
  "min_roi_pct",
  "min_margin_pct",
  "acquisition_tax_pct",
  "prep_cost",
  "advertising_pct",
  "returns_allowance_pct",
  "overhead_per_unit",
  "misc_fee_pct",
] as const;
const FBA_ONLY_FIELDS = [
  "fulfillment_fee",
  "inbound_shipping",
  "inbound_placement_fee",
  "storage_fee",
] as const;

/**
 * Missing or unreadable values count as 0, so they give false.
 */
const isAboveZero = (value: unknown) => (toNumberOrNull(value) ?? 0) > 0;

/**
 * Returns only the fields the settings decide, each with a note on its origin. A field that isn't
 * set here keeps the calculator's default in getInitialValues.
 */
export function prefillFromSettings(settings: Partial<StoredSourcingSettings>, fulfillment?: Fulfillment) {
  const values: Partial<CalculatorFormValues> = {};
  const notes: FieldNotes = {};
  function setField(name: TextFieldName, value: string, noteSuffix = ""): void {
    Object.assign(values, { [name]: value });
    // The note is stored with the value it describes, so the two can be compared later.
    notes[name] = { value, note: SETTINGS_NOTE + noteSuffix };
  }
  // A setting of 0 is copied, while a missing one is skipped and leaves the default in place.
  function copyAmount(name: TextFieldName, value: Decimal | null | undefined, noteSuffix?: string): void {
    if (toNumberOrNull(value) !== null) setField(name, toMoneyText(value), noteSuffix);
  }

  for (const name of COPIED_SETTINGS) copyAmount(name, settings[name]);
  if (settings.roi_basis === "acquisition" || settings.roi_basis === "landed_cost")
    setField("roi_basis", settings.roi_basis);

  // The product's fulfilment takes precedence over the default in the settings. The FBM branch
  // returns early, so none of the inbound and storage rules below apply to it.
  if ((fulfillment ?? settings.default_fulfillment) === "FBM") {
    for (const name of FBA_ONLY_FIELDS) setField(name, "0", ": you fulfil orders yourself (FBM)");
    const amount = toMoneyText(settings.fbm_shipping_per_unit);
    // FBM shipping has no field of its own here and becomes a custom cost per unit. Without an
    // amount the list is empty.
    values.custom_costs = isAboveZero(amount) ? [{ label: "FBM shipping", amount, kind: "per_unit" }] : [];
    return { values, notes };
  }

  const { inbound_shipping_per_lb: perPound, inbound_placement_fee_per_unit: placementFee } = settings;
  // The rate per pound is only mentioned in the note and not added to the amount, and the note
  // appears only if there is a shipping amount to copy.
  const weightNote = isAboveZero(perPound)
    ? `; add ${formatCurrency(perPound)} per lb of the product's weight`
    : "";
  copyAmount("inbound_shipping", settings.inbound_shipping_per_unit, weightNote);

  // A fee above zero wins over the placement option. If neither applies, the field isn't
  // prefilled.
  if (isAboveZero(placementFee)) copyAmount("inbound_placement_fee", placementFee);
  else if (settings.inbound_placement === "amazon_optimized")
    setField("inbound_placement_fee", "0", ": Amazon-optimized split, no placement fee");

  // Zero is filled in only when there is no storage time. With 2 months and no fee, the field is
  // left alone, as the cost isn't known.
  if (isAboveZero(settings.storage_fee_per_unit)) copyAmount("storage_fee", settings.storage_fee_per_unit);
  else if (!isAboveZero(settings.storage_months)) setField("storage_fee", "0", ": no storage time");
  return { values, notes };
}

/**
 * Lays the product's own figures over the prefilled form. The spread of the old values comes
 * first, so fields that aren't listed survive.
 */
function overlayProductAnalysis(
  { quick_info: quickInfo, fees, fees_current, profit, fulfillment }: ProductAnalysis,
  values: CalculatorFormValues,
): CalculatorFormValues {
  const getAmount = (key: string) => profit.lines.find((it) => it.key === key)?.amount;
  // Prefers the amount from the product's profit lines and falls back to the form's value. A line
  // of 1.2 replaces a prefilled 0.90.
  const getLineAmount = (key: TextFieldName) => toMoneyText(getAmount(key) ?? values[key]);
  // If Amazon quoted its fees for another price, the quoted referral fee doesn't apply.
  const referralFee = fees_current === false ? getAmount("referral_fee") : fees?.referral_fee;
  // The referral mode switches to a fixed amount only if there is a fee. A fee of 0 counts as one,
  // because the test is for null.
  return {
    ...values,
    sale_price: toMoneyText(quickInfo.sale_price),
    acquisition_cost: toMoneyText(quickInfo.cost_price),
    ...(referralFee != null && { referral_mode: "amount", referral_amount: toMoneyText(referralFee) }),
    fulfillment_mode: "fee",
    fulfillment_fee: fulfillment === "FBM" ? "0" : toMoneyText(fees?.fulfillment_fee),
    variable_closing_fee: toMoneyText(fees?.variable_closing_fee ?? values.variable_closing_fee),
    other_amazon_fees: toMoneyText(fees?.other_fees ?? values.other_amazon_fees),
    inbound_shipping: getLineAmount("inbound_shipping"),
    prep_cost: getLineAmount("prep_cost"),
    inbound_placement_fee: getLineAmount("inbound_placement_fee"),
    storage_fee: getLineAmount("storage_fee"),
  };
}

export function getInitialValues(
  settings: StoredSourcingSettings | undefined,
  product: ProductAnalysis | undefined,
) {
  const prefill = settings && prefillFromSettings(settings, product?.fulfillment);
  // Later spreads win, so settings override the defaults. Spreading undefined adds nothing, which
  // covers the case without settings.
  const values = { ...CALCULATOR_DEFAULTS, ...prefill?.values };
  if (!product) return { values, notes: prefill?.notes };
  const productValues = overlayProductAnalysis(product, values);
  // Without a sale price this is a falsy value, and spreading it below adds no note.
  const priceNote = productValues.sale_price && {
    sale_price: { value: productValues.sale_price, note: `The price on ${formatDate(product.retrieved_at)}` },
  };
  return { values: productValues, notes: { ...prefill?.notes, ...priceNote } };
}
