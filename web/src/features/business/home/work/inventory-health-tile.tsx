/*
 * Shows the state of the stock in one tile: SKUs by status, the median days of supply, the stock
 * value and the SKUs that run out first. The counts come from the prepared stockHealth, the value
 * from getFigure, and the list is worked out from the business overview and the leads.
 * QueryContent waits only for the business query; without stockHealth an empty note takes the
 * place of all figures.
 */
import { formatCount, formatInteger, joinWithDots } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { ProductLine } from "../../parts/product-line.tsx";
import { type HomeLowStockRow, lowStockRowsOf } from "../data/stock.ts";
import {
  HomeEmptyNote,
  HomeFigure,
  HomeFigures,
  HomePartsBar,
  HomeTile,
  type TileProps,
  TileSection,
} from "../tile-kit.tsx";

/**
 * Keyed by the status of the stock value, so that a partial sum isn't mistaken for the full one.
 */
const STOCK_VALUE_NOTES = {
  unknown: "No buy costs recorded yet",
  partial: "Partial: some SKUs have no buy cost",
  complete: "At landed cost",
};

/**
 * The counts for low and out of stock are colored only above zero, so a 0 doesn't look like a
 * warning. The bar repeats the three counts for the eye only, as it's hidden from screen readers.
 * Leads that haven't loaded are replaced by an empty list, so the low-stock rows don't wait for
 * them. Only the first four rows are passed on, in the order that lowStockRowsOf returns.
 */
export function InventoryHealthTile({ dashboard }: TileProps) {
  // If stockHealth is missing, hasBusiness decides which of two explanations the empty note gives:
  // no SKUs yet, or Amazon not connected.
  const { stockHealth, queries } = dashboard;
  // The value can be null. It's then passed on as null instead of being formatted, and HomeFigure
  // shows "Unknown".
  const stockValue = dashboard.getFigure("inventory_value");
  return (
    <HomeTile
      tier="group"
      title="Inventory health"
      context={stockHealth && formatCount(stockHealth.skus, "SKU")}
      description="Stock by status and what runs out first."
      link={{ href: "/inventory", label: "Inventory" }}
    >
      <QueryContent query={queries.business} dataName="your stock" loading={<TableSkeleton rows={5} />}>
        {(overview) =>
          stockHealth ? (
            <>
              <div className="grid gap-2">
                <HomeFigures>
                  <HomeFigure
                    label="Healthy"
                    value={formatInteger(stockHealth.healthy)}
                    colorClass="text-positive"
                  />
                  <HomeFigure
                    label="Running low"
                    value={formatInteger(stockHealth.low)}
                    colorClass={stockHealth.low > 0 && "text-warning"}
                  />
                  <HomeFigure
                    label="Out of stock"
                    value={formatInteger(stockHealth.out)}
                    colorClass={stockHealth.out > 0 && "text-negative"}
                  />
                </HomeFigures>
                <HomePartsBar
                  parts={[
                    { key: "healthy", value: stockHealth.healthy, color: "bg-positive" },
                    { key: "low", value: stockHealth.low, color: "bg-warning" },
                    { key: "out", value: stockHealth.out, color: "bg-negative" },
                  ]}
                />
                <p data-testid="ov-stock-line" className="text-ink-3 text-meta">
                  {formatInteger(stockHealth.inStock)} of {formatInteger(stockHealth.skus)} SKUs in stock
                </p>
              </div>
              <HomeFigures>
                <HomeFigure
                  label="Days of supply"
                  value={formatInteger(stockHealth.daysOfSupply)?.concat(" days") ?? null}
                  detail="Median across SKUs"
                />
                <HomeFigure
                  label="Stock at cost"
                  value={stockValue.value === null ? null : dashboard.formatMoney(stockValue.value)}
                  detail={STOCK_VALUE_NOTES[stockValue.status]}
                />
              </HomeFigures>
              <LowStockList rows={lowStockRowsOf(overview, queries.leads.data?.items ?? []).slice(0, 4)} />
            </>
          ) : (
            <HomeEmptyNote title="No inventory yet">
              {dashboard.hasBusiness
                ? "No SKUs in your inventory yet. Stock levels, days of supply and what runs out first show here."
                : "Stock levels, days of supply and what runs out first show here once Amazon is connected."}
            </HomeEmptyNote>
          )
        }
      </QueryContent>
    </HomeTile>
  );
}

/**
 * Renders nothing for an empty list, so the heading doesn't stand alone. A SKU without a title is
 * named by its SKU, and inbound units are mentioned only if there are some. With 12 available and
 * 5 days left, a row says "12 available" and "5 d". With 0 available it says "Out", whatever the
 * days are, and with 12 available but no known days it says "Unknown". The SKU is the React key,
 * so it may occur only once in the rows.
 */
const LowStockList = ({ rows }: { rows: HomeLowStockRow[] }) =>
  rows.length > 0 && (
    <TileSection title="Running out first" headingNote="Days left">
      <ul aria-label="SKUs running out first">
        {rows.map(({ sku, title, available, inbound, days }) => (
          <li key={sku} className="flex items-center gap-3 py-1.5">
            <ProductLine
              name={title ?? sku}
              detail={joinWithDots(
                available === null ? "Available unknown" : `${formatInteger(available)} available`,
                Boolean(inbound) && `${formatInteger(inbound)} inbound`,
              )}
            />
            {(available ?? 0) <= 0 ? (
              <StatusText tone="fail">Out</StatusText>
            ) : (
              <StatusText tone={days === null ? "unknown" : "warn"}>
                {formatInteger(days)?.concat(" d") ?? "Unknown"}
              </StatusText>
            )}
          </li>
        ))}
      </ul>
    </TileSection>
  );
