export { BulkCheckHistoryPage as default } from "#features/eligibility/batches/bulk-check-history-page.tsx";
