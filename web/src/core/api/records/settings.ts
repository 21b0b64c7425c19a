import type { Decimal } from "./common.ts";

/** How the check for intellectual-property risk works. */
export interface IpRiskSettings {
  enabled: boolean;
  /** 0 looks at all history. */
  window_days: 0 | 30 | 60 | 90 | 180 | 365;
  sensitivity: "conservative" | "balanced" | "aggressive";
  lifecycle_enrichment: boolean;
  cache_hours: number;
  brand_level: boolean;
  filter: string;
}

export interface SheetsFormulaColumn {
  header: string;
  /** A spreadsheet formula in which "{row}" stands for the row number. */
  template: string;
}

export type SettingsTemplateId = "oa" | "ra" | "wholesale" | "private_label" | "used_books";

/** The buying criteria: targets, the seller's own costs, and how products are analysed. */
export interface SourcingSettings {
  min_profit: Decimal | null;
  min_roi_pct: Decimal | null;
  min_margin_pct: Decimal | null;
  default_fulfillment: "FBA" | "FBM";
  roi_basis: "acquisition" | "landed_cost";
  prep_cost: Decimal;
  inbound_shipping_per_lb: Decimal;
  inbound_shipping_per_unit: Decimal;
  inbound_placement_fee_per_unit: Decimal;
  acquisition_tax_pct: Decimal;
  returns_allowance_pct: Decimal;
  advertising_pct: Decimal;
  storage_fee_per_unit: Decimal;
  storage_months: Decimal;
  overhead_per_unit: Decimal;
  fbm_shipping_per_unit: Decimal;
  max_bsr: number | null;
  max_offer_count: number | null;
  excluded_brands: string[];
  expected_sales_share_pct: Decimal;
  home_marketplace: string;
  inbound_placement: "amazon_optimized" | "partial" | "minimal";
  use_peak_storage: boolean;
  enable_cep_storage: boolean;
  european_fulfillment: "EFN" | "PAN_EU";
  settings_template: SettingsTemplateId | null;
  sale_price_prime_exclusive: boolean;
  misc_fee_pct: Decimal;
  min_bsr_pct: Decimal;
  max_bsr_pct: Decimal | null;
  ranks_prices_timeframe: "current" | "avg30" | "avg90" | "avg180";
  buybox_timeframe: "avg30" | "avg90" | "avg180" | "avg365";
  seller_history_days: 30 | 90 | 180 | 365;
  custom_roi_pct: Decimal;
  analysis_condition: "new" | "used";
  ip_risk_brands: string[];
  ip_risk: IpRiskSettings;
  /** Null sends every column in the usual order. */
  sheets_columns: string[] | null;
  sheets_formulas: SheetsFormulaColumn[];
}

export type SettingsScope = "personal" | "workspace";

export interface SourcingScope {
  member_count: number;
  can_edit_workspace: boolean;
  /** The member has settings of their own. */
  personal: boolean;
  european_marketplace: boolean;
}

export interface SettingsTemplates {
  templates: {
    id: SettingsTemplateId;
    name: string;
    description: string;
    settings: Partial<SourcingSettings>;
  }[];
  /** The settings that a template sets. */
  fields: (keyof SourcingSettings)[];
}

export interface RetentionSetting {
  retention_days_observations: number;
}
