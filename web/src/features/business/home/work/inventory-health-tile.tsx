import { countOf, dotted, formatInteger } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { Answered } from "#ui/status/answered.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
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

const VALUE_NOTES = {
  unknown: "No buy costs recorded yet",
  partial: "Partial: some SKUs have no buy cost",
  complete: "At landed cost",
};

export function InventoryHealthTile({ d }: TileProps) {
  const { health, queries } = d;
  const stock = d.figure("inventory_value");
  return (
    <HomeTile
      tier="group"
      title="Inventory health"
      context={health && countOf(health.skus, "SKU")}
      description="Stock by status and what runs out first."
      action={{ href: "/inventory", label: "Inventory" }}
    >
      <Answered query={queries.business} thing="your stock" loading={<TableSkeleton rows={5} />}>
        {(overview) =>
          health ? (
            <>
              <div className="grid gap-2">
                <HomeFigures>
                  <HomeFigure label="Healthy" value={formatInteger(health.healthy)} tone="text-positive" />
                  <HomeFigure
                    label="Running low"
                    value={formatInteger(health.low)}
                    tone={health.low > 0 && "text-warning"}
                  />
                  <HomeFigure
                    label="Out of stock"
                    value={formatInteger(health.out)}
                    tone={health.out > 0 && "text-negative"}
                  />
                </HomeFigures>
                <HomePartsBar
                  parts={[
                    { key: "healthy", value: health.healthy, color: "bg-positive" },
                    { key: "low", value: health.low, color: "bg-warning" },
                    { key: "out", value: health.out, color: "bg-negative" },
                  ]}
                />
                <p data-testid="ov-stock-line" className="text-ink-3 text-meta">
                  {formatInteger(health.inStock)} of {formatInteger(health.skus)} SKUs in stock
                </p>
              </div>
              <HomeFigures>
                <HomeFigure
                  label="Days of supply"
                  value={formatInteger(health.daysOfSupply)?.concat(" days") ?? null}
                  sub="Median across SKUs"
                />
                <HomeFigure
                  label="Stock at cost"
                  value={stock.value === null ? null : d.money(stock.value)}
                  sub={VALUE_NOTES[stock.status]}
                />
              </HomeFigures>
              <RunningOut rows={lowStockRowsOf(overview, queries.leads.data?.items ?? []).slice(0, 4)} />
            </>
          ) : (
            <HomeEmptyNote title="No inventory yet">
              {d.hasBusiness
                ? "No SKUs in your inventory yet. Stock levels, days of supply and what runs out first show here."
                : "Stock levels, days of supply and what runs out first show here once Amazon is connected."}
            </HomeEmptyNote>
          )
        }
      </Answered>
    </HomeTile>
  );
}

const RunningOut = ({ rows }: { rows: HomeLowStockRow[] }) =>
  rows.length > 0 && (
    <TileSection title="Running out first" end="Days left">
      <ul aria-label="SKUs running out first">
        {rows.map(({ sku, title, available, inbound, days }) => (
          <li key={sku} className="flex items-center gap-3 py-1.5">
            <ProductLine
              name={title ?? sku}
              detail={dotted(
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
