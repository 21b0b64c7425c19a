import { ChevronLeft, ChevronRight } from "lucide-react";
import type { MouseEvent, ReactNode } from "react";
import { formatInteger } from "#shared/format.ts";
import { Button, type ButtonProps } from "../controls/button.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { scrollListToTop } from "../page/scroll-list-top.ts";

interface PagerProps {
  label?: string;
  /** The current page, starting at 0. */
  page: number;
  hasNext: boolean;
  /** Disables all buttons, usually while a page loads. */
  disabled?: boolean;
  onPage: (page: number) => void;
  /** The number of pages. If given, there are also numbered buttons. */
  pages?: number;
  /** Shows only arrows, without "Previous" and "Next". */
  iconOnly?: boolean;
  className?: string;
  /** The current position as text, such as "51–100 of 1,204". */
  children: ReactNode;
}

/** The buttons for changing pages, for lists that don't use the pagination of `DataTable`. */
export function Pager({
  label = "Pages",
  page,
  hasNext,
  disabled,
  pages,
  iconOnly,
  onPage,
  className,
  children,
}: PagerProps) {
  const createPageHandler = (step: number) => (event: MouseEvent) => {
    onPage(page + step);
    scrollListToTop(event.currentTarget);
  };
  const getButtonProps = (name: string): ButtonProps =>
    iconOnly ? { size: "icon-sm", "aria-label": name } : { size: "sm" };
  return (
    <nav aria-label={label} className={mergeClasses("flex flex-wrap items-center gap-2", className)}>
      <span aria-live="polite" className="mr-auto text-ink-3 text-label">
        {children}
      </span>
      <Button
        type="button"
        {...getButtonProps("Previous page")}
        disabled={disabled || page === 0}
        onClick={createPageHandler(-1)}
      >
        <ChevronLeft aria-hidden="true" />
        {!iconOnly && "Previous"}
      </Button>
      {pageNumberList(page + 1, pages ?? 0).map((entry) =>
        typeof entry === "string" ? (
          <span key={entry} aria-hidden="true" className="text-ink-3 text-label">
            …
          </span>
        ) : (
          <Button
            key={entry}
            type="button"
            size="sm"
            variant={entry === page + 1 ? "secondary" : "ghost"}
            className="-mx-0.5 min-w-7 px-1.5 aura:px-1.5"
            aria-label={`Page ${entry}`}
            aria-current={entry === page + 1 ? "page" : undefined}
            disabled={disabled}
            onClick={createPageHandler(entry - 1 - page)}
          >
            {entry}
          </Button>
        ),
      )}
      <Button
        type="button"
        {...getButtonProps("Next page")}
        disabled={disabled || !hasNext}
        onClick={createPageHandler(1)}
      >
        {!iconOnly && "Next"}
        <ChevronRight aria-hidden="true" />
      </Button>
    </nav>
  );
}

/** Returns the page numbers to show, starting at 1, with "earlier" or "later" for a gap. */
export function pageNumberList(current: number, pages: number): (number | "earlier" | "later")[] {
  const createRange = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i);
  if (pages <= 7) return createRange(1, pages);
  // Between the first and the last page, shows the current page and its neighbors, and more of them near an end.
  const low = Math.max(2, Math.min(current - 1, pages - 4));
  const high = Math.min(pages - 1, Math.max(current + 1, 5));
  return [
    1,
    ...(low > 2 ? (["earlier"] as const) : []),
    ...createRange(low, high),
    ...(high < pages - 1 ? (["later"] as const) : []),
    pages,
  ];
}

/** Returns text such as "51–100 of 1,204". */
export function formatPageRange(offset: number, count: number, total: number): string {
  const first = formatInteger(Math.min(offset + 1, total));
  const last = formatInteger(Math.min(offset + count, total));
  return `${first}–${last} of ${formatInteger(total)}`;
}
