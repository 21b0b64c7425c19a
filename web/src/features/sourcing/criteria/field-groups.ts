/** The fields of the buying criteria, grouped and in display order. */

import type { FieldPathByValue } from "react-hook-form";
import { IP_RISK_DEFAULTS } from "#features/ip-risk/settings.ts";
import {
  IP_RISK_FILTER_OPTIONS,
  IP_RISK_SENSITIVITY_OPTIONS,
  IP_RISK_WINDOW_OPTIONS,
} from "#features/ip-risk/vocabulary.ts";
import { choicesFrom } from "#ui/controls/choices.ts";
import type { SourcingSettingsFormValues as Values } from "../criteria-schema.ts";

type TextName = FieldPathByValue<Values, string>;
type Options = readonly { value: string | number; label: string }[];

export type CriteriaField = { label: string; tip: string } & (
  | { kind: "number"; name: TextName; placeholder?: string }
  | { kind: "choice"; name: TextName; options: Options }
  | { kind: "switch"; name: FieldPathByValue<Values, boolean> }
  | { kind: "brands" | "fixed"; name: TextName }
);

export interface FieldGroup {
  /** The anchor for links to this group. */
  id?: string;
  title: string;
  description: string;
  fields: CriteriaField[];
}

const number = (name: TextName, label: string, tip: string, placeholder?: string): CriteriaField => ({
  kind: "number",
  name,
  label,
  tip,
  placeholder,
});

const choice = (name: TextName, label: string, tip: string, options: Options): CriteriaField => ({
  kind: "choice",
  name,
  label,
  tip,
  options,
});

const toggle = (name: FieldPathByValue<Values, boolean>, label: string, tip: string): CriteriaField => ({
  kind: "switch",
  name,
  label,
  tip,
});

const withDefault = (options: Options, usual: string | number): Options =>
  options.map(({ value, label }) => ({ value, label: value === usual ? `${label} (default)` : label }));

const AVERAGES = { avg30: "30 day average", avg90: "90 day average", avg180: "180 day average" };

export const TARGETS: FieldGroup = {
  id: "targets",
  title: "Targets",
  description:
    "What a product must reach to be worth buying. Max cost is the most you can pay and still make your minimum profit. Leave a box blank for no target.",
  fields: [
    number("min_profit", "Minimum profit ($)", "Per unit, after every fee and cost.", "No target"),
    number("min_roi_pct", "Minimum ROI (%)", "Profit divided by the ROI basis.", "No target"),
    number("min_margin_pct", "Minimum margin (%)", "Profit divided by the sale price.", "No target"),
    number("max_offer_count", "Max offers", "Skip listings with more sellers than this.", "No limit"),
    number(
      "min_bsr_pct",
      "Minimum BSR (%)",
      "Skip products ranked better than this top-% of their category (0 for none). It can't be above the maximum.",
    ),
    number(
      "max_bsr_pct",
      "Maximum BSR (%)",
      "Flag products ranked worse than this top-% of their category.",
      "No limit",
    ),
    number("max_bsr", "Max BSR rank", "Skip products ranked worse than this rank.", "No limit"),
  ],
};

export const COSTS: FieldGroup = {
  id: "costs",
  title: "Costs",
  description: "Your own costs per unit, added to every analysis on top of Amazon's fees.",
  fields: [
    number(
      "inbound_shipping_per_lb",
      "Inbound shipping ($/lb)",
      "What you pay per pound to send stock to Amazon.",
    ),
    number(
      "inbound_shipping_per_unit",
      "Inbound cost per unit ($)",
      "A flat per-unit inbound cost (labels, boxes), on top of the per-pound rate.",
    ),
    number("prep_cost", "Prep fee ($)", "Labelling, bagging and bundling, per unit."),
    number("overhead_per_unit", "Misc fee ($)", "Any other fixed cost per unit (software, labour)."),
    number("misc_fee_pct", "Misc fee (%)", "A cost charged as a % of the cost price."),
    number(
      "acquisition_tax_pct",
      "Sales tax (%)",
      "The sales tax you pay when buying stock, as a share of the cost.",
    ),
    number(
      "storage_months",
      "Storage time (months)",
      "Months a unit usually waits before it sells. Storage is estimated from its size; 0 leaves storage out.",
    ),
    choice(
      "inbound_placement",
      "Inbound placement",
      "How Amazon splits your shipments. Amazon-optimized has no fee; partial and minimal splits add Amazon's per-unit placement fee by size and weight.",
      choicesFrom({
        amazon_optimized: "Amazon optimized splits",
        partial: "Partial splits",
        minimal: "Minimal splits",
      }),
    ),
    choice(
      "default_fulfillment",
      "Fulfillment",
      "FBA uses Amazon's fulfillment fees; FBM uses your FBM cost.",
      choicesFrom({ FBA: "FBA", FBM: "FBM" }),
    ),
    number(
      "fbm_shipping_per_unit",
      "FBM cost ($)",
      "Your cost to ship one unit to a customer when you fulfill it.",
    ),
  ],
};

