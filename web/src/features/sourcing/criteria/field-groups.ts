/** The fields of the buying criteria, grouped and in display order. */

import type { FieldPathByValue } from "react-hook-form";
import { IP_RISK_DEFAULTS } from "#features/ip-risk/settings.ts";
import {
  IP_RISK_FILTER_OPTIONS,
  IP_RISK_SENSITIVITY_OPTIONS,
  IP_RISK_WINDOW_OPTIONS,
} from "#features/ip-risk/vocabulary.ts";
import { toSelectOptions } from "#ui/controls/select-options.ts";
import type { SourcingSettingsFormValues as Values } from "../criteria-schema.ts";

/**
 * Accepts the form fields whose value is a string, including those limited to a set of strings, so
 * choices use it as well. A misspelled name or a boolean field doesn't compile, and neither does
 * settings_template, which can be null.
 */
type TextFieldName = FieldPathByValue<Values, string>;
/**
 * Values may be numbers as well as strings, although the form itself holds the choice as text.
 */
type Options = readonly { value: string | number; label: string }[];

/**
 * Checking kind narrows the rest: only a choice has options, only a number can have a placeholder,
 * and only a switch names a boolean field. The type doesn't link the options to the chosen name.
 * An option that the schema's enum lacks therefore compiles and is refused only when the form is
 * validated.
 */
export type CriteriaField = { label: string; tip: string } & (
  | { kind: "number"; name: TextFieldName; placeholder?: string }
  | { kind: "choice"; name: TextFieldName; options: Options }
  | { kind: "switch"; name: FieldPathByValue<Values, boolean> }
  | { kind: "brands" | "fixed"; name: TextFieldName }
);

/**
 * Plain data without any behavior: the rules for each field live in the schema, and a field is
 * tied to them only by its name. A changed limit therefore has to be updated in the tip too, where
 * the tip mentions it.
 */
export interface FieldGroup {
  /** The anchor for links to this group. */
  id?: string;
  title: string;
  description: string;
  fields: CriteriaField[];
}

/**
 * The placeholder is what an empty box shows, so it is passed only for fields that may be blank.
 * When it is left out, the key is still present with the value undefined.
 */
const createNumberField = (
  name: TextFieldName,
  label: string,
  tip: string,
  placeholder?: string,
): CriteriaField => ({
  kind: "number",
  name,
  label,
  tip,
  placeholder,
});

/**
 * The options must offer the values that the schema allows for this name, since the compiler
 * checks only that they have the right shape. Most callers build them with toSelectOptions from an
 * object whose keys are the stored values and whose texts are the labels.
 */
const createChoiceField = (
  name: TextFieldName,
  label: string,
  tip: string,
  options: Options,
): CriteriaField => ({
  kind: "choice",
  name,
  label,
  tip,
  options,
});

/**
 * The name is limited to boolean fields, so a switch can't be bound to a field that holds text.
 */
const createSwitchField = (
  name: FieldPathByValue<Values, boolean>,
  label: string,
  tip: string,
): CriteriaField => ({
  kind: "switch",
  name,
  label,
  tip,
});

/**
 * Returns new option objects, which leaves the shared lists unchanged for their other users. With
 * a default of 90, the option whose value is 90 gets " (default)" after its label. The comparison
 * is strict, so a value of "90" wouldn't match the number 90 and no option would be marked.
 */
const markDefault = (options: Options, defaultValue: string | number): Options =>
  options.map(({ value, label }) => ({
    value,
    label: value === defaultValue ? `${label} (default)` : label,
  }));

/**
 * Shared by the two time frames in the advanced group. One adds "current" and the other adds
 * "avg365", so a key added here must be allowed by both enums in the schema.
 */
const AVERAGE_LABELS = { avg30: "30 day average", avg90: "90 day average", avg180: "180 day average" };

/**
 * The fields with a placeholder may be blank, and a blank is saved as null, meaning no target. A
 * typed 0 is different: the ROI accepts it as a target, while the max rank must be above 0. The
 * minimum BSR has no placeholder because it needs a number, with 0 for none. Its message also
 * reports a minimum above the maximum, for example 5 against 2.
 */
export const TARGETS: FieldGroup = {
  id: "targets",
  title: "Targets",
  description:
    "What a product must reach to be worth buying. Max cost is the most you can pay and still make your minimum profit. Leave a box blank for no target.",
  fields: [
    createNumberField("min_profit", "Minimum profit ($)", "Per unit, after every fee and cost.", "No target"),
    createNumberField("min_roi_pct", "Minimum ROI (%)", "Profit divided by the ROI basis.", "No target"),
    createNumberField(
      "min_margin_pct",
      "Minimum margin (%)",
      "Profit divided by the sale price.",
      "No target",
    ),
    createNumberField(
      "max_offer_count",
      "Max offers",
      "Skip listings with more sellers than this.",
      "No limit",
    ),
    createNumberField(
      "min_bsr_pct",
      "Minimum BSR (%)",
      "Skip products ranked better than this top-% of their category (0 for none). It can't be above the maximum.",
    ),
    createNumberField(
      "max_bsr_pct",
      "Maximum BSR (%)",
      "Flag products ranked worse than this top-% of their category.",
      "No limit",
    ),
    createNumberField("max_bsr", "Max BSR rank", "Skip products ranked worse than this rank.", "No limit"),
  ],
};

