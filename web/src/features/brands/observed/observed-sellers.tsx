/*
 * Shows the sellers observed for a brand as a table and, in one of the two layouts, also as a
 * chart of Featured Offers. SellersTab picks the layout and passes the whole record to
 * ObservedSellersTable, which can also be used alone with a limit to get a short version. Sellers
 * appear in the order in which the record lists them, since nothing here sorts them.
 */
import type { ObservedBrand, ObservedBrandSeller } from "#core/api/records/brands.ts";
import { EntityBarChart } from "#features/sellers/entity-charts.tsx";
import { formatCountOrUnknown, UNKNOWN_TEXT } from "#features/sellers/entity-format.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { formatPriceRange } from "../parts/brand-format.ts";
import { createFigureColumn, createHeading, PanelNote, TruncatedNameLink } from "../parts/columns.tsx";

const PERIOD_NOTE = "Offers observed in the last 30 days.";

/**
 * A rating of 98 with a count of 50 gives "98% (50)". If the count is null or 0, only the
 * percentage is shown.
 */
function formatFeedback({ feedback_pct: percent, feedback_count: count }: ObservedBrandSeller): string {
  // Checks the type rather than truthiness, so that a rating of 0 is shown as "0%" and not as
  // unknown.
  if (typeof percent !== "number") return UNKNOWN_TEXT;
  return count ? `${percent}% (${formatInteger(count)})` : `${percent}%`;
}

/**
 * The figure columns return text, and unknownReason explains it when that text is the unknown one.
 * The formatters must therefore return UNKNOWN_TEXT for a missing value, as the fallback for the
 * price range does.
 */
const COLUMNS: DataTableColumn<ObservedBrandSeller>[] = [
  {
    ...createHeading("Seller ID"),
    // The seller ID is both the link text and the link target. The badge marks the sellers that
    // are Amazon itself.
    cell: ({ seller_id, is_amazon }) => (
      <span className="flex items-center gap-2 tabular-nums">
        <TruncatedNameLink name={seller_id} href={sellerLink(seller_id)} />
        {is_amazon && <Badge variant="caution">Amazon</Badge>}
      </span>
    ),
  },
  createFigureColumn("Products", (row) => formatCountOrUnknown(row.products)),
  createFigureColumn("Offers", (row) => formatCountOrUnknown(row.offers)),
  createFigureColumn("FBA / FBM", (row) => `${row.fba_offers} / ${row.fbm_offers}`),
  createFigureColumn("Price range", (row) => formatPriceRange(row) ?? UNKNOWN_TEXT, {
    unknownReason: "No prices",
  }),
  createFigureColumn("Featured Offer", (row) => formatCountOrUnknown(row.featured_offers)),
  createFigureColumn("Feedback", formatFeedback, { unknownReason: "Amazon returned no feedback rating" }),
];
/**
 * These headings have a single line, so their ids are equal to their texts. The names here must
 * change along with the headings.
 */
const COMPACT_COLUMNS = COLUMNS.filter(({ id }) => !["FBA / FBM", "Price range", "Feedback"].includes(id));

export const ObservedSellersTable = ({
  record: { sellers },
  limit,
}: {
  record: ObservedBrand;
  /**
   * Cuts the rows and also switches to the compact columns and to a separate table id. Without it,
   * slice gets an undefined end and keeps all sellers.
   */
  limit?: number;
}) =>
  sellers.length === 0 ? (
    <PanelNote>
      No offers observed in the last 30 days. Research the brand again to check its current offers.
    </PanelNote>
  ) : (
    <DataTable
      id={limit ? "brand-top-sellers" : "brand-sellers"}
      caption="Observed sellers"
      noun="seller"
      frame="none"
      rows={sellers.slice(0, limit)}
      rowKey={({ seller_id }) => seller_id}
      columns={limit ? COMPACT_COLUMNS : COLUMNS}
    />
  );

/**
 * Draws at most ten bars, one for each of the first sellers with a known count.
 */
function FeaturedOffersChart({ sellers }: Pick<ObservedBrand, "sellers">) {
  // Filtering before the cut means that sellers with an unknown count don't use up one of the ten
  // places. A count of 0 is known and gets a bar.
  const bars = sellers.filter(({ featured_offers }) => typeof featured_offers === "number").slice(0, 10);
  return (
    <Panel
      title="Featured Offers by seller"
      description="How many observed Featured Offers each seller held."
    >
      <EntityBarChart
        horizontal
        data={bars}
        xKey="seller_id"
        yKey="featured_offers"
        name="Featured Offers"
        tone="azure"
        height={40 + 28 * bars.length}
        labelWidth={140}
        ariaLabel="Observed Featured Offers per seller"
      />
    </Panel>
  );
}

/**
 * The first layout puts the note and the table in one panel. The second gives them separate
 * panels, with the chart between them only if there are at least two sellers to compare.
 */
export const SellersTab = byLayout(
  ({ record }: { record: ObservedBrand }) => (
    <Panel flush title="Observed sellers only" description={PERIOD_NOTE}>
      <PanelNote>{record.sellers_note}</PanelNote>
      <ObservedSellersTable record={record} />
    </Panel>
  ),
  ({ record }) => (
    <>
      <Panel title="Observed sellers only">
        <p className="text-copy text-ink-2">{record.sellers_note}</p>
      </Panel>
      {record.sellers.length > 1 && <FeaturedOffersChart sellers={record.sellers} />}
      <Panel flush title="Sellers observed" description={PERIOD_NOTE}>
        <ObservedSellersTable record={record} />
      </Panel>
    </>
  ),
);
