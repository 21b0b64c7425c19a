/*
 * Renders the rows of one report as a table, with one of two fixed column sets depending on the
 * kind of report. Each column turns a row into finished text, and the table body only places that
 * text and styles it. The rows arrive already filtered and shortened, and the component skips
 * rendering while it gets the same array again.
 */
import { memo } from "react";
import type { SearchReportRow } from "#core/api/records/market.ts";
import { countOrUnknown, UNKNOWN_TEXT } from "#features/sellers/entity-format.ts";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { MarketTable, TableScrollBox } from "../parts/market-table.tsx";
import { formatShare } from "../search-term-reports.ts";

interface Column {
  /**
   * Also the React key of the header and body cells, so it must be unique within a column set.
   */
  heading: string;
  /**
   * Must return `UNKNOWN_TEXT` itself for a missing value, because the table compares the text
   * with it to pick the muted style.
   */
  getText: (row: SearchReportRow) => string;
  numeric?: boolean;
  /**
   * Applies to body cells only, and is replaced, not extended, when the value is unknown.
   */
  className?: string;
}

const createTextColumn = (heading: string, field: keyof SearchReportRow, className?: string): Column => ({
  heading,
  className,
  // Only null and undefined count as unknown. A 0 becomes "0", and an empty string stays empty.
  getText: (row) => String(row[field] ?? UNKNOWN_TEXT),
});
const createFigureColumn = (heading: string, getText: Column["getText"]): Column => ({
  heading,
  getText,
  numeric: true,
});
/**
 * Formats each half on its own, so a known total still shows when the own count is missing.
 */
const formatOwnAndTotal = (own?: number | null, total?: number | null) =>
  `${countOrUnknown(own)} / ${countOrUnknown(total)}`;

/**
 * The order here is the order on screen. Both sets are built once, outside the component, because
 * they don't depend on the report.
 */
const PERFORMANCE_COLUMNS = [
  createTextColumn("Search query", "search_query", "min-w-40 whitespace-normal"),
  createTextColumn("ASIN", "asin", "font-mono"),
  createFigureColumn("Impressions (yours / all)", (row) =>
    formatOwnAndTotal(row.impressions_asin, row.impressions_total),
  ),
  createFigureColumn("Impression share", (row) => formatShare(row.impression_share)),
  createFigureColumn("Clicks (yours / all)", (row) => formatOwnAndTotal(row.clicks_asin, row.clicks_total)),
  createFigureColumn("Cart adds", (row) => countOrUnknown(row.cart_adds_asin)),
  createFigureColumn("Purchases (yours / all)", (row) =>
    formatOwnAndTotal(row.purchases_asin, row.purchases_total),
  ),
];

const TERM_COLUMNS = [
  createTextColumn("Search term", "search_term", "min-w-40 whitespace-normal"),
  createTextColumn("Department", "department", "text-ink-3"),
  createFigureColumn("Frequency rank", (row) => countOrUnknown(row.search_frequency_rank)),
  createTextColumn("Clicked ASIN", "clicked_asin", "font-mono"),
  createFigureColumn("Click share", (row) => formatShare(row.click_share)),
  createFigureColumn("Conversion share", (row) => formatShare(row.conversion_share)),
];

interface ReportRowsTableProps {
  /**
   * Pass the same array while the content is unchanged; a new array with equal rows defeats
   * `memo`.
   */
  rows: readonly SearchReportRow[];
  isPerformance: boolean;
}

/**
 * The parent renders on each keystroke in the search field. `memo` keeps that from rendering the
 * whole table again until the deferred search changes the rows.
 */
export const ReportRowsTable = memo(function ReportRowsTable({ rows, isPerformance }: ReportRowsTableProps) {
  const label = isPerformance ? "Search Query Performance rows" : "Search term rows";
  const columns = isPerformance ? PERFORMANCE_COLUMNS : TERM_COLUMNS;
  return (
    <TableScrollBox label={label} className="max-h-128">
      <MarketTable aria-label={label} density="compact" stickyHeader>
        <TableHeader>
          <TableRow>
            {columns.map(({ heading, numeric }) => (
              <TableHead key={heading} numeric={numeric} className="whitespace-normal py-1">
                {heading}
              </TableHead>
            ))}
          </TableRow>
        </TableHeader>
        <TableBody>
          {/* The rows have no ID, so their index is the key. */}
          <RowsInView as="tr" rows={[...rows.entries()]} rowKey={([index]) => String(index)}>
            {([, row], rowProps) => (
              <TableRow {...rowProps}>
                {columns.map(({ heading, getText, numeric, className }) => {
                  // Computed once per cell, because both the content and the style depend on it.
                  const text = getText(row);
                  return (
                    <TableCell
                      key={heading}
                      numeric={numeric}
                      className={text === UNKNOWN_TEXT ? "text-ink-3" : className}
                    >
                      {text}
                    </TableCell>
                  );
                })}
              </TableRow>
            )}
          </RowsInView>
        </TableBody>
      </MarketTable>
    </TableScrollBox>
  );
});
