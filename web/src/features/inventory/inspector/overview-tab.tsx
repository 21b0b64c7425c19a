/*
 * Shows the facts of one inventory row as a read-only tab: days left, stock, sales pace, money per
 * unit, holding value and product codes. Two helpers turn the row into sentences, one about
 * reordering and one about where the money figures come from. The component formats the row's
 * numbers and hands them as label and value pairs to SkuFacts, which puts an unknown mark in place
 * of null or undefined. It keeps no state and saves nothing, so what it shows follows the row it
 * receives.
 */
import { Search } from "lucide-react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { getProductPageLink } from "#frame/navigation/page-links.ts";
import { formatInteger, formatPercent } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import {
  formatPace,
  getStatusDisplay,
  priceSourceLabel,
  STOCK_AT_COST_LABEL,
} from "../data/inventory-texts.ts";
import { isSellerQuantityRow } from "../data/rows.ts";
import { type InventoryRowProps, NotApplicable } from "../table/cells.tsx";
import { LargeDaysLeftBar } from "../table/days-left-bar.tsx";
import { SkuFacts, SkuSection } from "./sku-section.tsx";

/**
 * Chooses one sentence by going from the least to the most specific case. With reorder_qty 40,
 * reorder_now false, target_days 30 and lead_days 12, it returns "Reorder 40 units to keep 30 days
 * of cover after a 12-day lead time."
 */
function describeReorder(row: InventoryRow): string {
  // This has to come before the number checks, because JavaScript treats null <= 0 as true and an
  // unknown quantity would read as enough stock. A deleted row gets its status text even if it
  // still has a quantity.
  if (row.reorder_qty === null || row.status === "deleted") return getStatusDisplay(row).description;
  if (row.reorder_qty <= 0) return "Enough stock and inbound units for your lead time and target cover.";
  const reorder = `Reorder ${formatInteger(row.reorder_qty)} units`;
  return row.reorder_now
    ? `${reorder} now: days left are inside your reorder window (${row.lead_days} lead + ${row.alert_days} alert days).`
    : `${reorder} to keep ${row.target_days} days of cover after a ${row.lead_days}-day lead time.`;
}

/**
 * The false left by missing fees is filtered out before joining. If no part remains, the join
 * gives an empty string and || picks the fallback sentence. Fees of 0 still count as known,
 * because only null is excluded.
 */
const describeMoneySources = (row: InventoryRow) =>
  [
    priceSourceLabel(row.price_source),
    row.fees_per_unit !== null && "fees from your last 90 days of settlements",
  ]
    .filter(Boolean)
    .join("; ") || "Price and fees appear once you have a listing price and settled sales.";

export function SkuOverviewTab({ row }: InventoryRowProps) {
  const formatMoney = useMoneyFormatter();
  // Seller-quantity rows show "not applicable" for these counts, whatever the row holds. For other
  // rows, the formatted count is passed on.
  const renderAmazonUnits = (units: number | null) =>
    isSellerQuantityRow(row) ? <NotApplicable /> : formatInteger(units);
  // ASIN and FNSKU come first because the grouping below keeps the order in which types first
  // appear.
  const codes = [{ type: "ASIN", value: row.asin }, { type: "FNSKU", value: row.fnsku }, ...row.identifiers];
  // Codes without a value are dropped before grouping, so a type with no codes gets no label. Two
  // EAN entries become one "EAN" group with two values.
  const codesByType = Map.groupBy(
    codes.filter(({ value }) => value),
    ({ type }) => type,
  );
  // Each type occurs once here, so Object.fromEntries below can't overwrite one group with
  // another. Each code has its own span with select-all, so that a click selects that whole code
  // and not its neighbors.
  const identifiers = Array.from(codesByType, ([type, values]) => [
    type,
    values.map(({ value }) => (
      <span key={value} className="select-all">
        {value}
      </span>
    )),
  ]);

  return (
    <>
      <div className="grid gap-3">
        <LargeDaysLeftBar row={row} />
        <p className="text-ink-2">{describeReorder(row)}</p>
      </div>
      <SkuSection title="Stock">
        <SkuFacts
          facts={{
            Available: formatInteger(row.available),
            Inbound: renderAmazonUnits(row.inbound),
            Reserved: renderAmazonUnits(row.reserved),
            Unsellable: renderAmazonUnits(row.unfulfillable),
          }}
        />
      </SkuSection>
      <SkuSection title="Sales pace" aside="Units sold">
        <SkuFacts
          facts={{
            "3 days": formatInteger(row.units_3d),
            "7 days": formatInteger(row.units_7d),
            "30 days": formatInteger(row.units_30d),
            "90 days": formatInteger(row.units_90d),
            "Blended pace": formatPace(row.daily_rate),
            "Profit per day": formatMoney(row.profit_per_day),
          }}
        />
      </SkuSection>
      <SkuSection
        title="Money per unit"
        aside={<PlaneMark plane="amazon" essential />}
        footer={describeMoneySources(row)}
      >
        <SkuFacts
          facts={{
            Price: formatMoney(row.price),
            "Amazon fees": formatMoney(row.fees_per_unit),
            "Landed cost": formatMoney(row.landed_unit_cost),
            Profit: formatMoney(row.profit_per_unit),
            ROI: formatPercent(row.roi_pct, 0),
            "Buy costs recorded": formatInteger(row.lots),
          }}
        />
      </SkuSection>
      <SkuSection title="Value of what you hold">
        <SkuFacts
          facts={{
            [STOCK_AT_COST_LABEL]: formatMoney(row.value_at_cost),
            "At your price": formatMoney(row.expected_sales_value),
          }}
        />
        {row.value_estimated_units > 0 && (
          <p className="text-label text-warning">
            {formatInteger(row.value_estimated_units)} units are beyond your recorded buy costs and use the
            latest landed cost.
          </p>
        )}
      </SkuSection>
      {identifiers.length > 0 && (
        <SkuSection title="Identifiers">
          <SkuFacts facts={Object.fromEntries(identifiers)} />
          {row.asin && (
            <Button asChild size="sm" className="mt-2 justify-self-start">
              <Link href={getProductPageLink(row.asin)}>
                <Search aria-hidden="true" />
                Open in Product Research
              </Link>
            </Button>
          )}
        </SkuSection>
      )}
    </>
  );
}
