/*
 * Shows the tables at three levels: `DataTable` with most of its work done for the caller,
 * `TableRows` with custom rows, and the plain table parts. All sample data comes from `ROWS`,
 * which is created once, so examples share the same row objects and keep them between renders.
 * Small helpers pick columns, keys and totals for several examples. Each example holds its own
 * state, so searching or selecting in one doesn't affect the others.
 */
import { useState } from "react";
import { ApiError } from "#core/api/api-error.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";
import { Checkbox } from "../controls/checkbox.tsx";
import { Input } from "../controls/input.tsx";
import { ToggleGroup, ToggleGroupItem } from "../controls/toggle-group.tsx";
import { KeyValueList, KeyValueRow } from "../display/key-value.tsx";
import { Panel } from "../page/panel.tsx";
import { StateBlock } from "../status/state-block.tsx";
import { DataTable } from "../table/data-table.tsx";
import { RowActions, RowButtons } from "../table/row-actions.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
  UnknownCell,
} from "../table/table.tsx";
import { TableRows } from "../table/table-rows.tsx";
import { TableViewOptions } from "../table/table-view-options.tsx";
import {
  createInventoryRows,
  getInventoryActions,
  INVENTORY_COLUMNS,
  type InventoryRow,
} from "./inventory-sample.tsx";

const ROWS = createInventoryRows(420);
const COLUMNS_BY_ID = new Map(INVENTORY_COLUMNS.map((column) => [column.id, column]));
/**
 * Columns come back in the order of the given ids. The `!` hides a failed lookup from the type
 * checker, so an id that isn't in `INVENTORY_COLUMNS` puts undefined in the list.
 */
const getColumns = (...ids: string[]) => ids.map((id) => COLUMNS_BY_ID.get(id)!);
/**
 * The ASIN works as a key for `ROWS` but not for `LONG_ROWS`, which repeats products. Use `getSku`
 * there.
 */
const getKey = (row: InventoryRow) => row.asin;
const getTitle = (row: InventoryRow) => row.title;
/**
 * Adds up all of `ROWS`, not just the rows that match the search, which is why the totals row is
 * labelled "All products" and stays the same while someone types.
 */
const sumRows = (getValue: (row: InventoryRow) => number) => sumBy(ROWS, getValue);

const renderDetails = (row: InventoryRow) => (
  <div className="max-w-md">
    <KeyValueList>
      <KeyValueRow label="Brand">{row.brand}</KeyValueRow>
      <KeyValueRow label="Unit cost">{formatCurrency(row.cost)}</KeyValueRow>
    </KeyValueList>
  </div>
);

function Inventory() {
  const [searchText, setSearchText] = useState("");
  // Only used to mark the opened row with `aria-current`. It holds the ASIN rather than a
  // position, so the mark stays with its product when the search changes the list.
  const [openAsin, setOpenAsin] = useState<string | null>(null);
  // Ignores case and matches anywhere in the title. An empty search matches every row, because
  // every string includes the empty string.
  const rows = ROWS.filter((row) => row.title.toLowerCase().includes(searchText.toLowerCase()));
  return (
    <DataTable
      id="gallery.inventory"
      noun="product"
      caption="Inventory"
      rows={rows}
      rowKey={getKey}
      rowLabel={getTitle}
      columns={INVENTORY_COLUMNS}
      rowActions={getInventoryActions}
      selection="multi"
      pagination={{ pageSize: 25 }}
      defaultSort={{ id: "sales", dir: "desc" }}
      expandable={renderDetails}
      onRowOpen={(row) => setOpenAsin(row.asin)}
      rowProps={(row) => ({ "aria-current": row.asin === openAsin || undefined })}
      filtered={searchText !== ""}
      onClearFilters={() => setSearchText("")}
      toolbar={
        <div className="flex items-center gap-2">
          <Input
            type="search"
            aria-label="Search products"
            placeholder="Search products"
            className="w-64"
            value={searchText}
            onChange={({ target }) => setSearchText(target.value)}
          />
          <span className="flex-1" />
          <TableViewOptions />
        </div>
      }
      bulkActions={(selected) => (
        <>
          <Button size="sm">Change prices</Button>
          <Button size="sm">Restock {formatInteger(selected.length)}</Button>
        </>
      )}
      totals={[
        {
          label: "All products",
          values: {
            available: formatInteger(sumRows((row) => row.available)),
            inbound: formatInteger(sumRows((row) => row.inbound)),
            sales: formatInteger(sumRows((row) => row.sales)),
          },
        },
      ]}
    />
  );
}

