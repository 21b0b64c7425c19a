import type { ComponentProps, ReactNode } from "react";
import { useLayout } from "#ui/layout/store.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Table } from "#ui/table/table.tsx";

/** On the Market Analysis page, columns are only resizable in the sleek layout. */
export function MarketTable(props: ComponentProps<typeof Table>) {
  return <Table density="regular" resizableColumns={useLayout().layout === "sleek"} {...props} />;
}

interface TableScrollBoxProps {
  label: string;
  /** Must set the maximum height. */
  className: string;
  children: ReactNode;
}

/** A box for a long table that scrolls below its own header. */
export const TableScrollBox = ({ label, className, children }: TableScrollBoxProps) => (
  <div
    role="group"
    aria-label={`${label}, scrolls`}
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
    tabIndex={0}
    className={mergeClasses("overflow-y-auto -outline-offset-2 [--app-header-h:0px]", className)}
  >
    {children}
  </div>
);
