/*
 * Runs eligibility checks for many products as batches. A batch is created first, and its ID is
 * then used to check ASINs chunk by chunk, to read or export the results, and to delete it.
 */
import { apiClient } from "../client.ts";
import { createKeyTable } from "../key-table.ts";
import type {
  ApprovalWorkflowRequest,
  ApprovalWorkflowResult,
  BulkCheckRequest,
  ChunkResult,
  EligibilityBatchDetail,
  EligibilityBatchPage,
  InventoryEligibilityList,
} from "../records/eligibility.ts";
import { path } from "./path.ts";

export const ungatingApi = {
  inventory: () => apiClient.get<InventoryEligibilityList>("/ungating/inventory"),
  batches: (cursor?: string, limit = 50) =>
    apiClient.get<EligibilityBatchPage>("/ungating/batches", { query: { limit, cursor } }),
  batch: (id: string) => apiClient.get<EligibilityBatchDetail>(path`/ungating/batches/${id}`),
  createBatch: (request: BulkCheckRequest) =>
    apiClient.post<EligibilityBatchDetail>("/ungating/batches", { body: request }),
  // The caller supplies the key and must reuse it when it sends the same chunk again, so that the
  // service can recognize the repeat. A different chunk needs a new key.
  checkChunk: (id: string, asins: string[], key: string) =>
    apiClient.post<ChunkResult>(path`/ungating/batches/${id}/check`, {
      body: { asins },
      headers: { "Idempotency-Key": key },
      isFetch: true,
    }),
  deleteBatch: (id: string) => apiClient.delete(path`/ungating/batches/${id}`),
  exportBatch: (id: string) => apiClient.blob(path`/ungating/batches/${id}/export.csv`),
  openWorkflow: ({ asin, approval_url, reason }: ApprovalWorkflowRequest) =>
    apiClient.post<ApprovalWorkflowResult>("/ungating/approval-workflow", {
      body: { asin, approval_url, reason },
      isIdempotent: true,
    }),
};

export const ungatingKeys = createKeyTable({
  inventory: ["ungating", "inventory"],
  batches: ["ungating", "batches"],
  // Without an ID, the undefined part is trimmed, which leaves ["ungating", "batches"]. That key
  // matches the list and every single batch.
  batch: (id?: string) => ["ungating", "batches", id],
});
