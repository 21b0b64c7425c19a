/*
 * Lays out pairs of a label and a value as a `dl`, with a `div` around each `dt` and `dd` so that
 * a pair can be styled as one row.
 */
import type { ComponentProps, ReactNode } from "react";
import { createStyledComponent } from "../create-styled-component.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { ExplainText } from "../overlay/explain.tsx";

/** A list of labels and values. Each child is a `KeyValueRow`. */
export const KeyValueList = createStyledComponent(
  "dl",
  "key-value-list",
  "text-copy in-data-[slot=panel-body]:not-in-data-flush:-my-2 in-data-flush:*:px-panel",
);

/**
 * The value is passed as `children`. Other `div` attributes go to the row's outer element.
 */
interface KeyValueRowProps extends ComponentProps<"div"> {
  label: ReactNode;
  /** An explanation of the label. */
  hint?: ReactNode;
  /** A line of small text below the value. */
  detail?: ReactNode;
  /**
   * Merged into the flex box around the value, while `className` goes to the whole row.
   */
  valueClassName?: string;
}

/**
 * The value's column has a minimum of 0, so long content wraps instead of widening the row.
 */
export const KeyValueRow = ({
  label,
  hint,
  detail,
  valueClassName,
  className,
  children,
  ...attributes
}: KeyValueRowProps) => (
  <div
    data-slot="key-value-row"
    className={mergeClasses(
      "grid min-h-10 grid-cols-[minmax(7rem,auto)_minmax(0,1fr)] items-center gap-x-4 border-rule py-1.5 not-first:border-t",
      className,
    )}
    {...attributes}
  >
    <dt className="text-ink-2">
      <ExplainText why={hint}>{label}</ExplainText>
    </dt>
    <dd className="text-right text-ink">
      <div className={mergeClasses("flex flex-wrap items-baseline justify-end gap-x-1.5", valueClassName)}>
        {children}
      </div>
      {detail && <div className="text-label text-ink-3">{detail}</div>}
    </dd>
  </div>
);
