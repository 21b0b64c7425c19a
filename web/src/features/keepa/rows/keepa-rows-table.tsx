/*
 * Lists Keepa products in a `DataTable`, with the product column first, then the figures and the
 * saved status, and the save button last. The received rows are split by the user's IP risk
 * filter, and a note under the table's control lets the user show the hidden ones. Selection is
 * narrowed to the rows on screen before it reaches the table, and changes are reported either as a
 * whole set or product by product. Sorting is left to the caller, which receives the requested
 * order and supplies the rows.
 */
import { type ReactNode, useMemo, useState } from "react";
import type { IpRiskFilter } from "#core/api/records/ip-risk.ts";
import type { KeepaRow } from "#core/api/records/keepa.ts";
import { ipRiskHiddenMessage, splitByIpRiskFilter } from "#features/ip-risk/list-filter.ts";
import { useIpRiskSettings } from "#features/ip-risk/use-ip-risk-settings.ts";
import { Button } from "#ui/controls/button.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { DataTable, type DataTableProps } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { KeepaValue } from "./keepa-facts.tsx";
import { formatKeepaFigure, type KeepaFigureName } from "./keepa-figures.ts";
import { SavedStatusTags } from "./keepa-product-cell.tsx";
import { createProductColumn, SAVE_COLUMN } from "./product-columns.tsx";

type Column = DataTableColumn<KeepaRow>;

/**
 * The header doubles as the label unless `column` has its own, because the spread comes after the
 * default. `numeric` comes after the spread and is therefore fixed.
 */
const createFigureColumn = (
  name: KeepaFigureName,
  column: Omit<Column, "cell"> & { header: string },
): Column => ({
  label: column.header,
  ...column,
  numeric: true,
  // `name` selects both the row's field and its format. It is independent of the column ID:
  // `buy_box_avg_90d` has the ID `avg90`.
  cell: (row) => <KeepaValue {...formatKeepaFigure(name, row[name])} />,
});

