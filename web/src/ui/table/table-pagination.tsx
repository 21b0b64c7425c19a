/*
 * Draws the bar for moving through a table's pages: the range of rows shown, an optional menu for
 * the page size, and the previous and next buttons. It keeps no state of its own. The parent
 * passes the computed position in `info`, and a click or choice only sends a request through
 * `onPage` or `onSize`, which the parent has to apply and pass back. Page indexes start at zero,
 * so the last page is `pages - 1`.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import type { MouseEvent, ReactNode } from "react";
import { capitalize, formatInteger } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";
import { NativeSelect } from "../controls/native-select.tsx";
import { scrollListToTop } from "../page/scroll-list-top.ts";
import { MAX_ROWS_ON_ONE_PAGE, PAGE_SIZES, type PageSize, type TablePage } from "./model.ts";

interface TablePaginationProps {
  info: TablePage;
  noun: string;
  /** Whether the user can change the page size. */
  canSize?: boolean;
  onPage: (index: number) => void;
  /**
   * Gets "all" or a number. A select's value is a string, so "50" is converted to 50 before it
   * gets here.
   */
  onSize: (size: PageSize) => void;
}

export function TablePagination({ info, noun, canSize, onPage, onSize }: TablePaginationProps) {
  const { page, pages, pageSize, total, from, to } = info;
  // Without an option of its own, a size outside `PAGE_SIZES` would match nothing in the select.
  const isCustomSize = typeof pageSize === "number" && !PAGE_SIZES.includes(pageSize);
  return (
    <nav
      aria-label={`${capitalize(noun)} pages`}
      className="flex flex-wrap items-center justify-end gap-x-3 gap-y-2 text-ink-3 text-label"
    >
      <span className="mr-auto">
        {formatInteger(from)}–{formatInteger(to)} of {formatInteger(total)}
      </span>
      {canSize && (
        <NativeSelect
          aria-label="Rows per page"
          className="h-7 w-auto text-label"
          value={pageSize}
          onChange={({ target }) => onSize(target.value === "all" ? "all" : Number(target.value))}
        >
          {/* Shows a custom size that was set by the page, but doesn't offer it as an option. */}
          {isCustomSize && (
            <option value={pageSize} hidden>
              {pageSize} per page
            </option>
          )}
          {PAGE_SIZES.map((size) => (
            <option key={size} value={size}>
              {size} per page
            </option>
          ))}
          {total <= MAX_ROWS_ON_ONE_PAGE && <option value="all">All</option>}
        </NativeSelect>
      )}
      {pageSize !== "all" && (
        <div className="flex gap-1">
          <PageButton label="Previous page" target={page - 1} disabled={page === 0} onPage={onPage}>
            <ChevronLeft aria-hidden="true" />
          </PageButton>
          <PageButton label="Next page" target={page + 1} disabled={page >= pages - 1} onPage={onPage}>
            <ChevronRight aria-hidden="true" />
          </PageButton>
        </div>
      )}
    </nav>
  );
}

interface PageButtonProps {
  label: string;
  /**
   * Can lie outside the range, but only while `disabled` is true. With 3 pages and page 2 open,
   * the next button gets 3 and can't be clicked.
   */
  target: number;
  disabled: boolean;
  onPage: (index: number) => void;
  children: ReactNode;
}

export const PageButton = ({ label, target, disabled, onPage, children }: PageButtonProps) => (
  <Button
    type="button"
    size="icon-sm"
    aria-label={label}
    title={label}
    disabled={disabled}
    onClick={({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
      onPage(target);
      scrollListToTop(currentTarget);
    }}
  >
    {children}
  </Button>
);
