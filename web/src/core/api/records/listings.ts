import type { Decimal, ListPage } from "./common.ts";

export type OfferFulfillment = "FBA" | "FBM";
export type PriceSource = "manual" | "buy_box_stored" | "buy_box_fetched";
export type ListingStatus = "buyable" | "discoverable" | "inactive" | "unknown";
export type SubmissionStatus =
  "draft" | "processing" | "completed" | "needs_attention" | "failed" | "not_sent" | "unknown";

/** A problem that Amazon has reported for a listing or a submission. */
export interface ListingIssue {
  /** ERROR, WARNING or INFO. */
  severity: string;
  code: string | null;
  message: string;
  attribute_names: string[];
  categories: string[];
  enforcement_actions: string[];
  enforcement_labels: string[];
  exemption: string | null;
  exemption_expires: string | null;
  /** How to fix it. */
  hint: string | null;
}

/** The stored copy of one of the seller's offers. */
export interface Listing {
  id: string;
  sku: string;
  asin: string | null;
  item_name: string | null;
  image_url: string | null;
  condition_type: string | null;
  fulfillment: OfferFulfillment | null;
  /** Amazon's code. "DEFAULT" means FBM. */
  fulfillment_channel: string | null;
  price: Decimal | null;
  currency?: string | null;
  quantity?: number | null;
  status: ListingStatus | null;
  /** The statuses that Amazon reports. */
  statuses: string[];
  error_count: number;
  warning_count: number;
  issues: ListingIssue[];
  /** Whether the repricer changes the price automatically. */
  repriced?: boolean;
  /** When the repricer's temporary price ends, if there is one. */
  temporary_until?: string | null;
  min_price: Decimal | null;
  max_price: Decimal | null;
  map_price: Decimal | null;
  handling_time_days: number | null;
  product_type: string | null;
  fnsku: string | null;
  prep_category: string | null;
  prep_types: string[];
  created_at_amazon: string | null;
  updated_at_amazon: string | null;
  /** Set if the latest complete import didn't find the listing. */
  removed_at: string | null;
  source: string | null;
  synced_at: string | null;
  synced_operation: string | null;
}

export interface ListingImport {
  items?: number;
  created?: number;
  updated?: number;
  removed?: number;
  /** False if the import stopped early. */
  complete: boolean;
  message: string | null;
  finished_at?: string | null;
}

export type ListingStatusFilter = ListingStatus | "needs_attention";

export type ListingsQuery = {
  status?: ListingStatusFilter | null;
  fulfillment?: OfferFulfillment | null;
  q?: string | null;
  limit?: number;
  offset?: number;
};

export interface ListingList extends ListPage<Listing> {
  counts: Partial<Record<ListingStatusFilter, number>>;
  last_import: ListingImport | null;
}

/** A request to Amazon about a listing. It may have been saved or validated, but not sent yet. */
export interface ListingSubmission {
  id: string;
  sku: string;
  asin: string | null;
  kind: "create_offer" | "price" | "delete";
  /** The currency of the payload's amounts. If absent, it is the workspace's currency. */
  currency?: string;
  status: SubmissionStatus;
  /** Amazon's response to the sent request, such as "ACCEPTED". */
  amazon_status: string | null;
  /** Amazon's response to a validation, such as "VALID". */
  preview_status: string | null;
  issues: ListingIssue[];
  preview_issues: ListingIssue[];
  fulfillment: OfferFulfillment | null;
  batch_row: number | null;
  /** The request as saved or sent. For a new offer, it is an `OfferPayload`. */
  payload: Record<string, unknown> | null;
  product_type: string | null;
  listing_statuses: string[];
  /** Amazon's ID for the submission. */
  submission_id: string | null;
  error: { code: string | null; reason: string | null; message: string | null } | null;
  created_at: string | null;
  submitted_at: string | null;
  previewed_at: string | null;
  checked_at: string | null;
  completed_at: string | null;
  updated_at: string | null;
}

export type SubmissionsQuery = {
  status?: SubmissionStatus | null;
  sku?: string | null;
  limit?: number;
  offset?: number;
};

export interface SubmissionList extends ListPage<ListingSubmission> {
  counts?: Partial<Record<SubmissionStatus | "all", number>>;
}

