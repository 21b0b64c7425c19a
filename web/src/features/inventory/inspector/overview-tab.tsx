import { Search } from "lucide-react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { productPageLink } from "#frame/navigation/page-links.ts";
import { formatInteger, formatPercent } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { isSellerQuantityRow } from "../data/rows.ts";
import { formatPace, priceSourceLabel, STOCK_AT_COST_LABEL, stockStatusOf } from "../data/words.ts";
import { None, type OfRow } from "../table/cells.tsx";
import { DaysLeftBar } from "../table/days-left-bar.tsx";
import { SkuFacts, SkuSection } from "./sku-section.tsx";

function reorderSentence(row: InventoryRow): string {
  if (row.reorder_qty === null || row.status === "deleted") return stockStatusOf(row).description;
  if (row.reorder_qty <= 0) return "Enough stock and inbound units for your lead time and target cover.";
  const reorder = `Reorder ${formatInteger(row.reorder_qty)} units`;
  return row.reorder_now
    ? `${reorder} now: days left are inside your reorder window (${row.lead_days} lead + ${row.alert_days} alert days).`
    : `${reorder} to keep ${row.target_days} days of cover after a ${row.lead_days}-day lead time.`;
}

const moneySources = (row: InventoryRow) =>
  [
    priceSourceLabel(row.price_source),
    row.fees_per_unit !== null && "fees from your last 90 days of settlements",
  ]
    .filter(Boolean)
    .join("; ") || "Price and fees appear once you have a listing price and settled sales.";

export function SkuOverviewTab({ row }: OfRow) {
  const money = useMoneyFormatter();
  const atAmazon = (units: number | null) => (isSellerQuantityRow(row) ? <None /> : formatInteger(units));
  const codes = [{ type: "ASIN", value: row.asin }, { type: "FNSKU", value: row.fnsku }, ...row.identifiers];
  const codesByType = Map.groupBy(
    codes.filter(({ value }) => value),
    ({ type }) => type,
  );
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
        <DaysLeftBar row={row} size="lg" />
        <p className="text-ink-2">{reorderSentence(row)}</p>
      </div>
      <SkuSection title="Stock">
        <SkuFacts
          facts={{
            Available: formatInteger(row.available),
            Inbound: atAmazon(row.inbound),
            Reserved: atAmazon(row.reserved),
            Unsellable: atAmazon(row.unfulfillable),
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
            "Profit per day": money(row.profit_per_day),
          }}
        />
      </SkuSection>
      <SkuSection
        title="Money per unit"
        aside={<PlaneMark plane="amazon" essential />}
        footer={moneySources(row)}
      >
        <SkuFacts
          facts={{
            Price: money(row.price),
            "Amazon fees": money(row.fees_per_unit),
            "Landed cost": money(row.landed_unit_cost),
            Profit: money(row.profit_per_unit),
            ROI: formatPercent(row.roi_pct, 0),
            "Buy costs recorded": formatInteger(row.lots),
          }}
        />
      </SkuSection>
      <SkuSection title="Value of what you hold">
        <SkuFacts
          facts={{
            [STOCK_AT_COST_LABEL]: money(row.value_at_cost),
            "At your price": money(row.expected_sales_value),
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
              <Link href={productPageLink(row.asin)}>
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
