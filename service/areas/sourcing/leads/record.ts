import type { DataPlane } from "#core/api/records/common.ts";
import type { LeadEligibility, LeadStatus, SourcingSettings } from "#core/api/records/sourcing.ts";

/** What is kept of a lead. A change makes a new record, so what was worked out from one stays true. */
export type LeadRecord = Readonly<{
  id: string;
  plane: DataPlane;
  asin: string;
  title: string | null;
  brand: string | null;
  origin: string;
  status: LeadStatus;
  tags: readonly string[];
  supplier_name: string | null;
  supplier_url: string | null;
  supplier_sku: string | null;
  pack_quantity: number;
  acquisition_cost: string | null;
  sale_price: string | null;
  sale_price_is_override: boolean;
  notes: string | null;
  figures_stale: boolean;
  /** What the figures rest on: the criteria as they were then. */
  analysis: { at: number; criteria: SourcingSettings; eligibility: LeadEligibility } | null;
  discoveredAt: number;
  updatedAt: number;
}>;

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
