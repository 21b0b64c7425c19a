/** The form values of the buying criteria, and their validation. */
import { z } from "zod";
import { IP_RISK_FILTERS, IP_RISK_SENSITIVITIES } from "#features/ip-risk/settings.ts";
import {
  createNumberSchema,
  isAtMost,
  nonNegativeNumberText,
  optionalTargetText,
  optionalWholeNumberText,
  percentText,
} from "#ui/form/number-text.ts";

/**
 * The ids are a const tuple so that z.enum can derive a literal union from them. The form accepts
 * one of these ids or null for no template, so an id missing from this list fails validation.
 */
export const SETTINGS_TEMPLATE_IDS = ["oa", "ra", "wholesale", "private_label", "used_books"] as const;

/**
 * A "!" anywhere is refused, even inside quoted text. The function names match in either case and
 * with spaces before the parenthesis, so "=importxml (A1)" is caught. The word boundary lets
 * "=MYIMAGE(A{row})" through, because no boundary lies between Y and I. Without a g flag, test()
 * keeps no position between calls.
 */
const EXTERNAL_REFERENCE = /!|\b(IMAGE|WEBSERVICE|IMPORT\w*)\s*\(/i;

/**
 * Trimming runs before the other checks, so a header of spaces counts as empty and " =A1" still
 * starts with "=". A template can collect two issues at once: "Other!A1" fails both the "=" check
 * and the reference check.
 */
export const FORMULA_COLUMN_SCHEMA = z.object({
  header: z.string().trim().min(1, "Give the column a header").max(60, "A header has at most 60 characters"),
  template: z
    .string()
    .trim()
    .startsWith("=", "A formula starts with =")
    .refine((formula) => !EXTERNAL_REFERENCE.test(formula), "No sheet references or fetching functions"),
});

/**
 * Numbers stay text here and become numbers, if at all, in sourcingSettingsFromForm. The last
 * refinement compares two fields: a blank maximum skips it, 2 and 2 pass, and 5 with a maximum of
 * 2 fails. Its issue is attached to min_bsr_pct so that the message lands on that field, and it is
 * reported even when another field such as min_profit is invalid too.
 */
export const SOURCING_SETTINGS_SCHEMA = z
  .object({
    settings_template: z.enum(SETTINGS_TEMPLATE_IDS).nullable(),

    min_profit: optionalTargetText("Minimum profit"),
    min_roi_pct: optionalTargetText("Minimum ROI"),
    min_margin_pct: optionalTargetText("Minimum margin").refine(isAtMost(100), "Margin can't exceed 100%"),
    min_bsr_pct: percentText("Minimum BSR %"),
    max_bsr_pct: optionalTargetText("Maximum BSR %").refine(isAtMost(100), "BSR % can't exceed 100"),
    max_bsr: optionalWholeNumberText("Max BSR"),
    max_offer_count: optionalWholeNumberText("Max offers"),
    custom_roi_pct: nonNegativeNumberText("Custom ROI"),
    roi_basis: z.enum(["acquisition", "landed_cost"]),
    excluded_brands: z.string(),

    default_fulfillment: z.enum(["FBA", "FBM"]),
    prep_cost: nonNegativeNumberText("Prep cost"),
    inbound_shipping_per_lb: nonNegativeNumberText("Inbound shipping"),
    inbound_shipping_per_unit: nonNegativeNumberText("Inbound shipping per unit"),
    inbound_placement: z.enum(["amazon_optimized", "partial", "minimal"]),
    inbound_placement_fee_per_unit: nonNegativeNumberText("Inbound placement fee"),
    storage_fee_per_unit: nonNegativeNumberText("Storage fee"),
    storage_months: createNumberSchema("Storage months must be between 0 and 24", { min: 0, max: 24 }),
    use_peak_storage: z.boolean(),
    overhead_per_unit: nonNegativeNumberText("Misc fee"),
    misc_fee_pct: percentText("Misc fee (%)"),
    fbm_shipping_per_unit: nonNegativeNumberText("FBM shipping"),
    acquisition_tax_pct: percentText("Sales tax on purchases"),
    returns_allowance_pct: percentText("Returns allowance"),
    advertising_pct: percentText("Advertising"),
    enable_cep_storage: z.boolean(),
    european_fulfillment: z.enum(["EFN", "PAN_EU"]),

    home_marketplace: z.string(),
    expected_sales_share_pct: percentText("Expected sales share"),
    sale_price_prime_exclusive: z.boolean(),
    ranks_prices_timeframe: z.enum(["current", "avg30", "avg90", "avg180"]),
    buybox_timeframe: z.enum(["avg30", "avg90", "avg180", "avg365"]),
    seller_history_days: z.enum(["30", "90", "180", "365"]),
    analysis_condition: z.enum(["new", "used"]),

    ip_risk_brands: z.string(),
    ip_risk_enabled: z.boolean(),
    ip_risk_window_days: z.enum(["30", "60", "90", "180", "365", "0"]),
    ip_risk_sensitivity: z.enum(IP_RISK_SENSITIVITIES),
    ip_risk_lifecycle_enrichment: z.boolean(),
    ip_risk_cache_hours: createNumberSchema("Reuse a check for 1 to 168 hours", {
      min: 1,
      max: 168,
      whole: true,
    }),
    ip_risk_brand_level: z.boolean(),
    ip_risk_filter: z.enum(IP_RISK_FILTERS),

    sheets_columns: z.array(z.string()).nullable(),
    sheets_formulas: z.array(FORMULA_COLUMN_SCHEMA).max(20, "At most 20 formula columns"),
  })
  .refine(
    ({ min_bsr_pct, max_bsr_pct }) => max_bsr_pct === "" || isAtMost(Number(max_bsr_pct))(min_bsr_pct),
    {
      path: ["min_bsr_pct"],
      message: "Minimum BSR % can't be above the Maximum BSR %",
    },
  );

/**
 * This is the type after parsing, in which numeric fields are still strings. The conversions and
 * the field groups build on it, so renaming a key in the schema shows up there as a type error.
 */
export type SourcingSettingsFormValues = z.output<typeof SOURCING_SETTINGS_SCHEMA>;
