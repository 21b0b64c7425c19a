import type { DataPlane } from "#core/api/records/common.ts";
import type { Lead, LeadEligibility, LeadStatus, SourcingSettings } from "#core/api/records/sourcing.ts";

/** What is kept of a lead. A change makes a new record, so what was worked out from one stays true. */
export type LeadRecord = Readonly<
  Pick<
    Lead,
    | "id"
    | "asin"
    | "title"
    | "brand"
    | "supplier_name"
    | "supplier_url"
    | "supplier_sku"
    | "pack_quantity"
    | "acquisition_cost"
    | "sale_price"
    | "sale_price_is_override"
    | "notes"
    | "figures_stale"
  > & {
    plane: DataPlane;
    origin: string;
    status: LeadStatus;
    tags: readonly string[];
    /** What the figures rest on: the criteria as they were then. */
    analysis: { at: number; criteria: SourcingSettings; eligibility: LeadEligibility } | null;
    discoveredAt: number;
    updatedAt: number;
  }
>;

export const BLANK_LEAD = {
  status: "discovered",
  tags: [],
  supplier_name: null,
  supplier_url: null,
  supplier_sku: null,
  pack_quantity: 1,
  acquisition_cost: null,
  sale_price: null,
  sale_price_is_override: false,
  notes: null,
  figures_stale: false,
  analysis: null,
} satisfies Partial<LeadRecord>;