export const EUROPE: FieldGroup = {
  id: "europe",
  title: "Amazon Europe",
  description: "Only for selling on Amazon's European marketplaces; no effect on amazon.com.",
  fields: [
    toggle(
      "enable_cep_storage",
      "Enable CEP storage",
      "The Central European Programme storage surcharge on Amazon Europe.",
    ),
    choice(
      "european_fulfillment",
      "European fulfillment",
      "How you fulfill across Amazon Europe: EFN (European Fulfillment Network) or Pan-European FBA.",
      choicesFrom({ EFN: "EFN", PAN_EU: "Pan-EU" }),
    ),
  ],
};

export const IP_RISK: FieldGroup = {
  id: "ip-risk",
  title: "IP risk",
  description:
    "The IP enforcement-pattern check reads Keepa's history of a product for patterns that often come with IP enforcement. These choices apply on product pages, in the Keepa report and in the extension.",
  fields: [
    toggle(
      "ip_risk_enabled",
      "Check IP risk",
      "On (default): product pages and the Keepa report show the check. It never spends Keepa tokens without asking first.",
    ),
    choice(
      "ip_risk_window_days",
      "History window",
      "How much of Keepa's history the check reads.",
      withDefault(IP_RISK_WINDOW_OPTIONS, IP_RISK_DEFAULTS.window_days),
    ),
    choice(
      "ip_risk_sensitivity",
      "Sensitivity",
      "Conservative flags only clear, repeated patterns; Aggressive also flags weaker ones and gives more false alarms.",
      withDefault(IP_RISK_SENSITIVITY_OPTIONS, IP_RISK_DEFAULTS.sensitivity),
    ),
    number(
      "ip_risk_cache_hours",
      "Reuse a check for (hours)",
      "Hours a finished check is reused before it is worked out again (1 to 168, default 24). Never longer than Keepa's own data is kept.",
    ),
    toggle(
      "ip_risk_lifecycle_enrichment",
      "Seller-history enrichment (uses Keepa tokens)",
      "Off (default). On: the check also reads Keepa's offer list to follow each seller in and out, about 6 Keepa tokens per 10 offers plus seller names. You approve the cost before each check.",
    ),
    toggle(
      "ip_risk_brand_level",
      "Brand-level analysis",
      "Off (default). On: the check compares the product with the same brand's products you already checked. It reads saved results and spends no tokens.",
    ),
    choice(
      "ip_risk_filter",
      "Filter product lists",
      "In Keepa product lists (Product Finder, best sellers, storefronts), show each checked product's seller-exit finding, or hide products with a strong seller-exit anomaly (unverified: never evidence of an IP complaint). Products never checked are always shown.",
      IP_RISK_FILTER_OPTIONS,
    ),
  ],
};

export const ADVANCED: FieldGroup = {
  title: "How figures are worked out",
  description: "Rarely changed; the defaults suit most sellers.",
  fields: [
    choice(
      "roi_basis",
      "ROI basis",
      "What ROI is measured against: the purchase cost alone, or the landed cost including shipping, prep and tax.",
      choicesFrom({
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
    toggle(
      "use_peak_storage",
      "Use peak storage fees",
      "Price storage at Amazon's October to December rates all year.",
    ),
    number(
      "storage_fee_per_unit",
      "Storage override ($)",
      "A fixed storage cost per unit. Leave at 0 to estimate it from size and storage time.",
    ),
    number(
      "inbound_placement_fee_per_unit",
      "Placement fee override ($)",
      "A fixed per-unit placement fee. Leave at 0 to use Amazon's fee for the split chosen.",
    ),
    number("advertising_pct", "Advertising (%)", "Ad spend as a share of the sale price."),
    number("returns_allowance_pct", "Returns allowance (%)", "Share of revenue set aside for returns."),
    toggle(
      "sale_price_prime_exclusive",
      "Sell at the Prime-exclusive price when active",
      "On (default): a product with an active Prime-exclusive price is priced at what Prime members pay. Off: the regular Buy Box price.",
    ),
    choice(
      "analysis_condition",
      "Analysis condition",
      "Eligibility and offers are checked for this condition.",
      choicesFrom({ new: "New", used: "Used" }),
    ),
    number(
      "expected_sales_share_pct",
      "Expected sales share (%)",
      "Your expected share of the listing's sales (sell-through).",
    ),
    choice(
      "ranks_prices_timeframe",
      "Ranks & prices time frame",
      "The sale price analyses use: the current Buy Box, or its average over a period.",
      choicesFrom({ current: "Current", ...AVERAGES }),
    ),
    choice(
      "buybox_timeframe",
      "Buy Box analysis time frame",
      "The period the Buy Box analysis covers.",
      choicesFrom({ ...AVERAGES, avg365: "365 day average" }),
    ),
    choice(
      "seller_history_days",
      "Seller history period",
      "The history the seller competition and Featured Offer analysis covers.",
      choicesFrom({ 30: "Past 30 days", 90: "Past 90 days", 180: "Past 180 days", 365: "Past year" }),
    ),
    number(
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
