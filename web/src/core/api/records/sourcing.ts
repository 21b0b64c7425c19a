import type { DataPlane, Decimal, ListPage } from "./common.ts";
import type { BuyingTargets, Fulfillment, ProfitResult } from "./profit.ts";

export type LeadStatus =
  | "discovered"
  | "researching"
  | "needs_approval"
  | "approved"
  | "purchased"
  | "sent_to_fba"
  | "selling"
  | "rejected";

export type LeadEligibility = "eligible" | "restricted" | "unknown";

export interface Lead {
  id: string;
  asin: string;
  title: string | null;
  brand: string | null;
  image_url: string | null;
  status?: LeadStatus | null;
  tags?: string[];
  supplier_name: string | null;
  supplier_url: string | null;
  supplier_sku: string | null;
  pack_quantity?: number;
  acquisition_cost: string | null;
  sale_price: string | null;
  /** Whether a user typed the price. Otherwise, it is the market price. */
  sale_price_is_override: boolean;
  /** The fulfillment that the lead was saved with. If absent, use the one from the product's analysis. */
  fulfillment?: Fulfillment | null;
  notes: string | null;
  profit: Decimal | null;
  roi_pct: Decimal | null;
  margin_pct: Decimal | null;
  max_cost: Decimal | null;
  fee_assumptions:
    | (Partial<Pick<ProfitResult, "lines" | "max_cost_unknown_reason" | "max_cost_binding_constraint">> & {
        max_cost_targets?: BuyingTargets | null;
        fulfillment?: Fulfillment;
      })
    | null;
  est_monthly_sales: Decimal | null;
  opportunity_score: Decimal | null;
  eligibility: string | null;
  risk_flags: (string | { code?: string; message?: string; severity?: string })[];
  /** Whether an edit has cleared the figures, so that the lead must be analyzed again. */
  figures_stale: boolean;
  refreshed_at: string | null;
  discovered_at: string | null;
  updated_at: string | null;
  data_source: string | null;
  origin?: string;
  /** Only present after a save or an analysis. */
  warnings?: string[] | null;
}

/** A lead with the data plane it was read from, because IDs are only unique within a plane. */
export interface PlaneLead extends Lead {
  plane: DataPlane;
}

export interface LeadFilterQuery {
  status?: LeadStatus | LeadStatus[];
  q?: string;
  tag?: string;
  min_roi?: number | null;
  eligibility?: LeadEligibility | null;
}

export interface LeadListQuery extends LeadFilterQuery {
  /** A field name, with "-" in front for descending order. */
  sort?: string;
  limit?: number;
  offset?: number;
}

export interface LeadListPage extends ListPage<Lead> {
  stage_counts: Partial<Record<LeadStatus, Decimal>> | null;
  /** The number of leads with a cost and a price. */
  roi_count: number;
  avg_roi_pct: Decimal | null;
}

export interface NewLead {
  asin: string;
  title?: string | null;
  brand?: string | null;
  upc?: string | null;
  pack_quantity?: number;
  acquisition_cost?: Decimal | null;
  sale_price?: Decimal | null;
  fulfillment?: Fulfillment | null;
  status?: LeadStatus;
  tags?: string[];
  notes?: string | null;
  /** The source of the lead, which determines its data plane. */
  source?: string;
  analyze?: boolean;
}

export interface LeadCreated extends Lead {
  /** Whether the product was already a lead. If so, nothing was added. */
  existing: boolean;
  warnings: string[];
}

/** The fields that users can change. */
export type LeadChanges = Partial<
  Pick<
    Lead,
    | "title"
    | "brand"
    | "status"
    | "tags"
    | "supplier_name"
    | "supplier_url"
    | "supplier_sku"
    | "pack_quantity"
    | "acquisition_cost"
    | "sale_price"
    | "notes"
  >
>;

export type LeadBulkAction =
  | { status: LeadStatus; delete: false }
  | { add_tags: string[]; delete: false }
  | { remove_tags: string[]; delete: false }
  | { delete: true };

