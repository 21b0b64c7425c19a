/*
 * Handles approval records with their documents, and the eligibility of products. An approval must
 * exist before a document can be uploaded, because the upload URL contains its ID. Eligibility can
 * be read from stored results or checked anew, and both ways return the same type.
 */
import { apiClient } from "../client.ts";
import type {
  ApprovalChanges,
  ApprovalDocument,
  ApprovalDocumentInput,
  ApprovalInput,
  ApprovalRecord,
  EligibilityCheckResult,
  PastEligibilityCheck,
  RegatingSummary,
  Supplier,
} from "../records/eligibility.ts";
import { buildForm, path } from "./path.ts";

export const suppliers = () => apiClient.get<Supplier[]>("/suppliers");

export const approvals = () => apiClient.get<ApprovalRecord[]>("/approvals");

export const createApproval = (approval: ApprovalInput) =>
  apiClient.post<ApprovalRecord>("/approvals", { body: approval });

export const patchApproval = (id: string, changes: ApprovalChanges) =>
  apiClient.patch<ApprovalRecord>(path`/approvals/${id}`, { body: changes });

export const deleteApproval = (id: string) => apiClient.delete(path`/approvals/${id}`);

/**
 * Picks the fields one by one, so other properties of the object never reach the form. The file
 * needs a form instead of a JSON body.
 */
export const uploadApprovalDocument = (id: string, document: ApprovalDocumentInput) => {
  const { file, kind, supplier_name, document_date, expires_on } = document;
  return apiClient.post<ApprovalDocument>(path`/approvals/${id}/documents`, {
    form: buildForm({ file, kind, supplier_name, document_date, expires_on }),
  });
};

export const downloadApprovalDocument = (id: string, documentId: string) =>
  apiClient.blob(path`/approvals/${id}/documents/${documentId}`);

export const eligibilityHistory = (asin: string) =>
  apiClient.get<PastEligibilityCheck[]>(path`/products/${asin}/eligibility-history`);

/**
 * The argument quickDays is sent as quick_days, with 30 as the default.
 */
export const regatingHistory = (asin: string, quickDays = 30) =>
  apiClient.get<RegatingSummary>(path`/products/${asin}/eligibility-history/regating`, {
    query: { quick_days: quickDays },
  });

/**
 * The ASINs travel in the URL as one value: ["A", "B"] becomes "A,B". eligibilityCheck sends them
 * as an array in the body instead.
 */
export const eligibilityStored = (asins: string[]) =>
  apiClient.get<EligibilityCheckResult>("/products/eligibility", { query: { asins: asins.join(",") } });

/** Checks the user's eligibility with Amazon, unless there is a recent result. With `fresh`, it always asks Amazon. */
export const eligibilityCheck = (asins: string[], fresh = false) =>
  apiClient.post<EligibilityCheckResult>("/products/eligibility/check", {
    body: fresh ? { asins, fresh } : { asins },
    isFetch: true,
  });
