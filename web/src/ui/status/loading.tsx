/*
 * Draws placeholders in the shape of content that is still loading: a block, a table, a row of
 * figures and a heading. All of them are built from `Skeleton`, which is hidden from screen
 * readers. The block and the table therefore mark themselves busy and add hidden text, while the
 * figures and the heading are hidden as a whole and announce nothing.
 */
import { mergeClasses } from "../merge-classes.ts";
import { Skeleton } from "./skeleton.tsx";

interface PlaceholderProps {
  className?: string;
}

/**
 * Counts from 0, so 3 gives 0, 1 and 2. The numbers also serve as React keys.
 */
const createRange = (count: number) => Array.from({ length: count }, (_, index) => index);

const ScreenReaderText = () => <span className="sr-only">Loading…</span>;

/** A single placeholder. Set its size with `className`. */
export const LoadingBlock = ({ className }: PlaceholderProps) => (
  <div aria-busy="true" className={mergeClasses("h-40 w-full", className)}>
    <ScreenReaderText />
    <Skeleton className="size-full" />
  </div>
);

/**
 * The width of the first cell follows the row number, 34%, 28%, 22% and then 34% again, so that
 * the rows look like text of different lengths. With 0 rows, only the header line remains.
 */
export const TableSkeleton = ({ rows = 5, className }: PlaceholderProps & { rows?: number }) => (
  <div
    aria-busy="true"
    aria-live="polite"
    className={mergeClasses(
      "w-full overflow-hidden rounded-card sleek:bg-band/40 aura:bg-panel aura:shadow-card aura:in-card:bg-transparent aura:in-card:shadow-none",
      className,
    )}
  >
    <ScreenReaderText />
    <div className="flex h-row items-center gap-4 border-rule border-b px-panel">
      <Skeleton className="h-2.5 w-20" />
      <Skeleton className="ml-auto h-2.5 w-14" />
      <Skeleton className="h-2.5 w-14" />
    </div>
    {createRange(rows).map((row) => (
      <div
        key={row}
        className="flex h-row items-center gap-4 px-panel not-last:border-rule not-last:border-b"
      >
        <Skeleton className="mr-auto h-3" style={{ width: `${34 - 6 * (row % 3)}%` }} />
        <Skeleton className="h-3 w-14" />
        <Skeleton className="h-3 w-14" />
      </div>
    ))}
  </div>
);

/** A placeholder for a `SummaryBand`, with the same height. */
export const FiguresSkeleton = ({ count = 4, className }: PlaceholderProps & { count?: number }) => (
  <div aria-hidden="true" className={mergeClasses("flex flex-wrap gap-x-12 gap-y-4", className)}>
    {createRange(count).map((figure) => (
      <div key={figure} className="grid gap-0.75 *:h-lh *:scale-y-75">
        <Skeleton className="w-16 text-meta" />
        <Skeleton className="w-28 text-hero" />
        <Skeleton className="w-24 text-label" />
      </div>
    ))}
  </div>
);

/**
 * `max-w-full` lets the fixed widths shrink in a narrow container.
 */
export const HeaderSkeleton = ({ className }: PlaceholderProps) => (
  <div aria-hidden="true" className={mergeClasses("grid gap-2.5", className)}>
    <Skeleton className="h-7 w-56 max-w-full" />
    <Skeleton className="h-3.5 w-96 max-w-full" />
  </div>
);