export type LeadBulkRequest = { ids: string[] } & LeadBulkAction;

export interface LeadTag {
  id: string;
  name: string;
  color: string | null;
  /** The number of leads with this tag, on the requested data plane. */
  usage?: number;
}

export type NewLeadTag = Pick<LeadTag, "name" | "color">;

export interface WatchItem {
  id: string;
  asin: string;
  target_buy_cost: number | null;
  note: string | null;
  source: string | null;
  created_at: string;
  title: string | null;
  image_url: string | null;
  price: number | null;
  last_change: { from_value: number | null; to_value: number | null; at: string } | null;
  eligibility: string | null;
  figures_source: string | null;
  observed_at: string | null;
}

export interface WatchItemInput extends Pick<WatchItem, "asin" | "note" | "source"> {
  target_buy_cost: Decimal | null;
}

export interface Watchlist {
  id: string;
  name: string;
  items: WatchItem[];
}

/** A page's filters, saved under a name. The service doesn't read them. */
export interface SavedSearch<Filters = Record<string, unknown>> {
  id: string;
  name: string;
  kind: string;
  filters: Filters;
}

export type SavedEntityType =
  "brand" | "seller" | "asin" | "category" | "search" | "report" | "comparison" | "lead";

export interface SavedItemInput {
  entity_type: SavedEntityType;
  entity_key: string;
  label: string;
  /** `source` determines the data plane. */
  data: { source?: string } & Record<string, unknown>;
  shared: boolean;
  /** The folder's ID, or null for none. */
  workspace_id?: string | null;
}

export interface SavedItem extends Omit<SavedItemInput, "label" | "data"> {
  id: string;
  label: string | null;
  data: SavedItemInput["data"] | null;
  workspace_id: string | null;
  mine: boolean;
  created_at: string | null;
  notes: string | null;
  /** Set by the page: the data plane that the item was read from. */
  plane?: DataPlane;
}

export interface SavedItemQuery {
  entity_type?: SavedEntityType | null;
  workspace_id?: string | null;
}

export type SavedItemChanges = Partial<Pick<SavedItem, "workspace_id" | "shared" | "notes">>;

/** A folder of Saved Research. */
export interface SavedFolder {
  id: string;
  name: string;
  description: string | null;
  shared: boolean;
  items: number | null;
  created_by: string;
}

export type SavedFolderInput = Pick<SavedFolder, "name" | "description" | "shared">;

export interface FolderCount {
  workspace_id: string | null;
  items: number;
  /** The number of colleagues' private items, which the user can't see. */
  others_private: number;
}

export interface SheetsFormulaColumn {
  header: string;
  /** A spreadsheet formula. "{row}" is a placeholder for the row number. */
  template: string;
}

export type SettingsTemplateId = "oa" | "ra" | "wholesale" | "private_label" | "used_books";

/** The buying criteria: targets, the seller's own costs, and settings for the analysis. */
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
  /** The stored `IpRiskSettings`, which may be incomplete. Read them with `normalizeIpRiskSettings`. */
  ip_risk?: unknown;
  /** Null sends all columns in the default order. */
  sheets_columns: string[] | null;
  sheets_formulas: SheetsFormulaColumn[];
}

/** The criteria as stored. Older records don't have the newer settings. */
export type StoredSourcingSettings = { [Name in keyof SourcingSettings]: SourcingSettings[Name] | null };

export type SettingsScope = "personal" | "workspace";

export interface SourcingScope {
  member_count: number;
  can_edit_workspace: boolean;
  /** Whether the user has personal settings. */
  personal: boolean;
  european_marketplace: boolean;
}

export interface SettingsTemplates {
  templates: {
    id: SettingsTemplateId;
    name: string;
    description: string;
    settings: Partial<StoredSourcingSettings>;
  }[];
  /** The settings that a template sets. */
  fields: (keyof SourcingSettings)[];
}

export interface RetentionSetting {
  retention_days_observations: number;
}
