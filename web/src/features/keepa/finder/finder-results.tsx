/*
 * Shows the outcome of a finder run: a product table as soon as there is a result, a pending run
 * or an error, and an introduction before that. It keeps no search state of its own; sorting,
 * paging, page size, retry and reset all go back to `run`. `search` holds the current settings and
 * `run.result` the loaded page, and the two can differ until the next run. The sort and size
 * controls therefore follow `search`, while the pagination and summary follow the result.
 */
import type { KeepaFinderResult } from "#core/api/records/keepa.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import type { TableSort } from "#ui/table/model.ts";
import { CountSelect, ResultsPanel, ResultsToolbar } from "../explorer/explorer-layout.tsx";
import { FINDER_MODES } from "../explorer/finder-modes.ts";
import { useKeepaResultActions } from "../explorer/use-result-actions.tsx";
import {
  columnOfSortField,
  FINDER_PAGE_SIZES,
  FINDER_RESULT_CAP,
  FINDER_SORT_FIELDS,
  type FinderSearch,
  sortFieldOfColumn,
} from "../finder-search.ts";
import { KeepaDisclaimer, KeepaTokenLine } from "../keepa-notices.tsx";
import { KeepaRowsTable } from "../rows/keepa-rows-table.tsx";
import type { FinderRun } from "./use-finder-run.ts";

/**
 * Sort fields without a table column are left out here. They can be chosen in the sort menu, but
 * not by clicking a column header.
 */
const SORTABLE_COLUMNS = FINDER_SORT_FIELDS.map(({ column }) => column).filter(
  (column) => column !== undefined,
);

interface FinderResultsProps {
  search: FinderSearch;
  run: FinderRun;
  onOpen: (asin: string) => void;
  /**
   * Called by the button of the empty state. The panel opens the full filter list and focuses its
   * search field.
   */
  onBrowse: () => void;
}

export function FinderResults({ search, run, onOpen, onBrowse }: FinderResultsProps) {
  // `result` and `pending` can be set together: the table then keeps the old result and is marked
  // as refetching. `loading` is reserved for a run without an earlier result.
  const { result, count, pending, error } = run;
  // Called on every render, as hooks must be, so the rows are optional until a result exists. Its
  // dialog is rendered beside the table rather than inside it, and stays in place when the table
  // gives way to the empty state.
  const actions = useKeepaResultActions("keepa-finder", result?.rows);
  // Has no value if the current sort field has no column. No header is then marked as sorted,
  // while the sort menu still shows the field.
  const sortedColumn = columnOfSortField(search.sort.field);

  // Translates the table's column id into a sort field. A cleared sort (`null`) or a column
  // without a sort field is ignored, so the search keeps its present order. Only `sort` is passed,
  // which leaves the page size out of the change.
  function sortBy(sort: TableSort | null): void {
    const field = sort && sortFieldOfColumn(sort.id);
    if (field) run.changeSortAndSize({ sort: { field, dir: sort.dir } });
  }

  return (
    <ResultsPanel
      title="Results"
      description={
        result ? (
          <PageSummary {...result} />
        ) : (
          "Current prices, 90-day averages, demand and competition for each product found."
        )
      }
      footer={result && !error && result.asins.length > 0 && <Footnotes {...result} />}
    >
      {result || pending || error ? (
        <KeepaRowsTable
          {...actions.tableProps}
          id="keepa.finder"
          caption="Product Finder results"
          serverHidden={result?.ip_filter?.hidden}
          onOpen={onOpen}
          loading={pending && !result}
          refetching={pending}
          error={error}
          onRetry={run.retry}
          sortableColumns={SORTABLE_COLUMNS}
          sort={sortedColumn ? { id: sortedColumn, dir: search.sort.dir } : null}
          onSortChange={sortBy}
          pagination={
            result && count > 0
              ? {
                  page: result.page,
                  pageSize: result.per_page,
                  total: Math.min(count, FINDER_RESULT_CAP),
                  onPage: run.loadPage,
                }
              : undefined
          }
          toolbar={
            result && (
              <ResultsToolbar end={<SortAndSizeControls {...search} onChange={run.changeSortAndSize} />} />
            )
          }
          empty={
            <NoMatches onClear={run.reset} clearLabel="Reset filters">
              No products match these filters. Loosen a range or remove a chip, then run again.
            </NoMatches>
          }
        />
      ) : (
        <EmptyState
          title="Find products worth researching"
          className="mx-panel mb-panel"
          actions={
            <Button size="sm" onClick={onBrowse}>
              Browse every filter
            </Button>
          }
        >
          {FINDER_MODES.finder.empty} {FINDER_MODES.finder.example} The presets above are a quick start; cheap
          searches run by themselves and expensive ones ask before using tokens.
        </EmptyState>
      )}
      {actions.dialog}
    </ResultsPanel>
  );
}

