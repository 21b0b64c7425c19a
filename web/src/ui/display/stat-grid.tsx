/*
 * Arranges labeled numbers in a `dl` whose columns depend on the width of the grid's own
 * container, not of the window. `StatGrid` sets the columns, and each `StatCell` adds a term with
 * its value and optional small texts.
 */
import type { ComponentProps, ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { ExplainText } from "../overlay/explain.tsx";
import { LABEL_STYLE, STAT_SIZES } from "./text-styles.ts";

/**
 * Three columns start as one and four start as two, until the container is wide enough. The
 * container is a `div` around the `dl`, because an element can't respond to a container query on
 * itself.
 */
const COLUMNS = {
  2: "grid-cols-2",
  3: "@md:grid-cols-3",
  4: "grid-cols-2 @2xl:grid-cols-4",
};

/**
 * `className` and the other attributes go to the inner `dl`, not to the outer `div` with the
 * margins and borders.
 */
interface StatGridProps extends ComponentProps<"dl"> {
  cols?: 2 | 3 | 4;
}

/** A grid of labeled numbers. Each child is a `StatCell`. */
export const StatGrid = ({ cols = 3, className, ...attributes }: StatGridProps) => (
  <div className="@container not-first:in-data-[slot=panel-body]:mt-panel not-first:in-data-[slot=panel-body]:border-rule not-first:in-data-[slot=panel-body]:border-t not-first:in-data-[slot=panel-body]:pt-panel not-last:in-data-[slot=panel-body]:mb-panel not-last:in-data-[slot=panel-body]:border-rule not-last:in-data-[slot=panel-body]:border-b not-last:in-data-[slot=panel-body]:pb-panel">
    <dl
      data-slot="stat-grid"
      data-cols={cols}
      className={mergeClasses("grid gap-x-6 gap-y-4", COLUMNS[cols], className)}
      {...attributes}
    />
  </div>
);

interface StatCellProps extends ComponentProps<"div"> {
  label: ReactNode;
  /** An explanation of the label. */
  hint?: ReactNode;
  /** A line of small text below the value. */
  detail?: ReactNode;
  /** Small text at the end of the label's line. */
  aside?: ReactNode;
  /**
   * The keys come from `STAT_SIZES`, so a size added there is accepted here too.
   */
  size?: keyof typeof STAT_SIZES;
}

/**
 * The label is truncated when space is short, while `aside` keeps its full width. The detail is a
 * second `dd`, so it belongs to the same term as the value.
 */
export const StatCell = ({
  label,
  hint,
  detail,
  aside,
  size = "md",
  className,
  children,
  ...attributes
}: StatCellProps) => (
  <div data-slot="stat-cell" className={mergeClasses("min-w-0", className)} {...attributes}>
    <dt className="flex items-baseline justify-between gap-2">
      <span className={`min-w-0 truncate ${LABEL_STYLE}`}>
        <ExplainText why={hint}>{label}</ExplainText>
      </span>
      {aside && <span className="shrink-0 text-meta text-ink-3">{aside}</span>}
    </dt>
    <dd className={`mt-1 ${STAT_SIZES[size]}`}>{children}</dd>
    {detail && <dd className="mt-0.5 text-label text-ink-3">{detail}</dd>}
  </div>
);