export type OfferPayload = {
  asin: string;
  /** If null, a SKU format creates the SKU. */
  sku: string | null;
  template_id: string | null;
  condition: string;
  price: string;
  fulfillment: OfferFulfillment;
  quantity: number | null;
  handling_time_days: number | null;
  merchant_shipping_group: string | null;
  map_price: string | null;
  min_price: string | null;
  max_price: string | null;
  condition_note: string | null;
  product_type: string | null;
  cost: string | null;
  supplier: string | null;
  prep_category: string | null;
  prep_types: string[];
  price_source: PriceSource;
  price_observed_at: string | null;
};

export interface OfferRequest extends OfferPayload {
  mode: "validate" | "submit";
  draft_id: string | null;
}

export interface PriceChange {
  price: string;
  min_price: string | null;
  max_price: string | null;
  validate_only: boolean;
}

/** The source of a stored value. */
export interface ListingProvenance {
  source: string | null;
  operation: string | null;
  observed_at: string | null;
  age_seconds?: number | null;
  note?: string | null;
}

export interface BuyBoxRecord {
  /** Null if Amazon reports no Buy Box for the condition New. */
  price: Decimal | null;
  currency: string | null;
  provenance: ListingProvenance | null;
}

export interface CatalogRecord {
  asin: string;
  item_name: string | null;
  brand: string | null;
  image_url: string | null;
  product_type: string | null;
  product_type_provenance: ListingProvenance | null;
  title_provenance: ListingProvenance | null;
  /** The seller's own listings, without deleted ones. */
  own_listings: Listing[];
  buy_box: BuyBoxRecord | null;
}

export interface ProductTypeDefinition {
  product_type: string;
  display_name: string | null;
  version: string | null;
  requirements: string | null;
  checksum_verified?: boolean | null;
  summary: {
    required: string[];
    enums: { condition_type?: { label: string }[] };
    property_count: number | null;
  };
  provenance: ListingProvenance | null;
}

export type ProductTypeSearch = { keywords: string } | { item_name: string };

export interface ProductTypeSuggestions {
  items: { name: string; display_name: string }[];
}

export interface SkuCheck {
  sku: string;
  valid: boolean;
  taken: boolean;
  problems: string[];
  listings_synced_at: string | null;
}

export interface SkuTemplateFields {
  name: string;
  pattern: string;
  is_default: boolean;
}

/** A SKU format. */
export interface SkuTemplate extends SkuTemplateFields {
  id: string;
  example: string | null;
  /** The next value of {SEQ}. */
  next_seq: number;
}

export type SkuPreviewQuery = {
  pattern: string;
  condition: string;
  fulfillment: OfferFulfillment;
  template_id?: string | null;
  asin?: string | null;
  cost?: string | null;
  supplier?: string | null;
};

export interface SkuPreview {
  ok: boolean;
  sku: string | null;
  length: number | null;
  taken?: boolean;
  error: string | null;
}

export interface BatchUpload {
  csv: string;
  filename: string;
  template_id: string | null;
}

export interface ListingBatchSummary {
  id: string;
  filename: string | null;
  created_at: string;
  row_count: number;
}

/** An uploaded file. */
export interface ListingBatch extends ListingBatchSummary {
  /** The headings of columns that weren't read. */
  ignored?: string[];
  valid_count: number;
  /** How many times the user has sent rows of the file. */
  runs: number;
  last_run_at: string | null;
  counts: Partial<Record<SubmissionStatus | "valid" | "invalid", number>>;
  rows: ListingBatchRow[];
}

export interface ListingBatchRow {
  row: number;
  asin: string | null;
  sku: string | null;
  /** "template" if a SKU format creates the SKU. */
  sku_source: string | null;
  /** The name of that SKU format. */
  template: string | null;
  condition: string | null;
  price: Decimal | null;
  fulfillment: OfferFulfillment | null;
  quantity: number | null;
  /** Rows with errors are never sent. */
  errors: string[];
  warnings: string[];
  result: ListingBatchRowResult | null;
}

export interface ListingBatchRowResult {
  status: SubmissionStatus;
  amazon_status: string | null;
  error: { message: string | null } | null;
  /** The number of issues that Amazon has reported. */
  errors: number;
  submission: string | null;
}
