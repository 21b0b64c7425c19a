/** Components shared by the Orders and Requests tabs. */

import type { LucideIcon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Button } from "#ui/controls/button.tsx";
import type { DateRange } from "#ui/filter/date-range.ts";
import { DateRangeFilter } from "#ui/filter/date-range-filter.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import type { Write } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import { ToolbarGroup, ToolbarSeparator } from "#ui/page/toolbar.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { formatPageRange, Pager } from "#ui/table/pager.tsx";
import { TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { REVIEW_PAGE_SIZE } from "./use-review-list.ts";

/**
 * `block` puts a span on a line of its own under the main text of a cell.
 */
export const SECOND_LINE_CLASS = "block text-ink-3 text-label";

/**
 * Brings its own separator, so it is meant to stand before another toolbar group.
 */
export const SearchGroup = (searchProps: {
  label: string;
  value: string;
  onChange: (text: string) => void;
}) => (
  <>
    <ToolbarGroup label="Search" grow>
      <FilterSearch placeholder="Order id, SKU or ASIN" {...searchProps} />
    </ToolbarGroup>
    <ToolbarSeparator />
  </>
);

export const OrderDateFilter = (rangeProps: { value: DateRange; onChange: (range: DateRange) => void }) => (
  <DateRangeFilter label="Ordered" emptyLabel="Any order date" {...rangeProps} />
);

/**
 * Describes just the part of a list's state that paging needs, so lists with different rows and
 * filters can both be passed.
 */
interface PagedListProps {
  list: {
    loading: boolean;
    updating: boolean;
    error: unknown;
    retry(): void;
    total: number;
    count: number;
    /**
     * The filters that the rows on screen belong to. They can differ from `filters.values`, the
     * user's current choice, while new rows load.
     */
    shownFilters: { page: number };
    filters: { values: { page: number }; setPage(page: number): void };
  };
  /**
   * Names the data in the error message, while `label` names the panel for screen readers.
   */
  dataName: string;
  label: string;
  emptyContent: ReactNode;
  note?: ReactNode;
  children: ReactNode;
}

/** Shows the table with its pager, or else a loading, error or empty state. */
export function PagedList({ list, dataName, label, emptyContent, note, children }: PagedListProps) {
  // Pages count from 0. With a page size of 25 and 60 rows, page 1 has a next page because 50 is
  // less than 60, and page 2 has none because 75 is not. The pager moves with the chosen page at
  // once, but the range text uses the shown page, so it keeps describing the rows that are still
  // visible during an update.
  const { page } = list.filters.values;
  if (list.loading) return <TableSkeleton rows={6} />;
  if (list.error) return <ErrorState dataName={dataName} error={list.error} onRetry={list.retry} />;
  if (list.count === 0) return emptyContent;
  return (
    <>
      {note}
      <Panel aria-label={label} aria-busy={list.updating} className="transition-opacity aria-busy:opacity-60">
        {children}
        <Pager
          page={page}
          hasNext={(page + 1) * REVIEW_PAGE_SIZE < list.total}
          onPage={list.filters.setPage}
          className="border-rule border-t px-panel py-2.5"
        >
          {formatPageRange(list.shownFilters.page * REVIEW_PAGE_SIZE, list.count, list.total)}
        </Pager>
      </Panel>
    </>
  );
}

interface SendButtonProps extends ComponentProps<typeof Button> {
  /**
   * Inputs are plain ids, which is how a button finds its own send among the pending ones.
   */
  write: Pick<Write<string>, "run" | "pendingInputs">;
  /** The id of the order or request. */
  targetId: string;
  icon: LucideIcon;
}

/**
 * Looks for its own id in the pending inputs, so one running send doesn't block the buttons of
 * other rows. `disabled` is taken out of the attributes to be combined with the running state. The
 * remaining attributes are spread last and replace the defaults, including `onClick` if a caller
 * passes one.
 */
export function SendButton({
  write,
  targetId,
  icon: Icon,
  disabled,
  children,
  ...attributes
}: SendButtonProps) {
  const isRunning = write.pendingInputs.includes(targetId);
  return (
    <Button
      type="button"
      size="sm"
      variant="amazon"
      loading={isRunning}
      disabled={disabled || isRunning}
      onClick={() => write.run(targetId)}
      {...attributes}
    >
      <Icon aria-hidden="true" />
      {children}
    </Button>
  );
}

/** Both lists start with the order and its products, and end with the action. */
export const OrderListHeader = ({ children }: { children: ReactNode }) => (
  <TableHeader>
    <TableRow>
      <TableHead>Order</TableHead>
      <TableHead priority="medium" data-folded="">
        Products
      </TableHead>
      {children}
      <TableHead sticky="end" className="text-right">
        Action
      </TableHead>
    </TableRow>
  </TableHeader>
);

/**
 * The cells fill the first two columns of `OrderListHeader`, so a change to those columns has to
 * be made in both.
 */
interface OrderCellsProps {
  id: string;
  detail: string;
  /**
   * Rendered only in the folded part of the first cell, whereas `products` is rendered there and
   * also in its own column.
   */
  products: ReactNode;
  /** More content to show under the order in a narrow table. */
  children?: ReactNode;
}

/** In a narrow table, the products are shown under the order. */
export const OrderCells = ({ id, detail, products, children }: OrderCellsProps) => (
  <>
    <TableCell>
      <span className="font-medium text-ink">{id}</span>
      <span className={SECOND_LINE_CLASS}>{detail}</span>
      <div data-fold="medium" className="text-ink-3 text-label">
        {products}
        {children}
      </div>
    </TableCell>
    <TableCell priority="medium">{products}</TableCell>
  </>
);