/**
 * A blank is refused in these number fields, so a cost that doesn't apply is entered as 0. An
 * unset record starts at 0 for each of them except the storage time, which starts at 1 month.
 * Storage time takes fractions, so 1.5 is valid, but 24.5 is over the limit of 24. The two
 * percentages are limited to 0 to 100. The fixed amounts that replace the estimated storage and
 * placement fees are in the advanced group.
 */
export const COSTS: FieldGroup = {
  id: "costs",
  title: "Costs",
  description: "Your own costs per unit, added to every analysis on top of Amazon's fees.",
  fields: [
    createNumberField(
      "inbound_shipping_per_lb",
      "Inbound shipping ($/lb)",
      "What you pay per pound to send stock to Amazon.",
    ),
    createNumberField(
      "inbound_shipping_per_unit",
      "Inbound cost per unit ($)",
      "A flat per-unit inbound cost (labels, boxes), on top of the per-pound rate.",
    ),
    createNumberField("prep_cost", "Prep fee ($)", "Labelling, bagging and bundling, per unit."),
    createNumberField(
      "overhead_per_unit",
      "Misc fee ($)",
      "Any other fixed cost per unit (software, labour).",
    ),
    createNumberField("misc_fee_pct", "Misc fee (%)", "A cost charged as a % of the cost price."),
    createNumberField(
      "acquisition_tax_pct",
      "Sales tax (%)",
      "The sales tax you pay when buying stock, as a share of the cost.",
    ),
    createNumberField(
      "storage_months",
      "Storage time (months)",
      "Months a unit usually waits before it sells. Storage is estimated from its size; 0 leaves storage out.",
    ),
    createChoiceField(
      "inbound_placement",
      "Inbound placement",
      "How Amazon splits your shipments. Amazon-optimized has no fee; partial and minimal splits add Amazon's per-unit placement fee by size and weight.",
      toSelectOptions({
        amazon_optimized: "Amazon optimized splits",
        partial: "Partial splits",
        minimal: "Minimal splits",
      }),
    ),
    createChoiceField(
      "default_fulfillment",
      "Fulfillment",
      "FBA uses Amazon's fulfillment fees; FBM uses your FBM cost.",
      toSelectOptions({ FBA: "FBA", FBM: "FBM" }),
    ),
    createNumberField(
      "fbm_shipping_per_unit",
      "FBM cost ($)",
      "Your cost to ship one unit to a customer when you fulfill it.",
    ),
  ],
};

/**
 * The group carries no condition of its own, and the schema requires both fields whatever the home
 * marketplace is. Unset records start with the surcharge off and with EFN. PAN_EU is the stored
 * value and "Pan-EU" only its label, so the label can change without touching saved settings.
 */
export const EUROPE: FieldGroup = {
  id: "europe",
  title: "Amazon Europe",
  description: "Only for selling on Amazon's European marketplaces; no effect on amazon.com.",
  fields: [
    createSwitchField(
      "enable_cep_storage",
      "Enable CEP storage",
      "The Central European Programme storage surcharge on Amazon Europe.",
    ),
    createChoiceField(
      "european_fulfillment",
      "European fulfillment",
      "How you fulfill across Amazon Europe: EFN (European Fulfillment Network) or Pan-European FBA.",
      toSelectOptions({ EFN: "EFN", PAN_EU: "Pan-EU" }),
    ),
  ],
};

/**
 * These are the flat form names of the nested ip_risk record, which the conversions in
 * criteria-values.ts split and rebuild. The marks on the window and sensitivity options follow
 * IP_RISK_DEFAULTS, but the defaults named in the tips are plain text and must be edited by hand
 * when a default changes. The cache time must be a whole number, so 24.5 is refused. The list of
 * IP risk brands isn't part of that record and sits in the advanced group.
 */
