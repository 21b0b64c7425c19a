/*
 * Defines the preset sourcing settings for each way of buying and selling. Every template goes
 * through createTemplate, which fills in the shared defaults, so each entry states only what it
 * sets itself. Amounts and percentages are decimal strings, not numbers.
 */
import type { SettingsTemplateId, SourcingSettings } from "#core/api/records/sourcing.ts";

/** The settings that every template includes. */
export const TEMPLATE_FIELDS = [
  "min_profit",
  "min_roi_pct",
  "prep_cost",
  "inbound_shipping_per_lb",
  "default_fulfillment",
  "fbm_shipping_per_unit",
  "analysis_condition",
] as const;

/**
 * Follows TEMPLATE_FIELDS, so a field added there must also get a value in DEFAULTS or in every
 * template before the types check.
 */
type Settings = Pick<SourcingSettings, (typeof TEMPLATE_FIELDS)[number]>;

const DEFAULTS = {
  default_fulfillment: "FBA",
  fbm_shipping_per_unit: "5.5",
  analysis_condition: "new",
} as const;

/**
 * The parameter type requires the four fields without a default and allows the other three. The
 * template's own values are spread last and win: used books replaces "FBA" with "FBM" and "5.5"
 * with "4.5".
 */
const createTemplate = (
  id: SettingsTemplateId,
  name: string,
  description: string,
  settings: Omit<Settings, keyof typeof DEFAULTS> & Partial<Settings>,
) => ({ id, name, description, settings: { ...DEFAULTS, ...settings } });

/** New workspaces start with the values of the first template. */
export const TEMPLATES = [
  createTemplate("oa", "Online Arbitrage", "Buy discounted stock from online stores and resell it.", {
    min_profit: "3",
    min_roi_pct: "30",
    prep_cost: "0.5",
    inbound_shipping_per_lb: "0.45",
  }),
  createTemplate("ra", "Retail Arbitrage", "Buy clearance stock in stores near you.", {
    min_profit: "4",
    min_roi_pct: "50",
    prep_cost: "0.3",
    inbound_shipping_per_lb: "0.45",
  }),
  createTemplate("wholesale", "Wholesale", "Buy cases from brands and distributors.", {
    min_profit: "2",
    min_roi_pct: "20",
    prep_cost: "0.2",
    inbound_shipping_per_lb: "0.3",
  }),
  createTemplate("private_label", "Private Label", "Sell your own brand.", {
    min_profit: "6",
    min_roi_pct: "60",
    prep_cost: "0.4",
    inbound_shipping_per_lb: "0.25",
  }),
  createTemplate("used_books", "Used Books", "Buy used books and ship them yourself.", {
    min_profit: "5",
    min_roi_pct: "100",
    prep_cost: "0.25",
    inbound_shipping_per_lb: "0.45",
    default_fulfillment: "FBM",
    fbm_shipping_per_unit: "4.5",
    analysis_condition: "used",
  }),
] as const;