/** The `sortable` columns can only be sorted if the caller supports it. */
const COLUMNS: Column[] = [
  createFigureColumn("buy_box", {
    id: "buy_box",
    header: "Buy Box ($)",
    label: "Buy Box now",
    width: 104,
    sortable: true,
    className: "font-semibold",
  }),
  createFigureColumn("buy_box_avg_90d", {
    id: "avg90",
    header: "90-day avg ($)",
    label: "90-day average",
    width: 112,
    priority: "medium",
  }),
  createFigureColumn("volatility_90d_pct", {
    id: "volatility",
    header: "Volatility (%)",
    label: "90-day volatility",
    width: 104,
    priority: "low",
  }),
  createFigureColumn("bsr", { id: "bsr", header: "Sales rank", width: 104, sortable: true }),
  createFigureColumn("monthly_sold", {
    id: "monthly_sold",
    header: "Bought / month",
    width: 112,
    sortable: true,
  }),
  createFigureColumn("offers", { id: "offers", header: "Offers", width: 80, sortable: true }),
  createFigureColumn("amazon_presence_90d_pct", {
    id: "amazon90",
    header: "Amazon 90d (%)",
    label: "Amazon present, 90 days",
    width: 120,
    priority: "medium",
    sortable: true,
  }),
  createFigureColumn("competition_score", {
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

/**
 * The table props that callers may set. The component adjusts `rows`, `selected` and `sort` itself
 * and passes the others on as they are.
 */
type ForwardedProps =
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

interface KeepaRowsTableProps extends Pick<DataTableProps<KeepaRow>, ForwardedProps> {
  id?: string;
  onOpen: (asin: string) => void;
  /** Either of these callbacks makes the rows selectable. */
  onSelectionChange?: (asins: ReadonlySet<string>) => void;
  /**
   * Called once for each product whose selection changed. It isn't called if `onSelectionChange`
   * is set too, as that one takes precedence.
   */
  onSelect?: (asin: string, isSelected: boolean) => void;
  /** How many products the service left out because of their IP risk. */
  serverHidden?: number;
  /**
   * Contains column IDs, not field names, such as `amazon90` for `amazon_presence_90d_pct`. It has
   * no effect without `onSortChange`.
   */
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
  ...tableProps
}: KeepaRowsTableProps) {
  const { filter } = useIpRiskSettings().settings;
  // Survives new rows and a changed filter, since nothing but the button in the note resets it.
  const [showsHidden, setShowsHidden] = useState(false);
  // The memoized columns depend on this callback, so its identity affects how often they are
  // rebuilt.
  const openProduct = useLatestCallback(onOpen);
  // Undefined if either prop is missing, which leaves every figure column unsortable. Callers
  // should pass a constant array, because a new one on each render rebuilds the columns.
  const sortableIds = tableProps.onSortChange && sortableColumns;
  const columns = useMemo(
    () => [
      createProductColumn(openProduct, filter),
      ...COLUMNS.map((column) => ({
        ...column,
        sortable: column.sortable && sortableIds?.includes(column.id),
      })),
      SAVE_COLUMN,
    ],
    [openProduct, filter, sortableIds],
  );

  // Treat the list as empty while an error replaces the rows, so that users can't select rows that they can't see.
  const availableRows = tableProps.error ? [] : rows;
  // `hidden` is calculated even while those rows are shown, so the note keeps its count and its
  // button for hiding them again.
  const { visible, hidden } = splitByIpRiskFilter(availableRows, filter);
  const shownRows = showsHidden ? availableRows : visible;
  // Leaves out selected products that aren't on screen. If A and B are selected but A is hidden,
  // the table gets only B. An undefined `selected` stays undefined.
  const shownSelection = selected && new Set(shownRows.map(getAsin).filter((asin) => selected.has(asin)));

  // Translates the table's new selection into `onSelect` calls by comparing it with `selected`. If
  // A is selected and the table reports A and B, the only call is `onSelect("B", true)`. Hidden
  // rows aren't visited, so they keep their selection.
  function reportChanges(selection: ReadonlySet<string>): void {
    for (const { asin } of shownRows) {
      if (selection.has(asin) !== (selected?.has(asin) ?? false)) onSelect?.(asin, selection.has(asin));
    }
  }

  // Callers can replace the caption and noun, which precede the spread, but not the props after
  // it.
  return (
    <DataTable
      id={id}
      caption="Products"
      noun="product"
      {...tableProps}
      rows={shownRows}
      columns={columns}
      rowKey={getAsin}
      rowLabel={getAsin}
      onRowOpen={({ asin }) => onOpen(asin)}
      sort={sort}
      manualSort
      selection={onSelect || onSelectionChange ? "multi" : "none"}
      selected={shownSelection}
      onSelectionChange={onSelectionChange ?? reportChanges}
      bulkLabel="Selected products"
      filtered
      empty={{ noMatches: empty }}
      note={
        (serverHidden > 0 || hidden.length > 0) && (
          <HiddenRowsNote
            serverHidden={serverHidden}
            hiddenCount={hidden.length}
            filter={filter}
            showsHidden={showsHidden}
            onToggle={() => setShowsHidden(!showsHidden)}
          />
        )
      }
    />
  );
}

const getAsin = ({ asin }: KeepaRow) => asin;

interface HiddenRowsNoteProps {
  serverHidden: number;
  /** How many of the received rows are hidden, unless `showsHidden` is set. */
  hiddenCount: number;
  filter: IpRiskFilter;
  showsHidden: boolean;
  onToggle: () => void;
}

/**
 * Only the rows hidden here get a button. Those that the service left out were never received, so
 * they can only be counted.
 */
const HiddenRowsNote = ({
  serverHidden,
  hiddenCount,
  filter,
  showsHidden,
  onToggle,
}: HiddenRowsNoteProps) => (
  <div role="status" className="flex flex-wrap items-baseline gap-x-3">
    {serverHidden > 0 && <span>{ipRiskHiddenMessage(serverHidden, filter)}</span>}
    {hiddenCount > 0 && (
      <>
        <span>
          {showsHidden
            ? `Showing ${hiddenCount} hidden by your IP risk filter`
            : ipRiskHiddenMessage(hiddenCount, filter)}
        </span>
        <Button variant="link" size="xs" onClick={onToggle}>
          {showsHidden ? "Hide them again" : "Show them"}
        </Button>
      </>
    )}
  </div>
);
