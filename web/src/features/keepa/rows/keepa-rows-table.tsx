import { type ReactNode, useMemo, useState } from "react";
import type { KeepaRow } from "#core/api/records/keepa.ts";
import { ipRiskHiddenMessage, splitByIpRiskFilter } from "#features/ip-risk/list-filter.ts";
import { useIpRiskSettings } from "#features/ip-risk/use-ip-risk-settings.ts";
import { Button } from "#ui/controls/button.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { DataTable, type DataTableProps } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { KeepaValue } from "./keepa-facts.tsx";
import { type KeepaFigureName, keepaFigure } from "./keepa-figures.ts";
import { SavedStatusTags } from "./keepa-product-cell.tsx";
import { productColumn, SAVE_COLUMN } from "./product-columns.tsx";

type Column = DataTableColumn<KeepaRow>;

const figure = (name: KeepaFigureName, column: Omit<Column, "cell"> & { header: string }): Column => ({
  label: column.header,
  ...column,
  numeric: true,
  cell: (row) => <KeepaValue {...keepaFigure(name, row[name])} />,
});

/** The `sortable` columns can only be sorted if the caller supports it. */
const COLUMNS: Column[] = [
  figure("buy_box", {
    id: "buy_box",
    header: "Buy Box ($)",
    label: "Buy Box now",
    width: 104,
    sortable: true,
    className: "font-semibold",
  }),
  figure("buy_box_avg_90d", {
    id: "avg90",
    header: "90-day avg ($)",
    label: "90-day average",
    width: 112,
    priority: "medium",
  }),
  figure("volatility_90d_pct", {
    id: "volatility",
    header: "Volatility (%)",
    label: "90-day volatility",
    width: 104,
    priority: "low",
  }),
  figure("bsr", { id: "bsr", header: "Sales rank", width: 104, sortable: true }),
  figure("monthly_sold", { id: "monthly_sold", header: "Bought / month", width: 112, sortable: true }),
  figure("offers", { id: "offers", header: "Offers", width: 80, sortable: true }),
  figure("amazon_presence_90d_pct", {
    id: "amazon90",
    header: "Amazon 90d (%)",
    label: "Amazon present, 90 days",
    width: 120,
    priority: "medium",
    sortable: true,
  }),
  figure("competition_score", {
    id: "competition",
    header: "Competition",
    label: "Competition score (higher = less competition)",
    width: 104,
    priority: "medium",
  }),
  {
    id: "status",
    header: "Saved",
    width: 120,
    priority: "low",
    cell: (row) => <SavedStatusTags row={row} />,
  },
];

type PassedOn =
  | "rows"
  | "selected"
  | "caption"
  | "noun"
  | "loading"
  | "refetching"
  | "error"
  | "onRetry"
  | "sort"
  | "onSortChange"
  | "pagination"
  | "toolbar"
  | "bulkActions";

interface KeepaRowsTableProps extends Pick<DataTableProps<KeepaRow>, PassedOn> {
  id?: string;
  onOpen: (asin: string) => void;
  /** Either of these callbacks makes the rows selectable. */
  onSelectionChange?: (asins: ReadonlySet<string>) => void;
  onSelect?: (asin: string, isSelected: boolean) => void;
  /** How many products the service left out because of their IP risk. */
  serverHidden?: number;
  sortableColumns?: readonly string[];
  empty?: ReactNode;
}

export function KeepaRowsTable({
  id = "keepa.rows",
  rows,
  selected,
  onOpen,
  onSelect,
  onSelectionChange,
  serverHidden = 0,
  sortableColumns,
  sort = null,
  empty,
  ...table
}: KeepaRowsTableProps) {
  const { filter } = useIpRiskSettings().settings;
  const [showsHidden, setShowsHidden] = useState(false);
  const open = useLatestCallback(onOpen);
  const sortable = table.onSortChange && sortableColumns;
  const columns = useMemo(
    () => [
      productColumn(open, filter),
      ...COLUMNS.map((column) => ({ ...column, sortable: column.sortable && sortable?.includes(column.id) })),
      SAVE_COLUMN,
    ],
    [open, filter, sortable],
  );

  // Treat the list as empty while an error replaces the rows, so that users can't select rows that they can't see.
  const listed = table.error ? [] : rows;
  const { visible, hidden } = splitByIpRiskFilter(listed, filter);
  const shown = showsHidden ? listed : visible;

  function reportEach(next: ReadonlySet<string>): void {
    for (const { asin } of shown) {
      if (next.has(asin) !== (selected?.has(asin) ?? false)) onSelect?.(asin, next.has(asin));
    }
  }

  const note = (serverHidden > 0 || hidden.length > 0) && (
    <div role="status" className="flex flex-wrap items-baseline gap-x-3">
      {serverHidden > 0 && <span>{ipRiskHiddenMessage(serverHidden, filter)}</span>}
      {hidden.length > 0 && (
        <>
          <span>
            {showsHidden
              ? `Showing ${hidden.length} hidden by your IP risk filter`
              : ipRiskHiddenMessage(hidden.length, filter)}
          </span>
          <Button variant="link" size="xs" onClick={() => setShowsHidden(!showsHidden)}>
            {showsHidden ? "Hide them again" : "Show them"}
          </Button>
        </>
      )}
    </div>
  );

  return (
    <DataTable
      id={id}
      caption="Products"
      noun="product"
      {...table}
      rows={shown}
      columns={columns}
      rowKey={asinOf}
      rowLabel={asinOf}
      onRowOpen={({ asin }) => onOpen(asin)}
      sort={sort}
      manualSort
      selection={onSelect || onSelectionChange ? "multi" : "none"}
      selected={selected && new Set(shown.map(asinOf).filter((asin) => selected.has(asin)))}
      onSelectionChange={(next) => (onSelectionChange ?? reportEach)(next)}
      bulkLabel="Selected products"
      filtered
      empty={{ noMatches: empty }}
      note={note}
    />
  );
}

const asinOf = ({ asin }: KeepaRow) => asin;
