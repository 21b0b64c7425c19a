/*
 * Provides the display texts for a check: its own label comes first in the title, and an unlisted
 * source is shown unchanged.
 */
import type { BulkCheckSource, EligibilityBatch } from "#core/api/records/eligibility.ts";

const BATCH_SOURCE_LABELS: Partial<Record<BulkCheckSource, string>> = {
  inventory: "Inventory",
  paste: "Pasted list",
  csv: "CSV upload",
  recheck: "Re-check",
};

export const getBatchTitle = ({ label, source }: EligibilityBatch) => label || BATCH_SOURCE_LABELS[source];

export const getSourceLabel = ({ source }: EligibilityBatch) => BATCH_SOURCE_LABELS[source] ?? source;