/**
 * `page` counts from zero. With a total of 120 and 50 per page, 120 / 50 = 2.4 rounds up to 3, so
 * page 0 reads “Page 1 of 3”, provided the cap is at least 120. The total is capped as it is for
 * the table's pagination, so the summary doesn't promise pages beyond the cap. A missing or zero
 * total gives 0 pages and the text “One page”.
 */
function PageSummary({ total, page, per_page, meta }: KeepaFinderResult) {
  const pageCount = Math.ceil(Math.min(total ?? 0, FINDER_RESULT_CAP) / per_page);
  return (
    <>
      {pageCount > 0 ? `Page ${page + 1} of ${formatInteger(pageCount)}` : "One page"}
      {meta?.finder && " · "}
      <KeepaTokenLine meta={meta?.finder} />
    </>
  );
}

/**
 * Relies on `rows` covering the first ASINs of the page, in the same order. With 250 ASINs and 100
 * rows, `slice(100)` lists the other 150. If every ASIN has its row, only the disclaimer remains.
 * The caller leaves the footer out when the page is empty or the run failed.
 */
const Footnotes = ({ asins, rows }: KeepaFinderResult) => (
  <div className="grid gap-2">
    {asins.length > rows.length && (
      <p>
        Details are loaded for the first {rows.length} ASINs of this page (bulk limit); the rest:{" "}
        <span
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
          tabIndex={0}
          className="mt-1.5 block max-h-20 overflow-y-auto rounded-ctl bg-well px-2.5 py-1.5 font-mono"
        >
          {asins.slice(rows.length).join(", ")}
        </span>
      </p>
    )}
    <KeepaDisclaimer />
  </div>
);

/**
 * Shared by the three selects below, so that they have the same height and fit their content
 * within the toolbar.
 */
const SELECT_CLASS = "h-8 w-auto";
const LABEL_CLASS = "text-ink-3 text-label";

/** If a loaded search has a sort field or page size that isn't among the choices, this adds it to them. */
const SortAndSizeControls = ({
  sort,
  perPage,
  onChange,
}: FinderSearch & { onChange: FinderRun["changeSortAndSize"] }) => (
  <>
    <span className={LABEL_CLASS}>Sort</span>
    <InstantSelect
      aria-label="Sort field"
      className={SELECT_CLASS}
      value={sort.field}
      onChange={({ target }) => onChange({ sort: { ...sort, field: target.value } })}
    >
      {FINDER_SORT_FIELDS.map(({ field, label }) => (
        <option key={field} value={field}>
          {label}
        </option>
      ))}
      {!FINDER_SORT_FIELDS.some(({ field }) => field === sort.field) && <option>{sort.field}</option>}
    </InstantSelect>
    <InstantSelect
      aria-label="Sort direction"
      className={SELECT_CLASS}
      value={sort.dir}
      onChange={({ target }) =>
        onChange({ sort: { ...sort, dir: target.value === "desc" ? "desc" : "asc" } })
      }
    >
      <option value="asc">Ascending</option>
      <option value="desc">Descending</option>
    </InstantSelect>
    <span className={`${LABEL_CLASS} ml-2`}>Per page</span>
    <CountSelect
      aria-label="Results per page"
      className={SELECT_CLASS}
      counts={[...new Set([...FINDER_PAGE_SIZES, perPage])]}
      value={perPage}
      onChange={(size) => onChange({ perPage: size })}
    />
  </>
);
