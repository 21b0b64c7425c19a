/** Converts the buying criteria to form values and back. */

import type { IpRiskSettings } from "#core/api/records/ip-risk.ts";
import type { SourcingSettings, StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { normalizeIpRiskSettings } from "#features/ip-risk/settings.ts";
import { splitAndTrim } from "#ui/controls/typed-text.ts";
import { toFormText } from "#ui/form/number-text.ts";
import type { SourcingSettingsFormValues } from "./criteria-schema.ts";

/** Missing settings get their defaults, because a template only includes some of them. */
export const sourcingSettingsToForm = (
  record: Partial<StoredSourcingSettings>,
): SourcingSettingsFormValues => ({
  min_profit: toFormText(record.min_profit),
  min_roi_pct: toFormText(record.min_roi_pct),
  min_margin_pct: toFormText(record.min_margin_pct),
  max_bsr_pct: toFormText(record.max_bsr_pct),
  max_bsr: toFormText(record.max_bsr),
  max_offer_count: toFormText(record.max_offer_count),
  min_bsr_pct: toFormText(record.min_bsr_pct ?? 0),
  prep_cost: toFormText(record.prep_cost ?? 0),
  inbound_shipping_per_lb: toFormText(record.inbound_shipping_per_lb ?? 0),
  inbound_shipping_per_unit: toFormText(record.inbound_shipping_per_unit ?? 0),
  inbound_placement_fee_per_unit: toFormText(record.inbound_placement_fee_per_unit ?? 0),
  storage_fee_per_unit: toFormText(record.storage_fee_per_unit ?? 0),
  overhead_per_unit: toFormText(record.overhead_per_unit ?? 0),
  misc_fee_pct: toFormText(record.misc_fee_pct ?? 0),
  fbm_shipping_per_unit: toFormText(record.fbm_shipping_per_unit ?? 0),
  acquisition_tax_pct: toFormText(record.acquisition_tax_pct ?? 0),
  returns_allowance_pct: toFormText(record.returns_allowance_pct ?? 0),
  advertising_pct: toFormText(record.advertising_pct ?? 0),
  storage_months: toFormText(record.storage_months ?? 1),
  expected_sales_share_pct: toFormText(record.expected_sales_share_pct ?? 10),
  custom_roi_pct: toFormText(record.custom_roi_pct ?? 35),

  default_fulfillment: record.default_fulfillment ?? "FBA",
  roi_basis: record.roi_basis ?? "acquisition",
  inbound_placement: record.inbound_placement ?? "amazon_optimized",
  european_fulfillment: record.european_fulfillment ?? "EFN",
  ranks_prices_timeframe: record.ranks_prices_timeframe ?? "current",
  buybox_timeframe: record.buybox_timeframe ?? "avg90",
  analysis_condition: record.analysis_condition ?? "new",
  home_marketplace: record.home_marketplace || "amazon.com",
  seller_history_days: `${record.seller_history_days ?? 90}`,
  settings_template: record.settings_template ?? null,
  use_peak_storage: record.use_peak_storage === true,
  enable_cep_storage: record.enable_cep_storage === true,
  sale_price_prime_exclusive: record.sale_price_prime_exclusive === true,

  excluded_brands: record.excluded_brands?.join(", ") ?? "",
  ip_risk_brands: record.ip_risk_brands?.join(", ") ?? "",
  ...ipRiskToFormFields(normalizeIpRiskSettings(record.ip_risk)),
  sheets_columns: record.sheets_columns?.slice() ?? null,
  sheets_formulas: record.sheets_formulas?.map(({ header, template }) => ({ header, template })) ?? [],
});

/** Converts form values to settings. The schema must have validated and trimmed them already. */
export function sourcingSettingsFromForm(values: SourcingSettingsFormValues): SourcingSettings {
  // The flat IP risk fields are taken out so that the spread below doesn't send them beside the
  // nested ip_risk object. A new flat field has to be added here and in both IP risk mappers. The
  // ip_risk_brands field stays in the rest because it is a setting of its own, not a part of
  // ip_risk.
  const {
    ip_risk_enabled,
    ip_risk_window_days,
    ip_risk_sensitivity,
    ip_risk_lifecycle_enrichment,
    ip_risk_cache_hours,
    ip_risk_brand_level,
    ip_risk_filter,
    ...fields
  } = values;
  // The spread comes first so that the converted values below replace the raw text. Fields that
  // aren't listed, such as prep_cost, are passed on as text. The || tests turn a blank into null
  // but keep a typed "0", which is a non-empty string and so a real target. Counts become numbers,
  // so a max_bsr of "007" is saved as 7.
  return {
    ...fields,
    min_profit: values.min_profit || null,
    min_roi_pct: values.min_roi_pct || null,
    min_margin_pct: values.min_margin_pct || null,
    max_bsr_pct: values.max_bsr_pct || null,
    max_bsr: values.max_bsr ? Number(values.max_bsr) : null,
    max_offer_count: values.max_offer_count ? Number(values.max_offer_count) : null,
    seller_history_days: HISTORY_DAYS[values.seller_history_days],
    excluded_brands: splitBrandList(values.excluded_brands),
    ip_risk_brands: splitBrandList(values.ip_risk_brands),
    ip_risk: ipRiskFromFormFields(values),
  };
}

/**
 * Turns the text of the choice into a number while keeping the literal types 30, 90, 180 and 365.
 * The keys must cover the schema's seller_history_days values, or the lookup no longer compiles.
 */
const HISTORY_DAYS = { 30: 30, 90: 90, 180: 180, 365: 365 } as const;

/** Removes duplicates, ignoring case. The first spelling wins. */
export function splitBrandList(text: string): string[] {
  // Keyed by the lower-case name, with the spelling to keep as the value.
  const brands = new Map<string, string>();
  // Commas and line breaks separate brands, but semicolons don't. "Acme, ,ACME\nBolt; Nut, "
  // therefore ends as Acme and "Bolt; Nut", with the blank pieces dropped.
  for (const brand of splitAndTrim(text, /[,\r\n]/)) {
    // Without the has() check, a later ACME would overwrite the spelling Acme, because set()
    // replaces the value of an existing key.
    if (!brands.has(brand.toLowerCase())) brands.set(brand.toLowerCase(), brand);
  }
  // A Map iterates in insertion order, so brands keep the order in which they first appeared.
  return [...brands.values()];
}

/**
 * Flattens settings that are already normalized, so no defaults are needed here. The window
 * becomes text because the schema's enum holds strings, and "as const" keeps its type a union of
 * those texts instead of plain string. The hours become text for the number field.
 */
const ipRiskToFormFields = (settings: IpRiskSettings) => ({
  ip_risk_enabled: settings.enabled,
  ip_risk_window_days: `${settings.window_days}` as const,
  ip_risk_sensitivity: settings.sensitivity,
  ip_risk_lifecycle_enrichment: settings.lifecycle_enrichment,
  ip_risk_cache_hours: toFormText(settings.cache_hours),
  ip_risk_brand_level: settings.brand_level,
  ip_risk_filter: settings.filter,
});

/**
 * Rebuilds the nested object from the flat fields. The window and the hours are handed over as
 * text, and the normalizer turns them into numbers: "48" hours becomes 48. It also replaces an
 * invalid value with its default instead of failing.
 */
const ipRiskFromFormFields = (values: SourcingSettingsFormValues) =>
  normalizeIpRiskSettings({
    enabled: values.ip_risk_enabled,
    window_days: values.ip_risk_window_days,
    sensitivity: values.ip_risk_sensitivity,
    lifecycle_enrichment: values.ip_risk_lifecycle_enrichment,
    cache_hours: values.ip_risk_cache_hours,
    brand_level: values.ip_risk_brand_level,
    filter: values.ip_risk_filter,
  });
