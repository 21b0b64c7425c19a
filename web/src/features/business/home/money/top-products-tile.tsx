/*
 * Lists up to six products by net profit, with a bar that compares each one with the highest
 * profit in the list. QueryContent deals with loading and errors, then hands the business data to
 * the render function, which drops products of unknown profit, finds the scale and draws the rows.
 * When no row is left, getEmptyMessage explains why from the state of the dashboard.
 */
import { formatInteger, formatPercent, joinWithDots, toNumberOrNull } from "#shared/format.ts";
import { NOTHING_POSTED_IN_PERIOD } from "#ui/money/money.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { ProductLine } from "../../parts/product-line.tsx";
import type { HomeDashboardData } from "../data/use-home-dashboard-data.ts";
import { HomeEmptyNote, HomeTile, type TileProps } from "../tile-kit.tsx";

/**
 * With postings present, an empty list means that no profit is known, so the advice is to add buy
 * costs. The other messages cover a period without postings and a missing connection.
 */
function getEmptyMessage({ hasPostings, hasBusiness, periodLabel }: HomeDashboardData): string {
  if (hasPostings)
    return `No product has a known profit in the last ${periodLabel} yet: add buy costs to see which ones earn the most.`;
  return hasBusiness
    ? `${NOTHING_POSTED_IN_PERIOD}. Your best sellers by net profit show here.`
    : "Your best sellers by net profit show here once Amazon is connected.";
}

export const TopProductsTile = ({ dashboard, className }: TileProps) => (
  <HomeTile
    title="Top products"
    description={`By net profit in the last ${dashboard.periodLabel}, with units sold and margin.`}
    link={dashboard.hasPostings && { href: "/profit-analytics?tab=products", label: "All products" }}
    className={className}
  >
    <QueryContent
      query={dashboard.queries.business}
      dataName="your products"
      loading={<TableSkeleton rows={6} />}
    >
      {({ top_products }) => {
        // Filtering comes before the cut to six, so products of unknown profit don't use up
        // places. Nothing is sorted here: the rank shown is the position in top_products after
        // filtering.
        const rows = (dashboard.hasPostings ? top_products : [])
          .filter((row) => toNumberOrNull(row.net_profit) !== null)
          .slice(0, 6);
        if (rows.length === 0)
          return <HomeEmptyNote title="No products to rank yet">{getEmptyMessage(dashboard)}</HomeEmptyNote>;
        // The 0 keeps the scale from going negative, and the fallback to 1 avoids dividing by zero
        // when no product made a profit. Profits of 200, 50 and -30 give widths of 100%, 25% and
        // 2%, as the lower limit of 2% keeps a loss visible as a short bar.
        const maxProfit = Math.max(...rows.map((row) => Number(row.net_profit)), 0) || 1;
        return (
          <ol
            aria-label="Top products by net profit"
            className="grid flex-1 auto-rows-[minmax(2.75rem,calc(100%/6))]"
          >
            {rows.map(({ seller_sku, title, image, net_profit, units, margin_pct }, index) => {
              const profit = Number(net_profit);
              // An empty result drops the margin text from the line below. Units are tested
              // against null and undefined alone, so a product with zero units still says so.
              const margin = formatPercent(margin_pct, 0);
              return (
                <li key={seller_sku} className="flex items-center gap-3">
                  <span aria-hidden="true" className="w-2 text-ink-3 text-label">
                    {index + 1}
                  </span>
                  <ProductLine image={image ?? null} name={title ?? seller_sku}>
                    <div className="mt-1.5 h-1 rounded-pill bg-track">
                      <div
                        className={`h-full rounded-pill ${profit < 0 ? "bg-negative" : "bg-positive"}`}
                        style={{ width: `${Math.max(2, (profit / maxProfit) * 100)}%` }}
                      />
                    </div>
                  </ProductLine>
                  <div className="min-w-32 text-right aura:min-w-33">
                    <div className={`font-semibold ${profit < 0 ? "text-negative" : ""}`}>
                      {dashboard.formatMoney(profit)}
                    </div>
                    <div className="text-ink-3 text-meta">
                      {joinWithDots(
                        units != null && `${formatInteger(units)} sold`,
                        margin && `${margin} margin`,
                      )}
                    </div>
                  </div>
                </li>
              );
            })}
          </ol>
        );
      }}
    </QueryContent>
  </HomeTile>
);
