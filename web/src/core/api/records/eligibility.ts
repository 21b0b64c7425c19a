/**
 * Describes approval applications with their documents, and checks of whether products can be
 * sold. The two sides have separate states: one tracks an application, the other holds the result
 * of a check, and an inventory item can carry both. A bulk check is requested as a list of items
 * and described as a batch with counts by state. A chunk's result brings its items and, of the
 * batch, only the `checked` count.
 */
export type ApprovalState =
  "not_started" | "gathering_documents" | "submitted" | "approved" | "denied" | "expired";

export type ApprovalScope = "asin" | "brand" | "category";

export type DocumentKind = "invoice" | "loa" | "other";

export interface ApprovalDocument {
  id: string;
  original_filename: string;
  kind: DocumentKind;
  size_bytes: number;
  supplier_name: string | null;
  document_date: string | null;
  expires_on: string | null;
  sha256: string;
}

/**
 * Details that aren't known are left out here, whereas an ApprovalDocument has null for them.
 * `JSON.stringify` drops the content of a `File`, so send it in a body such as `FormData`.
 */
export interface ApprovalDocumentInput {
  file: File;
  kind: DocumentKind;
  supplier_name?: string;
  document_date?: string;
  expires_on?: string;
}

export interface ChecklistStep {
  label: string;
  done: boolean;
}

export interface ApprovalRecord {
  id: string;
  scope: ApprovalScope;
  scope_value: string;
  state?: ApprovalState;
  approval_link: string | null;
  expires_on: string | null;
  remind_on: string | null;
  notes: string | null;
  /** The service doesn't check this when it is saved, so fields can be missing or invalid. */
  checklist: Partial<Record<keyof ChecklistStep, unknown>>[] | null;
  documents?: ApprovalDocument[];
  updated_at: string;
}

export type ApprovalChanges = Partial<
  Pick<ApprovalRecord, "state" | "approval_link" | "expires_on" | "remind_on" | "notes"> & {
    /**
     * Stricter than the checklist of an ApprovalRecord: each step needs a text label and a
     * boolean. Check the steps of a loaded record before sending them back.
     */
    checklist: ChecklistStep[] | null;
  }
>;

export type ApprovalInput = Pick<ApprovalRecord, "scope" | "scope_value"> & ApprovalChanges;

export interface Supplier {
  id: string;
  name: string;
}

export interface PastEligibilityCheck {
  status: string;
  checked_at: string;
  source: string;
}

export interface RegatingSummary {
  level: "verified" | "none_observed" | "unknown";
  label: string;
  summary: string;
}

export type EligibilityState = "eligible" | "approval_required" | "not_eligible" | "unknown" | "not_checked";

export interface EligibilityItem {
  asin: string;
  state?: EligibilityState;
  reason: string | null;
  /** The URL where the user can apply for approval, if Amazon accepts applications. */
  approval_url: string | null;
  checked_at: string | null;
  /** Whether the result is from today. */
  fresh?: boolean;
}

export interface EligibilityCheckResult {
  items: EligibilityItem[];
  amazon_connected: boolean;
  reason: string | null;
}

export interface InventoryEligibilityItem extends EligibilityItem {
  approval_record_id?: string | null;
  approval_state?: ApprovalState | null;
}

export interface InventoryEligibilityList {
  items: InventoryEligibilityItem[];
  amazon_connected: boolean;
}

export type BulkCheckSource = "inventory" | "recheck" | "paste" | "csv";

export interface BulkCheckItem {
  asin: string;
  seller_sku: string | null;
}

export interface BulkCheckRequest {
  source: BulkCheckSource;
  /** Whether to ask Amazon again, even if there is a recent result. */
  recheck: boolean;
  label: string | null;
  items: BulkCheckItem[];
}

export interface EligibilityBatch extends Omit<BulkCheckRequest, "items"> {
  id: string;
  created_at: string;
  total: number;
  checked: number;
  /**
   * A state can be absent, so read it as `counts.eligible ?? 0`. Adding undefined to 3 gives NaN.
   */
  counts: Partial<Record<EligibilityState, number>>;
}

export type EligibilityBatchItem = BulkCheckItem & Omit<EligibilityItem, "fresh">;

export interface EligibilityBatchDetail extends EligibilityBatch {
  items: EligibilityBatchItem[];
}

export interface EligibilityBatchPage {
  items: EligibilityBatch[];
  next_cursor: string | null;
  total: number;
  /** How many of the latest checks are kept. */
  retention: number | null;
}

/**
 * `amazon_connected` is omitted and declared again because an interface can't make an inherited
 * required field optional. Absent isn't the same as false here.
 */
export interface ChunkResult extends Omit<EligibilityCheckResult, "amazon_connected"> {
  amazon_connected?: boolean;
  batch: Pick<EligibilityBatch, "checked">;
}

export type ApprovalWorkflowRequest = Pick<EligibilityItem, "asin" | "approval_url" | "reason">;

/**
 * `record_id` is given even if `created` is false.
 */
export interface ApprovalWorkflowResult {
  created: boolean;
  record_id: string;
}
