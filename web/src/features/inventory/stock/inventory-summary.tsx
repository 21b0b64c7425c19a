/*
 * Shows the inventory's totals as a band of four figures: stock at cost, sales value, units
 * available and SKUs that need attention. A total that can't be determined is shown as unknown
 * with a reason, and the text below a money figure says how many SKUs it leaves out. The last
 * figure is also a button that switches the shared status filter on and off through
 * onStatusChange.
 */
import type { InventoryRow, InventoryTotals } from "#core/api/records/inventory.ts";
import { formatCount, formatInteger, toNumberOrNull } from "#shared/format.ts";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { STOCK_AT_COST_LABEL } from "../data/inventory-texts.ts";
import type { StatusFilter } from "../data/rows.ts";
import { countNeedingAttention } from "./stock-texts.ts";

interface InventorySummaryProps {
  kpis: InventoryTotals;
  /**
   * Used only for the attention count, which can't be taken from the totals alone.
   */
  rows: readonly InventoryRow[];
  status: StatusFilter;
  onStatusChange: (status: StatusFilter) => void;
}

/** The text under the figures wraps before a figure moves to the next row. */
const FIGURES_CLASS = "gap-x-[clamp(24px,3vw,52px)] *:min-w-min *:max-w-max *:flex-1";

/** Smaller figures in narrow windows leave more room for the table. */
export const SMALL_FIGURES_CLASS =
  "@max-5xl/main:[--type-hero:1.375rem] @max-5xl/main:[--type-stat:1.125rem] @max-5xl/main:aura:[--type-hero:1.75rem] @max-5xl/main:aura:[--type-stat:1.375rem]";

/**
 * Returns false for zero, so that the || at each call falls through to the usual text. With 1 and
 * "a buy cost" it gives "1 SKU without a buy cost not included".
 */
const describeExcluded = (skuCount: number, missingValue: string) =>
  skuCount > 0 && `${formatCount(skuCount, "SKU")} without ${missingValue} not included`;

export function InventorySummary({ kpis, rows, status, onStatusChange }: InventorySummaryProps) {
  const formatMoney = useMoneyFormatter();
  const { value_at_cost: atCost, expected_sales_value: atPrice } = kpis;
  // A total of zero while some SKUs have no cost means that nothing could be valued, so it is
  // shown as unknown and not as zero. With no unknown SKUs, zero is a real result and is
  // displayed. Because this check can yield false, the value below falls back with || where the
  // others use ??.
  const isUnvalued = atCost.unknown_skus > 0 && toNumberOrNull(atCost.value) === 0;
  // The two numbers in the detail text can overlap, so adding them could count a SKU twice.
  const attentionCount = countNeedingAttention(kpis, rows);
  // Any other status leaves the button unpressed. From "low", a press switches to "reorder", and
  // the next one goes to "all", not back to "low".
  const isFiltered = status === "reorder";

  return (
    <SummaryBand label="Inventory summary" className={mergeClasses(FIGURES_CLASS, SMALL_FIGURES_CLASS)}>
      <HeroMetric
        label={STOCK_AT_COST_LABEL}
        value={
          (!isUnvalued && formatMoney(atCost.value)) || (
            <UnknownValue why="Add buy costs to value your stock." />
          )
        }
        detail={describeExcluded(atCost.unknown_skus, "a buy cost") || "At what you paid, first in first out"}
      />
      <Metric
        label="Sales value"
        value={formatMoney(atPrice.value) ?? <UnknownValue why="No listing prices or orders yet." />}
        detail={describeExcluded(atPrice.unknown_skus, "a price") || "Units held at your current price"}
      />
      <Metric
        label="Units available"
        value={
          formatInteger(kpis.units_available.value) ?? <UnknownValue why="Amazon didn't report quantities." />
        }
        detail={`${formatInteger(kpis.units_inbound.value) ?? "Unknown"} inbound, ${formatInteger(kpis.units_reserved.value) ?? "unknown"} reserved`}
      />
      <Metric
        label="Needs attention"
        tone={attentionCount > 0 ? "negative" : "neutral"}
        value={
          attentionCount > 0 ? (
            <button
              type="button"
              aria-pressed={isFiltered}
              title={isFiltered ? "Show every status again" : "Show the SKUs to reorder now"}
              className="rounded-tag decoration-1 underline-offset-4 hover:underline aria-pressed:underline"
              onClick={() => onStatusChange(isFiltered ? "all" : "reorder")}
            >
              <span className="sr-only">Needs attention:</span> {formatCount(attentionCount, "SKU")}
            </button>
          ) : (
            "0 SKUs"
          )
        }
        detail={`${formatInteger(kpis.reorder_now ?? 0)} to reorder now, ${formatInteger(kpis.out_of_stock ?? 0)} out of stock`}
      />
    </SummaryBand>
  );
}
