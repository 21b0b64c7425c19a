import type { BuyingTargets, ProfitResult } from "./calculator.ts";
import type { DataPlane, Decimal, ListPage } from "./common.ts";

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
  pack_quantity: number;
  acquisition_cost: string | null;
  sale_price: string | null;
  /** The price was typed, not taken from the market. */
  sale_price_is_override: boolean;
  notes: string | null;
  profit: Decimal | null;
  roi_pct: Decimal | null;
  margin_pct: Decimal | null;
  max_cost: Decimal | null;
  fee_assumptions:
    | (Pick<ProfitResult, "lines" | "max_cost_unknown_reason" | "max_cost_binding_constraint"> & {
        max_cost_targets: BuyingTargets | null;
      })
    | null;
  est_monthly_sales: Decimal | null;
  opportunity_score: Decimal | null;
  eligibility: string | null;
  risk_flags: (string | { code: string; message: string; severity: string })[];
  /** An edit cleared the figures; the lead needs analysing again. */
  figures_stale: boolean;
  refreshed_at: string | null;
  discovered_at: string | null;
  updated_at: string | null;
  data_source: string | null;
  origin?: string;
  /** Only in the answer to a save or an analysis. */
  warnings?: string[];
  /** Set by the page: the plane the lead was read from. */
  plane?: DataPlane;
}

export interface LeadFilterQuery {
  status?: LeadStatus | LeadStatus[];
  q?: string;
  tag?: string;
  min_roi?: number | null;
  eligibility?: LeadEligibility | null;
}

export interface LeadListQuery extends LeadFilterQuery {
  /** A field, with "-" in front for descending. */
  sort?: string;
  limit?: number;
  offset?: number;
}

export interface LeadListPage extends ListPage<Lead> {
  stage_counts: Partial<Record<LeadStatus, number>>;
  /** Leads with a cost and a price. */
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
  status?: LeadStatus;
  tags?: string[];
  notes?: string | null;
  /** Where the lead comes from; decides its plane. */
  source?: string;
  analyze?: boolean;
}

export interface LeadCreated extends Lead {
  /** The product already was a lead; nothing was added. */
  existing: boolean;
  warnings: string[];
}

/** The fields a person may change. */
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

export type LeadBulkRequest = { ids: string[] } & (
  | { status: LeadStatus; delete: false }
  | { add_tags: string[]; delete: false }
  | { remove_tags: string[]; delete: false }
  | { delete: true }
);

export interface LeadTag {
  id: string;
  name: string;
  color: string | null;
  /** Leads that carry it, on the plane that was read. */
  usage?: number;
}

export type NewLeadTag = Pick<LeadTag, "name" | "color">;
