import "./table.css";
import { ArrowDown, ArrowUp } from "lucide-react";
import { type ComponentProps, createContext, type ReactNode, use, useLayoutEffect } from "react";
import { formatCount } from "#shared/format.ts";
import { createStyledComponent } from "../create-styled-component.tsx";
import { enableRowNavigation } from "../keyboard/row-navigation.ts";
import { mergeClasses } from "../merge-classes.ts";
import { ExplainText } from "../overlay/explain.tsx";
import { ColumnResizer } from "./column-resizer.tsx";
import type { TableDensity } from "./density.ts";
import type { TableSort } from "./model.ts";
import { useTableFrame } from "./use-table-frame.ts";

const ResizableColumnsContext = createContext(true);

interface TableProps extends ComponentProps<"table"> {
  density?: TableDensity;
  /** Keeps the header visible below the app's top bar, unless the table scrolls sideways. */
  stickyHeader?: boolean;
  resizableColumns?: boolean;
  /** Called with the `data-column` values of the headers hidden at this width, separated by commas. */
  onColumnsHidden?: (ids: string) => void;
}

/** A table with a custom layout. Use `DataTable` or `PlainTable` if one of them fits. */
export function Table({
  density,
  stickyHeader = false,
  resizableColumns = true,
  onColumnsHidden,
  ...attributes
}: TableProps) {
  const { frameProps, containerProps, hidden: hiddenColumns, wide } = useTableFrame(attributes["aria-label"]);
  const hiddenIds = hiddenColumns.map(({ id }) => id).join();
  useLayoutEffect(() => onColumnsHidden?.(hiddenIds), [onColumnsHidden, hiddenIds]);
  return (
    <ResizableColumnsContext value={resizableColumns}>
      <div {...frameProps}>
        <div
          {...containerProps}
          data-sticky-header={stickyHeader || undefined}
          data-head-sticks={(stickyHeader && !wide) || undefined}
        >
          <table data-slot="table" data-density={density} {...attributes} />
        </div>
        {hiddenColumns.length > 0 && (
          <p
            data-slot="table-hidden-columns"
            className="px-2 py-2 text-ink-3 text-meta in-data-flush:px-panel aura:not-in-data-flush:px-3"
          >
            {formatCount(hiddenColumns.length, "column")} hidden at this width:{" "}
            {hiddenColumns.map(({ name }) => name).join(", ")}. Widen the window to see{" "}
            {hiddenColumns.length === 1 ? "it" : "them"}.
          </p>
        )}
      </div>
    </ResizableColumnsContext>
  );
}

export const TableHeader = (attributes: ComponentProps<"thead">) => (
  <thead data-slot="table-header" {...attributes} />
);
/**
 * A table body in which the arrow keys move between the controls in its rows. Use `TableRows` for rows that can be
 * selected.
 */
export const TableBody = (attributes: ComponentProps<"tbody">) => (
  <tbody ref={enableRowNavigation} data-slot="table-body" {...attributes} />
);
export const TableFooter = (attributes: ComponentProps<"tfoot">) => (
  <tfoot data-slot="table-footer" {...attributes} />
);
export const TableRow = (attributes: ComponentProps<"tr">) => <tr data-slot="table-row" {...attributes} />;
export const TableCaption = createStyledComponent(
  "caption",
  "table-caption",
  "px-2 py-2 text-left text-ink-3 text-meta in-data-flush:px-panel aura:not-in-data-flush:px-3",
);

interface CellOptions {
  /**
   * A narrow table hides "low" columns first, then "medium" ones. In a table beside a details panel, "high" columns are
   * hidden last.
   */
  priority?: "low" | "medium" | "high";
  numeric?: boolean;
  /** Pins the column to an edge. True means "start". */
  sticky?: boolean | "start" | "end";
}

const getCellAttributes = ({ priority, numeric, sticky }: CellOptions) => ({
  "data-priority": priority,
  "data-numeric": numeric || undefined,
  "data-sticky": sticky === true ? "start" : sticky || undefined,
});

export const TableCell = ({
  priority,
  numeric,
  sticky,
  ...attributes
}: Omit<ComponentProps<"td">, keyof CellOptions> & CellOptions) => (
  <td data-slot="table-cell" {...getCellAttributes({ priority, numeric, sticky })} {...attributes} />
);

type Direction = TableSort["dir"] | null;

interface TableHeadProps extends Omit<ComponentProps<"th">, keyof CellOptions>, CellOptions {
  sort?: Direction;
  onSort?: () => void;
  /** An explanation of the column. */
  hint?: ReactNode;
  resizable?: boolean;
}

const ARIA_SORT = { asc: "ascending", desc: "descending" } as const;

export function TableHead({
  priority,
  numeric,
  sticky,
  sort,
  onSort,
  hint,
  resizable,
  children,
  ...attributes
}: TableHeadProps) {
  const resizableColumns = use(ResizableColumnsContext);
  return (
    <th
      scope="col"
      data-slot="table-head"
      {...getCellAttributes({ priority, numeric, sticky })}
      aria-sort={onSort && (sort ? ARIA_SORT[sort] : "none")}
      {...attributes}
    >
      <ExplainText why={hint} asChild={onSort !== undefined}>
        {onSort ? (
          <SortButton sort={sort} onSort={onSort}>
            {children}
          </SortButton>
        ) : (
          children
        )}
      </ExplainText>
      {(resizable ?? resizableColumns) && <ColumnResizer />}
    </th>
  );
}

interface SortButtonProps extends ComponentProps<"button"> {
  sort?: Direction;
  onSort: () => void;
}

export function SortButton({ sort, onSort, className, children, onClick, ...attributes }: SortButtonProps) {
  const Arrow = sort === "desc" ? ArrowDown : ArrowUp;
  return (
    <button
      type="button"
      onClick={(event) => {
        onClick?.(event);
        onSort();
      }}
      className={mergeClasses(
        "group/sort inline-flex min-h-7 max-w-full items-center gap-1 rounded-tag text-left align-middle transition-colors hover:text-ink",
        // In numeric columns, the arrow comes first, so that the heading and the numbers end at the same edge.
        "in-data-numeric:flex-row-reverse in-data-numeric:text-right",
        sort && "text-ink",
        className,
      )}
      {...attributes}
    >
      <span className="truncate in-data-snug:whitespace-normal">{children}</span>
      <Arrow
        aria-hidden="true"
        className={mergeClasses(
          "size-3 shrink-0 transition-opacity",
          !sort && "opacity-0 group-hover/sort:opacity-40",
        )}
      />
    </button>
  );
}

/** Shown in place of an unknown value. The tooltip gives the reason. */
export const UnknownCell = ({ reason = "Not reported" }: { reason?: string }) => (
  <span role="img" aria-label={`Unknown: ${reason}`} title={reason} className="cursor-help text-ink-3">
    Unknown
  </span>
);
