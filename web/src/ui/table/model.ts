import type { CSSProperties, ReactNode } from "react";
import { formatCount } from "#shared/format.ts";

export interface CellState {
  /** The row's position on the page. */
  index: number;
  selected: boolean;
  expanded: boolean;
}

/** A column of a `DataTable`. Declare columns in their default order. */
export interface DataTableColumn<Row> {
  id: string;
  header: ReactNode;
  /** The column's name in menus and tooltips, if the header isn't text. */
  label?: string;
  cell: (row: Row, state: CellState) => ReactNode;
  /** The cell's tooltip. */
  title?: (row: Row) => string | undefined;
  /** If true, the table sorts by `sortValue`. Without a `sortValue`, the page has to sort the rows. */
  sortable?: boolean | ((a: Row, b: Row) => number);
  sortValue?: (row: Row) => number | string | null | undefined;
  numeric?: boolean;
  align?: "start" | "end" | "center";
  sticky?: "start" | "end";
  hideable?: boolean;
  resizable?: boolean;
  defaultHidden?: boolean;
  width?: number;
  minWidth?: number;
  maxWidth?: number;
  /**
   * A narrow table hides "low" columns first, then "medium" ones. In a table beside a details panel, "high" columns are
   * hidden last.
   */
  priority?: "low" | "medium" | "high";
  truncate?: boolean | "middle";
  /** Whether this column contains row actions. They appear when the row is hovered, focused or selected. */
  actions?: boolean;
  className?: string;
  headerClassName?: string;
}

export interface TableSort {
  id: string;
  dir: "asc" | "desc";
}

export type PageSize = number | "all";

export interface TablePage {
  page: number;
  pageSize: PageSize;
  total: number;
  pages: number;
  /** The numbers of the first and last rows on the page, starting at 1. */
  from: number;
  to: number;
}

type AnyColumn = Pick<
  DataTableColumn<never>,
  "id" | "header" | "label" | "hideable" | "defaultHidden" | "sticky"
>;

export const PAGE_SIZES = [25, 50, 100];
export const DEFAULT_PAGE_SIZE = 50;
/** The option to show all rows on one page is only available for tables up to this length. */
export const MAX_ROWS_ON_ONE_PAGE = 500;

export const columnLabel = ({ id, header, label }: AnyColumn): string =>
  label || (typeof header === "string" ? header : id);

/**
 * Whether the user can hide a column. The first column names the row, so it can only be hidden if `hideable` is true.
 */
export const isColumnHideable = ({ hideable, sticky }: AnyColumn, position: number): boolean =>
  hideable !== false && !sticky && (position > 0 || hideable === true);

export const defaultHiddenColumns = (columns: readonly AnyColumn[]): string[] =>
  columns.filter((column) => column.defaultHidden).map(({ id }) => id);

/** Returns the visible columns in display order. */
export function orderColumns<Column extends AnyColumn>(
  columns: readonly Column[],
  order: readonly string[] | undefined,
  hidden: readonly string[],
): Column[] {
  return applyColumnOrder(columns, order).filter(
    (column, position) => !(hidden.includes(column.id) && isColumnHideable(column, position)),
  );
}

function applyColumnOrder<Column extends AnyColumn>(
  columns: readonly Column[],
  order: readonly string[] = [],
): readonly Column[] {
  if (order.length === 0) return columns;
  const savedColumns = [...new Set(order)]
    .map((id) => columns.find((column) => column.id === id))
    .filter((column) => column !== undefined);
  const orderedColumns = [...savedColumns, ...columns.filter((column) => !order.includes(column.id))];
  return [
    ...orderedColumns.filter(({ sticky }) => sticky === "start"),
    ...orderedColumns.filter(({ sticky }) => !sticky),
    ...orderedColumns.filter(({ sticky }) => sticky === "end"),
  ];
}

export function swapColumn(ids: readonly string[], id: string, step: 1 | -1): string[] {
  const swapped = [...ids];
  const from = ids.indexOf(id);
  const neighbor = ids[from + step];
  if (from >= 0 && neighbor !== undefined) {
    swapped[from] = neighbor;
    swapped[from + step] = id;
  }
  return swapped;
}

