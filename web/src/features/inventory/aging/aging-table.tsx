/*
 * Renders the aging report as a sortable table with one row per SKU. AGING_COLUMNS defines the
 * headers and the cells together, so both follow the same order and share their layout props.
 * AgingTable holds the sort, passes the sorted rows to TableRows and gets each row's props back
 * for the memoized AgingTableRow. Cells keep an unreported value apart from a zero, because the
 * two call for different reactions.
 */
import { memo, type ReactNode, useMemo, useState } from "react";
import type { AgingRow } from "#core/api/records/inventory.ts";
import { getProductPageLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { MoneyAmount } from "#ui/money/money-currency.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { useResolvedDensity } from "#ui/table/density.ts";
import { RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import {
  Table,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
  UnknownCell,
} from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { type Sort, toggleSort } from "../data/rows.ts";
import { SUBTEXT_CLASS } from "../table/cells.tsx";
import { createResearchAction } from "../table/row-menu.tsx";
import { getSku } from "../table/stock-table.tsx";
import { AGE_BUCKETS, countAgedUnits, isTextColumn, sortAgingRows } from "./aging.ts";

/**
 * The key does several jobs: React key, sort key and the test for numeric alignment. Two columns
 * therefore can't share a key.
 */
interface AgingColumn {
  key: keyof AgingRow;
  header: ReactNode;
  /**
   * Spread onto the header and the body cells alike, so a sticky or low-priority column is treated
   * the same in both.
   */
  cellProps?: { sticky?: true; priority?: "low" | "medium"; className?: string };
  cell: (row: AgingRow) => ReactNode;
}

const unreportedCell = <UnknownCell reason="Amazon didn't report this value" />;

/** Wraps onto two lines in narrow tables. */
const renderLongHeader = (text: string) => (
  <span className="block text-right @max-5xl/table:w-18 @max-5xl/table:whitespace-normal">{text}</span>
);

/**
 * Looked up by the bucket's severity. Null means plain figures, and those columns also get low
 * priority. The hidden text carries the meaning of the color to screen readers.
 */
const EMPHASIS = {
  fresh: null,
  ok: null,
  aged: { color: "text-warning", screenReaderText: " (aged over 180 days)" },
  old: { color: "text-negative", screenReaderText: " (over a year old)" },
};

/**
 * Builds one column from one bucket. For `age_181_270` with severity "aged", a row with 12 units
 * shows a bold amber 12 followed by hidden text saying it is aged over 180 days.
 */
const createBucketColumn = ({ key, short, severity }: (typeof AGE_BUCKETS)[number]): AgingColumn => ({
  key,
  header: short,
  cellProps: EMPHASIS[severity] ? undefined : { priority: "low" },
  // The computed key picks this bucket's own field from the row and names it `units`.
  cell({ [key]: units }) {
    const emphasis = EMPHASIS[severity];
    // Zero and missing units both skip the emphasis, so an empty old bucket doesn't look like a
    // warning. The `??` replaces just a null or undefined result, so a formatted zero is kept.
    if (!emphasis || !units) return formatInteger(units) ?? unreportedCell;
    return (
      <span className={`font-semibold ${emphasis.color}`}>
        {formatInteger(units)}
        <span className="sr-only">{emphasis.screenReaderText}</span>
      </span>
    );
  },
});

function AgedValueCell({ row }: { row: AgingRow }) {
  // Comes before the null checks: with no aged units there is no value to explain. The count is
  // null, not 0, if none of the three aged buckets is known, and the code then goes on to the
  // value.
  if (countAgedUnits(row) === 0) return <MutedText>None aged</MutedText>;
  const hasCost = row.unit_cost !== null;
  // The value is aged units times cost, so a missing value is put down to the units if the cost is
  // known, and to the cost otherwise. The reason tells the user whether they can do something
  // about it.
  if (row.value_aged_181_plus === null)
    return (
      <UnknownCell
        reason={hasCost ? "Amazon didn't report the aged units" : "Add a buy cost for this SKU on Inventory"}
      />
    );
  return (
    <>
      <MoneyAmount v={row.value_aged_181_plus} />
      {hasCost && (
        <span className={SUBTEXT_CLASS}>
          at <MoneyAmount v={row.unit_cost} /> a unit
        </span>
      )}
    </>
  );
}

/**
 * The bucket columns are spread in from AGE_BUCKETS, so a change to that list changes this table
 * as well.
 */
const AGING_COLUMNS: AgingColumn[] = [
  {
    key: "seller_sku",
    header: "SKU",
    cellProps: { sticky: true },
    // The name is cut off when it is too long, so the `title` attribute carries the full SKU.
    cell: ({ seller_sku }) => (
      <span className="flex items-center justify-between gap-1 font-medium">
        <span title={seller_sku} className="max-w-name truncate">
          {seller_sku}
        </span>
        <RowButtons />
      </span>
    ),
  },
  {
    key: "product_name",
    header: "Product",
    cellProps: { className: "w-full min-w-44 max-w-0 in-data-snug:min-w-22" },
    // The name and the ASIN can be missing independently: a missing name shows the unreported
    // cell, while a missing ASIN just leaves out the link.
    cell: ({ product_name, asin }) => (
      <>
        {product_name ? <OneLineTitle>{product_name}</OneLineTitle> : unreportedCell}
        {asin && (
          <Link
            data-by-key
            href={getProductPageLink(asin)}
            className={`${SUBTEXT_CLASS} w-fit hover:text-ink hover:underline`}
          >
            {asin}
          </Link>
        )}
      </>
    ),
  },
  {
    key: "available",
    header: "Ready to sell",
    cellProps: { priority: "medium" },
    cell: ({ available }) => formatInteger(available) ?? unreportedCell,
  },
  ...AGE_BUCKETS.map(createBucketColumn),
  {
    key: "value_aged_181_plus",
    header: renderLongHeader("Value over 180 days"),
    cell: (row) => <AgedValueCell row={row} />,
  },
  {
    key: "est_storage_cost_next_month",
    header: renderLongHeader("Storage next month"),
    cell: (row) => <MoneyAmount v={row.est_storage_cost_next_month} fallback={unreportedCell} />,
  },
];

export function AgingTable({ rows }: { rows: readonly AgingRow[] }) {
  // Opens with the most units over a year old at the top, as the panel's description promises.
  // Header clicks pass `toggleSort` a flag that tells numeric columns from text ones.
  const [sort, setSort] = useState<Sort<keyof AgingRow>>({ key: "age_365_plus", dir: "desc" });
  // Keeps the sorted array between renders until the rows or the sort change, so other renders
  // don't sort again.
  const sortedRows = useMemo(() => sortAgingRows(rows, sort), [rows, sort]);
  return (
    <Table
      aria-label="Inventory age by SKU"
      aria-rowcount={rows.length + 1}
      density={useResolvedDensity(true)}
      stickyHeader
      resizableColumns={false}
    >
      <TableCaption className="sr-only">
        Inventory age by SKU. Units aged 181 to 365 days are shown in amber, over 365 days in red. Column
        headers sort the table.
      </TableCaption>
      <TableHeader>
        <TableRow>
          {AGING_COLUMNS.map(({ key, header, cellProps }) => (
            <TableHead
              key={key}
              {...cellProps}
              numeric={!isTextColumn(key)}
              sort={sort.key === key ? sort.dir : null}
              onSort={() => setSort(toggleSort(sort, key, !isTextColumn(key)))}
            >
              {header}
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableRows rows={sortedRows} rowKey={getSku}>
        {(row, rowProps) => <AgingTableRow row={row} {...rowProps} />}
      </TableRows>
    </Table>
  );
}

/**
 * Memoized so that a row with unchanged props can skip rendering when the table renders again. The
 * header takes row 1, so a `data-row-index` of 0 becomes `aria-rowindex` 2, and the last of 40
 * rows, index 39, becomes 41, which matches the table's `aria-rowcount`. Without an ASIN the
 * research entry is replaced by a disabled one.
 */
const AgingTableRow = memo(({ row, ...rowProps }: RowElementProps & { row: AgingRow }) => (
  <RowActions
    actions={{
      heading: row.seller_sku,
      menuLabel: `Actions for ${row.seller_sku}`,
      menu: [
        row.asin ? createResearchAction(row.asin) : { label: "No ASIN to research", disabled: true },
        <OpenOnAmazonMenuItem key="amazon" asin={row.asin} />,
      ],
    }}
  >
    <TableRow {...rowProps} aria-rowindex={rowProps["data-row-index"] + 2}>
      {AGING_COLUMNS.map(({ key, cellProps, cell }) => (
        <TableCell key={key} {...cellProps} numeric={!isTextColumn(key)}>
          {cell(row)}
        </TableCell>
      ))}
    </TableRow>
  </RowActions>
));
