import { memo } from "react";
import type { SearchReportRow } from "#core/api/records/market.ts";
import { countOrUnknown, UNKNOWN_TEXT } from "#features/sellers/entity-format.ts";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { MarketTable, TableScrollBox } from "../parts/market-table.tsx";
import { formatShare } from "../search-term-reports.ts";

interface Column {
  heading: string;
  cell: (row: SearchReportRow) => string;
  numeric?: boolean;
  className?: string;
}

const words = (heading: string, field: keyof SearchReportRow, className?: string): Column => ({
  heading,
  className,
  cell: (row) => String(row[field] ?? UNKNOWN_TEXT),
});
const figure = (heading: string, cell: Column["cell"]): Column => ({ heading, cell, numeric: true });
const ofAll = (own?: number | null, all?: number | null) => `${countOrUnknown(own)} / ${countOrUnknown(all)}`;

const PERFORMANCE_COLUMNS = [
  words("Search query", "search_query", "min-w-40 whitespace-normal"),
  words("ASIN", "asin", "font-mono"),
  figure("Impressions (yours / all)", (row) => ofAll(row.impressions_asin, row.impressions_total)),
  figure("Impression share", (row) => formatShare(row.impression_share)),
  figure("Clicks (yours / all)", (row) => ofAll(row.clicks_asin, row.clicks_total)),
  figure("Cart adds", (row) => countOrUnknown(row.cart_adds_asin)),
  figure("Purchases (yours / all)", (row) => ofAll(row.purchases_asin, row.purchases_total)),
];

const TERM_COLUMNS = [
  words("Search term", "search_term", "min-w-40 whitespace-normal"),
  words("Department", "department", "text-ink-3"),
  figure("Frequency rank", (row) => countOrUnknown(row.search_frequency_rank)),
  words("Clicked ASIN", "clicked_asin", "font-mono"),
  figure("Click share", (row) => formatShare(row.click_share)),
  figure("Conversion share", (row) => formatShare(row.conversion_share)),
];

interface ReportRowsTableProps {
  rows: readonly SearchReportRow[];
  isPerformance: boolean;
}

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
          <RowsInView as="tr" rows={[...rows.entries()]} rowKey={([place]) => String(place)}>
            {([, row], marks) => (
              <TableRow {...marks}>
                {columns.map(({ heading, cell, numeric, className }) => {
                  const text = cell(row);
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