/** Returns the sort after a click on a header. Null means the rows' original order. */
export function nextSort(current: TableSort | null, id: string, naturalOrder: boolean): TableSort | null {
  if (current?.id !== id) return { id, dir: "asc" };
  if (current.dir === "asc") return { id, dir: "desc" };
  return naturalOrder ? null : { id, dir: "asc" };
}

const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" });

type SortValue = number | string | null | undefined;

const isEmpty = (value: SortValue): value is null | undefined =>
  value === null || value === undefined || value === "" || Number.isNaN(value);

const compareValues = (a: number | string, b: number | string): number =>
  typeof a === "number" && typeof b === "number" ? a - b : collator.compare(String(a), String(b));

export function sortRows<Row>(
  rows: readonly Row[],
  columns: readonly DataTableColumn<Row>[],
  sort: TableSort | null,
): Row[] {
  const column = sort && columns.find(({ id }) => id === sort.id);
  if (!column) return [...rows];
  const factor = sort.dir === "asc" ? 1 : -1;
  const { sortable, sortValue } = column;
  if (typeof sortable === "function") return rows.toSorted((a, b) => factor * sortable(a, b));
  if (!sortValue) return [...rows];

  const filledRows: { row: Row; value: number | string }[] = [];
  const emptyRows: Row[] = [];
  for (const row of rows) {
    const value = sortValue(row);
    if (isEmpty(value)) emptyRows.push(row);
    else filledRows.push({ row, value });
  }
  filledRows.sort((a, b) => factor * compareValues(a.value, b.value));
  return [...filledRows.map(({ row }) => row), ...emptyRows];
}

export const clampIndex = (index: number, count: number): number => Math.max(0, Math.min(count - 1, index));

export function pageRange(total: number, index: number, pageSize: PageSize): TablePage {
  if (pageSize === "all" || total === 0)
    return { page: 0, pageSize, total, pages: 1, from: Math.min(1, total), to: total };
  const pages = Math.max(1, Math.ceil(total / pageSize));
  const page = clampIndex(index, pages);
  return {
    page,
    pageSize,
    total,
    pages,
    from: page * pageSize + 1,
    to: Math.min(total, (page + 1) * pageSize),
  };
}

/** Adds the rows between two positions on the page to the selection, including both ends. */
export function selectRange(
  selected: ReadonlySet<string>,
  pageKeys: readonly string[],
  from: number,
  to: number,
): Set<string> {
  const [first, last] = [Math.min(from, to), Math.max(from, to)];
  return new Set([...selected, ...pageKeys.filter((_, position) => position >= first && position <= last)]);
}

export const selectionAnnouncement = (count: number, noun = "row"): string =>
  count === 0 ? "Selection cleared" : `${formatCount(count, noun)} selected`;

export function truncateMiddle(text: string, maxLength: number): string {
  const characters = [...text];
  if (characters.length <= maxLength) return text;
  const visibleLength = maxLength - 1;
  const startLength = Math.ceil(visibleLength / 2);
  return [
    ...characters.slice(0, startLength),
    "…",
    ...characters.slice(characters.length - (visibleLength - startLength)),
  ].join("");
}

/** The average width of a character, in pixels. */
const CHARACTER_WIDTH = 7.5;

/** Estimates how many characters fit in a column that truncates text in the middle. */
export const estimateMaxLength = ({ maxWidth }: { maxWidth?: number }): number =>
  Math.max(8, Math.floor((maxWidth ?? 200) / CHARACTER_WIDTH));

export function columnStyle({
  width,
  minWidth,
  maxWidth,
}: Pick<DataTableColumn<never>, "width" | "minWidth" | "maxWidth">): CSSProperties | undefined {
  const style: CSSProperties = {};
  if (typeof width === "number") style.width = width;
  if (minWidth) style.minWidth = minWidth;
  if (maxWidth) style.maxWidth = maxWidth;
  return Object.keys(style).length > 0 ? style : undefined;
}

export function columnAlign({
  align,
  numeric,
}: Pick<DataTableColumn<never>, "align" | "numeric">): "end" | "center" | undefined {
  const side = align ?? (numeric ? "end" : "start");
  return side === "start" ? undefined : side;
}