export const IP_RISK: FieldGroup = {
  id: "ip-risk",
  title: "IP risk",
  description:
    "The IP enforcement-pattern check reads Keepa's history of a product for patterns that often come with IP enforcement. These choices apply on product pages, in the Keepa report and in the extension.",
  fields: [
    createSwitchField(
      "ip_risk_enabled",
      "Check IP risk",
      "On (default): product pages and the Keepa report show the check. It never spends Keepa tokens without asking first.",
    ),
    createChoiceField(
      "ip_risk_window_days",
      "History window",
      "How much of Keepa's history the check reads.",
      markDefault(IP_RISK_WINDOW_OPTIONS, IP_RISK_DEFAULTS.window_days),
    ),
    createChoiceField(
      "ip_risk_sensitivity",
      "Sensitivity",
      "Conservative flags only clear, repeated patterns; Aggressive also flags weaker ones and gives more false alarms.",
      markDefault(IP_RISK_SENSITIVITY_OPTIONS, IP_RISK_DEFAULTS.sensitivity),
    ),
    createNumberField(
      "ip_risk_cache_hours",
      "Reuse a check for (hours)",
      "Hours a finished check is reused before it is worked out again (1 to 168, default 24). Never longer than Keepa's own data is kept.",
    ),
    createSwitchField(
      "ip_risk_lifecycle_enrichment",
      "Seller-history enrichment (uses Keepa tokens)",
      "Off (default). On: the check also reads Keepa's offer list to follow each seller in and out, about 6 Keepa tokens per 10 offers plus seller names. You approve the cost before each check.",
    ),
    createSwitchField(
      "ip_risk_brand_level",
      "Brand-level analysis",
      "Off (default). On: the check compares the product with the same brand's products you already checked. It reads saved results and spends no tokens.",
    ),
    createChoiceField(
      "ip_risk_filter",
      "Filter product lists",
      "In Keepa product lists (Product Finder, best sellers, storefronts), show each checked product's seller-exit finding, or hide products with a strong seller-exit anomaly (unverified: never evidence of an IP complaint). Products never checked are always shown.",
      IP_RISK_FILTER_OPTIONS,
    ),
  ],
};

/**
 * The only group without an anchor id. The fixed and brands fields are written as literals because
 * no helper creates those kinds. Brand lists are edited as one text, and saving splits them and
 * drops repeats, so line breaks come back as commas. The keys of the seller history options look
 * like integers, which JavaScript lists in ascending order however they are written; here both
 * orders agree. The custom ROI can't be blank and starts at 35.
 */
export const ADVANCED: FieldGroup = {
  title: "How figures are worked out",
  description: "Rarely changed; the defaults suit most sellers.",
  fields: [
    createChoiceField(
      "roi_basis",
      "ROI basis",
      "What ROI is measured against: the purchase cost alone, or the landed cost including shipping, prep and tax.",
      toSelectOptions({
        acquisition: "Acquisition cost only",
        landed_cost: "Landed cost (incl. shipping, prep, tax)",
      }),
    ),
    {
      kind: "fixed",
      name: "home_marketplace",
      label: "Home marketplace",
      tip: "The Amazon store you sell on. Listing links open here.",
    },
    createSwitchField(
      "use_peak_storage",
      "Use peak storage fees",
      "Price storage at Amazon's October to December rates all year.",
    ),
    createNumberField(
      "storage_fee_per_unit",
      "Storage override ($)",
      "A fixed storage cost per unit. Leave at 0 to estimate it from size and storage time.",
    ),
    createNumberField(
      "inbound_placement_fee_per_unit",
      "Placement fee override ($)",
      "A fixed per-unit placement fee. Leave at 0 to use Amazon's fee for the split chosen.",
    ),
    createNumberField("advertising_pct", "Advertising (%)", "Ad spend as a share of the sale price."),
    createNumberField(
      "returns_allowance_pct",
      "Returns allowance (%)",
      "Share of revenue set aside for returns.",
    ),
    createSwitchField(
      "sale_price_prime_exclusive",
      "Sell at the Prime-exclusive price when active",
      "On (default): a product with an active Prime-exclusive price is priced at what Prime members pay. Off: the regular Buy Box price.",
    ),
    createChoiceField(
      "analysis_condition",
      "Analysis condition",
      "Eligibility and offers are checked for this condition.",
      toSelectOptions({ new: "New", used: "Used" }),
    ),
    createNumberField(
      "expected_sales_share_pct",
      "Expected sales share (%)",
      "Your expected share of the listing's sales (sell-through).",
    ),
    createChoiceField(
      "ranks_prices_timeframe",
      "Ranks & prices time frame",
      "The sale price analyses use: the current Buy Box, or its average over a period.",
      toSelectOptions({ current: "Current", ...AVERAGE_LABELS }),
    ),
    createChoiceField(
      "buybox_timeframe",
      "Buy Box analysis time frame",
      "The period the Buy Box analysis covers.",
      toSelectOptions({ ...AVERAGE_LABELS, avg365: "365 day average" }),
    ),
    createChoiceField(
      "seller_history_days",
      "Seller history period",
      "The history the seller competition and Featured Offer analysis covers.",
      toSelectOptions({ 30: "Past 30 days", 90: "Past 90 days", 180: "Past 180 days", 365: "Past year" }),
    ),
    createNumberField(
      "custom_roi_pct",
      "Custom ROI calc (%)",
      "The ROI target the ROI panel works out a sale price for.",
    ),
    {
      kind: "brands",
      name: "excluded_brands",
      label: "Excluded brands",
      tip: "Comma or line separated. These brands are skipped.",
    },
    {
      kind: "brands",
      name: "ip_risk_brands",
      label: "IP risk brands",
      tip: "Comma or line separated. Products of these brands show a critical IP-risk alert.",
    },
  ],
};