/**
 * Props for each state of the table. `States` spreads them after its own props, so they win:
 * "Refreshing" replaces the empty `rows` with four products, while "Nothing yet" adds nothing and
 * leaves the table empty without a filter. "No matches" has the same empty rows, but says that
 * they're filtered.
 */
const STATES = {
  Loading: { loading: true },
  Refreshing: { rows: ROWS.slice(0, 4), refetching: true },
  Failed: {
    error: new ApiError("server", 503, "The service is busy. Try again in a moment."),
    onRetry() {},
  },
  "No matches": { filtered: true, onClearFilters() {} },
  "Nothing yet": {},
  "First run": {
    empty: {
      firstRun: (
        <StateBlock title="Your inventory appears here" actions={<Button size="sm">Connect Amazon</Button>}>
          Connect your seller account, and your products and their stock follow within minutes.
        </StateBlock>
      ),
    },
  },
};
/**
 * Derived from the keys, so a new entry in `STATES` also gets a button and a valid type.
 */
type State = keyof typeof STATES;

function States() {
  const [state, setState] = useState<State>("Loading");
  // A toggle group with a single choice reports "" when the active button is pressed again. The
  // check on `value` ignores that, so one state stays selected and `STATES[state]` is never looked
  // up with an empty key.
  return (
    <div className="grid gap-3">
      <ToggleGroup
        type="single"
        aria-label="State of the table"
        value={state}
        onValueChange={(value: State | "") => value && setState(value)}
      >
        {Object.keys(STATES).map((name) => (
          <ToggleGroupItem key={name} value={name}>
            {name}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
      <DataTable
        id="gallery.states"
        noun="product"
        caption="Products"
        rows={[]}
        rowKey={getKey}
        selection="multi"
        columns={getColumns("product", "status", "price", "available")}
        {...STATES[state]}
      />
    </div>
  );
}

/**
 * The overrides come after `...column`, so they replace the column's own settings. Each column
 * except the one for actions gets a minimum width of 160, and none is hidden by default, which
 * makes the table wider than its container on most screens. `sticky` is looked up by id: "product"
 * sticks to the start, "actions" to the end, and other ids get undefined.
 */
const WideTable = () => (
  <DataTable
    id="gallery.wide"
    caption="Wide table"
    rows={ROWS.slice(30, 36)}
    rowActions={getInventoryActions}
    rowKey={getKey}
    columns={INVENTORY_COLUMNS.map((column) => ({
      ...column,
      minWidth: column.actions ? undefined : 160,
      priority: undefined,
      defaultHidden: false,
      sticky: ({ product: "start", actions: "end" } as const)[column.id],
    }))}
  />
);

/**
 * Built from the table parts alone, without sorting, selection or data. The unknown storage fee
 * uses `UnknownCell` with a reason, so that it can't be mistaken for a fee of zero.
 */
const PlainTable = () => (
  <Table aria-label="Fees" resizableColumns={false}>
    <TableCaption>Fees as of this morning</TableCaption>
    <TableHeader>
      <TableRow>
        <TableHead>Fee</TableHead>
        <TableHead hint="What Amazon charges for each unit sold.">Basis</TableHead>
        <TableHead numeric>Amount</TableHead>
      </TableRow>
    </TableHeader>
    <TableBody>
      <TableRow>
        <TableCell>Referral</TableCell>
        <TableCell className="text-ink-2">15% of the sale price</TableCell>
        <TableCell numeric>$3.75</TableCell>
      </TableRow>
      <TableRow>
        <TableCell>Storage</TableCell>
        <TableCell className="text-ink-2">Volume of one unit</TableCell>
        <TableCell numeric>
          <UnknownCell reason="Amazon hasn't measured this product yet" />
        </TableCell>
      </TableRow>
    </TableBody>
  </Table>
);

/**
 * Repeats the products to fill 5,000 rows. With 420 products, n = 420 is product 0 again, but as
 * SKU-421. `sku` has to come after the spread, or the product's own SKU would replace the unique
 * one.
 */
const LONG_ROWS = Array.from({ length: 5000 }, (_, n) => ({
  ...ROWS[n % ROWS.length]!,
  sku: `SKU-${n + 1}`,
}));
const getSku = (row: InventoryRow) => row.sku;

/** A list with custom rows, made with `TableRows`. */
function Stock({ rows }: { rows: InventoryRow[] }) {
  // Holds the keys that `getSku` returns. The checkbox looks up `row.sku` in this set, so `rowKey`
  // and that lookup have to use the same value. The set is read-only: a change arrives as another
  // set through `onSelectionChange`.
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set<string>());
  // `TableRows` calls its child function with the row, the props for its `TableRow` and a handler
  // that toggles the selection. The props must be spread onto the row, and the checkbox has no
  // state of its own: it shows what `selected` contains and passes clicks to `toggle`.
  return (
    <Panel title="Stock by SKU" flush>
      <Table aria-label="Stock" density="regular" stickyHeader>
        <TableHeader>
          <TableRow>
            <TableHead sticky>SKU</TableHead>
            <TableHead>Product</TableHead>
            <TableHead numeric>Available</TableHead>
            <TableHead resizable={false}>
              <span className="sr-only">Actions</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableRows
          rows={rows}
          rowKey={getSku}
          selection="multi"
          selected={selected}
          onSelectionChange={setSelected}
        >
          {(row, rowProps, toggle) => (
            <RowActions actions={getInventoryActions(row)}>
              <TableRow {...rowProps}>
                <TableCell sticky>
                  <span className="flex items-center gap-3">
                    <Checkbox
                      data-by-key
                      checked={selected.has(row.sku)}
                      aria-label={`Select ${row.sku}`}
                      onClick={toggle}
                    />
                    {row.sku}
                  </span>
                </TableCell>
                <TableCell className="w-full max-w-0 truncate">{row.title}</TableCell>
                <TableCell numeric>{formatInteger(row.available)}</TableCell>
                <TableCell data-actions className="py-0">
                  <RowButtons />
                </TableCell>
              </TableRow>
            </RowActions>
          )}
        </TableRows>
      </Table>
    </Panel>
  );
}

function LongTables() {
  const [isLong, setLong] = useState(false);
  // Both tables get the same rows, so they can be compared at either length. The short list is the
  // start of the long one, so SKU-1 to SKU-4 keep their keys when the button is pressed.
  const rows = isLong ? LONG_ROWS : LONG_ROWS.slice(0, 4);
  return (
    <div className="grid gap-3 *:min-w-0">
      <Button className="justify-self-start" aria-pressed={isLong} onClick={() => setLong(!isLong)}>
        Show 5,000 rows in each
      </Button>
      <DataTable
        id="gallery.long"
        caption="Long table"
        rows={rows}
        rowKey={getSku}
        columns={INVENTORY_COLUMNS}
        rowActions={getInventoryActions}
        selection="multi"
        expandable={renderDetails}
      />
      <Stock rows={rows} />
    </div>
  );
}

/**
 * `*:min-w-0` lets each grid child become narrower than its content. Without it, a wide table
 * would stretch the grid instead of staying within it.
 */
const Demo = () => (
  <div className="grid gap-10 *:min-w-0">
    <Inventory />
    <WideTable />
    <States />
    <PlainTable />
    <LongTables />
  </div>
);

/**
 * At 100, this comes just before "Split view" at 105.
 */
export default { title: "Tables", order: 100, Demo };
