/** The width of columns that are hidden now, but appear when the table gets wider. */
const HIDDEN_COLUMN_WIDTH = 120;

const getHeaderCells = (table: HTMLTableElement) => [
  ...table.querySelectorAll<HTMLElement>(":scope > thead > tr:first-child > th"),
];

/** Fixes every column at its current width, so that dragging resizes only one column. Returns the table's width. */
export function freezeColumnWidths(table: HTMLTableElement): number {
  if (table.dataset.resized) return table.getBoundingClientRect().width;
  const cells = getHeaderCells(table);
  const widths = cells.map((cell) => cell.getBoundingClientRect().width);
  cells.forEach((cell, i) => {
    cell.style.width = `${widths[i] || HIDDEN_COLUMN_WIDTH}px`;
  });
  const tableWidth = widths.reduce((total, width) => total + width, 0);
  table.style.width = `${tableWidth}px`;
  table.dataset.resized = "true";
  return tableWidth;
}

export function resetColumnWidths(table: HTMLTableElement | null): void {
  if (!table?.dataset.resized) return;
  for (const cell of getHeaderCells(table)) cell.style.width = "";
  table.style.width = "";
  delete table.dataset.resized;
}

const isSorted = (cell: HTMLElement) => cell.matches("[aria-sort]:not([aria-sort=none])");

const isBesideDetails = (table: HTMLTableElement) => table.closest("[data-beside-details]") !== null;

/** Describes the columns and their order as a string, to detect changes without forcing a layout. */
export const serializeColumns = (table: HTMLTableElement) =>
  [
    table.dataset.density,
    isBesideDetails(table),
    ...getHeaderCells(table).map((cell) => [cell.textContent, cell.dataset.priority, isSorted(cell)]),
  ].join();

/** Describes everything that affects the column widths, except the rows. */
const serializeLayout = (table: HTMLTableElement) =>
  [table.parentElement?.clientWidth, serializeColumns(table)].join();

export const isTooWide = (table: HTMLTableElement) =>
  table.scrollWidth > table.parentElement!.clientWidth + 1;

const fittedLayouts = new WeakMap<HTMLTableElement, string>();

/**
 * Makes a table fit its container, first with smaller gaps and wrapped headings, and then with shorter names. In a
 * table beside a details panel, it hides columns instead. The result stays until the container or the columns change,
 * even if the rows do.
 */
export function fitColumns(table: HTMLTableElement): void {
  if (table.dataset.resized) return;
  const layout = serializeLayout(table);
  const setSnug = (isSnug: boolean) => {
    releaseColumnWidths(table);
    table.toggleAttribute("data-snug", isSnug);
  };
  if (fittedLayouts.get(table) !== layout) {
    delete table.dataset.dropped;
    // The styles keep the sorted column visible. They need its position, which starts at 1 in CSS.
    table.dataset.sorted = `${getHeaderCells(table).findIndex(isSorted) + 1}`;
    setSnug(false);
  }
  fittedLayouts.set(table, layout);
  if (!table.hasAttribute("data-snug") && isTooWide(table)) setSnug(true);
  if (!isTooWide(table)) return;
  if (isBesideDetails(table)) {
    hideColumns(table);
    return;
  }
  if (table.dataset.snug !== "names") {
    releaseColumnWidths(table);
    table.dataset.snug = "names";
  }
  // If the table is still too wide, allow the sorted column to be hidden like the others.
  if (isTooWide(table)) delete table.dataset.sorted;
}

/**
 * Hides columns that don't fit beside the details panel, because the panel shows the same data. Always keeps the column
 * with the row's name, and any sorted or pinned columns.
 */
function hideColumns(table: HTMLTableElement): void {
  const cells = getHeaderCells(table);
  const nameIndex = cells.findIndex((cell) => !cell.querySelector("[role=checkbox], [type=checkbox]"));
  const hideableCells = cells.filter((cell, i) => i > nameIndex && !cell.dataset.sticky && !isSorted(cell));
  /** Returns the columns' positions, which start at 1 in CSS. */
  const serializePositions = (columns: HTMLElement[]) =>
    columns.map((cell) => cells.indexOf(cell) + 1).join(" ");
  // Stop if every column that can be hidden is already hidden.
  if (table.dataset.dropped === serializePositions(hideableCells)) return;

  releaseColumnWidths(table);
  table.dataset.dropped = "";
  const minWidths = measureMinWidths(table, cells);
  let freeWidth = table.parentElement!.clientWidth + 1;
  for (const [cell, width] of minWidths) {
    if (!hideableCells.includes(cell)) freeWidth -= width;
  }
  const fittingCells = chooseFittingColumns(hideableCells, minWidths, freeWidth);
  table.dataset.dropped = serializePositions(hideableCells.filter((cell) => !fittingCells.has(cell)));
}

/** Chooses the columns that fit into the free width, starting with those of high priority. */
function chooseFittingColumns(
  cells: HTMLElement[],
  minWidths: Map<HTMLElement, number>,
  freeWidth: number,
): Set<HTMLElement> {
  const isHighPriority = (cell: HTMLElement) => cell.dataset.priority === "high";
  const cellsByPriority = [...cells.filter(isHighPriority), ...cells.filter((cell) => !isHighPriority(cell))];
  const fittingCells = new Set<HTMLElement>();
  let remainingWidth = freeWidth;
  for (const cell of cellsByPriority) {
    const width = minWidths.get(cell)!;
    if (width > remainingWidth) continue;
    remainingWidth -= width;
    fittingCells.add(cell);
  }
  return fittingCells;
}

/** Returns the smallest possible width of each column. */
function measureMinWidths(table: HTMLTableElement, cells: HTMLElement[]): Map<HTMLElement, number> {
  table.style.width = "0";
  const widths = new Map(cells.map((cell) => [cell, cell.getBoundingClientRect().width]));
  table.style.width = "";
  return widths;
}

/** The fixed column widths of each table, and the table settings that they apply to. */
const fixedWidths = new WeakMap<HTMLTableElement, { layout: string; widths: string }>();

/**
 * Keeps each column as wide as its widest content so far. Otherwise, the columns would jitter as rows scroll
 * in and out of view.
 */
export function holdColumnWidths(table: HTMLTableElement): void {
  if (table.dataset.resized) return;
  const cells = getHeaderCells(table);
  const layout = serializeLayout(table);
  const serializeWidths = () => cells.map((cell) => cell.offsetWidth).join();
  const previous = fixedWidths.get(table);
  if (previous?.layout !== layout) releaseColumnWidths(table);
  else if (previous.widths === serializeWidths()) return;

  for (const [cell, width] of measureMinWidths(table, cells))
    cell.style.setProperty("--held-width", `${width}px`);
  fixedWidths.set(table, { layout, widths: serializeWidths() });
}

export function releaseColumnWidths(table: HTMLTableElement): void {
  fixedWidths.delete(table);
  for (const cell of getHeaderCells(table)) cell.style.removeProperty("--held-width");
}
