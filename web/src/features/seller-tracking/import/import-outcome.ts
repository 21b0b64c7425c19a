/*
 * Prepares what is shown after an import: the sellers that were already tracked, matched to their
 * tracked records, and the sentence that sums up the counts.
 */
import type {
  SellerImportResult,
  SellerImportRow,
  TrackedSeller,
} from "#core/api/records/seller-tracking.ts";
import { formatCount } from "#shared/format.ts";
import { findTrackedSeller, sellerDisplayName } from "../tracked-sellers.ts";

export interface AlreadyTrackedRow {
  key: string;
  sellerId: string;
  name: string;
  /**
   * Null if neither a tracked record nor the row supplies an ID. The result then shows the name
   * without a link.
   */
  competitorId: string | null;
}

/** Lists each seller once. If a seller is in both the preview and the result, uses the entry from the preview. */
export function alreadyTrackedRows(
  preview: readonly SellerImportRow[],
  { skipped }: Pick<SellerImportResult, "skipped">,
  tracked: readonly TrackedSeller[] = [],
): AlreadyTrackedRow[] {
  const sellerById = new Map<unknown, TrackedSeller>(tracked.map((seller) => [seller.id, seller]));
  const rows = new Map<string, AlreadyTrackedRow>();
  for (const { status, input, name, seller_id, marketplace_id, competitor_id } of [...preview, ...skipped]) {
    // Rows without a seller ID fall back to the typed input. The upper-case key makes "a1b2" and
    // "A1B2" one seller.
    const sellerId = seller_id || input;
    const key = sellerId.toUpperCase();
    if (status !== "already_tracked" || rows.has(key)) continue;
    // The record's ID is tried first, then seller and marketplace together.
    const match =
      sellerById.get(competitor_id) ??
      findTrackedSeller(tracked, seller_id ? { seller_id, marketplace_id } : null);
    rows.set(key, {
      key,
      sellerId,
      name: match ? sellerDisplayName(match) : name || sellerId,
      competitorId: match?.id ?? competitor_id ?? null,
    });
  }
  return [...rows.values()];
}

/**
 * For 2 created and 1 tracked this gives "Tracking 2 new sellers · 1 already tracked was updated",
 * or "1 was already tracked" without updating.
 */
export function trackingResultText(createdCount: number, trackedCount: number, isUpdated: boolean): string {
  const createdText = `Tracking ${formatCount(createdCount, "new seller")}`;
  const verb = trackedCount === 1 ? "was" : "were";
  if (trackedCount === 0) return createdText;
  return `${createdText} · ${trackedCount} ${isUpdated ? `already tracked ${verb} updated` : `${verb} already tracked`}`;
}
