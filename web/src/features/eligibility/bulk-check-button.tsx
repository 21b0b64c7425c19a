/*
 * Starts a bulk check for a set of inventory rows. The rows are first reduced to unique ASINs, and
 * that reduced list decides whether the button is enabled, what its label in the history says and
 * what gets sent.
 */
import { RefreshCw, ShieldCheck } from "lucide-react";
import { useMemo } from "react";
import { toast } from "sonner";
import type { BulkCheckItem } from "#core/api/records/eligibility.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button, type ButtonSize, type ButtonVariant } from "#ui/controls/button.tsx";
import type { BulkCheckRun } from "./use-bulk-eligibility-run.ts";
import { ANALYSTS_ONLY, BULK_CHECK_MAX } from "./vocabulary.ts";

interface InventoryRow {
  asin: string | null;
  seller_sku: string;
  is_bundle?: boolean;
}

/** Returns each ASIN once, with its first SKU, and the number of rows that can't be checked. */
export function inventoryBatchItems(rows: readonly InventoryRow[]) {
  // Keyed by the uppercase ASIN, so "b01" and "B01" are one product. Rows with b01, B01 and null
  // give one item, with the SKU of the first row, and `skipped` is 1: a duplicate isn't counted as
  // skipped.
  const items = new Map<string, BulkCheckItem>();
  let skipped = 0;
  for (const row of rows) {
    const asin = row.asin?.toUpperCase();
    if (!asin || row.is_bundle) skipped++;
    else if (!items.has(asin)) items.set(asin, { asin, seller_sku: row.seller_sku });
  }
  return { items: [...items.values()], skipped };
}

/**
 * Returns undefined if the check can start. The role comes first, because narrowing the rows
 * wouldn't help a user who can't run checks.
 */
function getDisabledReason(canRun: boolean, count: number): string | undefined {
  if (!canRun) return ANALYSTS_ONLY;
  if (count > BULK_CHECK_MAX)
    return `At most ${formatInteger(BULK_CHECK_MAX)} products per check: narrow the filters`;
  return count === 0 ? "None of these rows has an ASIN" : undefined;
}

interface BulkCheckButtonProps {
  rows: readonly InventoryRow[];
  run: BulkCheckRun;
  canRun: boolean;
  recheck?: boolean;
  label: string;
  size?: ButtonSize;
  variant?: ButtonVariant;
}

export function BulkCheckButton({
  rows,
  run,
  canRun,
  recheck = false,
  label,
  size = "xs",
  variant = "amazon",
}: BulkCheckButtonProps) {
  const { items, skipped } = useMemo(() => inventoryBatchItems(rows), [rows]);
  // Counts unique products, not rows, so a selection with many duplicates can still fit the limit.
  const disabledReason = getDisabledReason(canRun, items.length);
  const description = recheck
    ? "Asks Amazon again for each product, even when a recent answer is stored"
    : "Checks each product with your Amazon account (Listings Restrictions). Only ASINs are sent; recent answers are reused";
  const Icon = recheck ? RefreshCw : ShieldCheck;

  function startCheck() {
    // The fixed ID makes a repeated click replace the message instead of stacking another.
    if (skipped > 0)
      toast(`${formatCount(skipped, "row")} without an ASIN left out`, { id: "bulk-check-skipped" });
    void run.start({
      source: recheck ? "recheck" : "inventory",
      recheck,
      label: `${label} (${formatCount(items.length, "product")})`,
      items,
    });
  }

  return (
    <Button
      type="button"
      size={size}
      variant={variant}
      title={disabledReason ?? description}
      disabled={disabledReason !== undefined || run.busy}
      onClick={startCheck}
    >
      <Icon aria-hidden="true" />
      <span>{label}</span>
    </Button>
  );
}
