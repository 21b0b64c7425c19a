import type { DataPlane } from "#core/api/records/common.ts";
import type { Lead, LeadEligibility, LeadStatus } from "#core/api/records/sourcing.ts";

/** A stored lead. Each change creates a new record, so figures that are cached by record stay valid. */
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
    | "fulfillment"
  > & {
    plane: DataPlane;
    origin: string;
    status: LeadStatus;
    tags: readonly string[];
    /** The time at which the user entered the price. Only set until Amazon returns the fees for that price. */
    pricedAt?: number | null;
    /** The lead's own last analysis. Other pages may have analyzed its product since. */
    analysis: { at: number; eligibility: LeadEligibility } | null;
    discoveredAt: number;
    updatedAt: number;
  }
>;

/** Returns the price that the user entered, or null if the lead uses the market price. */
export const getEnteredPrice = ({ sale_price, sale_price_is_override }: LeadRecord) =>
  sale_price_is_override ? sale_price : null;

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
  analysis: null,
} satisfies Partial<LeadRecord>;
