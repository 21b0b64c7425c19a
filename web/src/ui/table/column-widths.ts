/** The width of columns that are hidden now, but appear when the table gets wider. */
const UNSEEN_COLUMN_WIDTH = 120;

const headCells = (table: HTMLTableElement) => [
  ...table.querySelectorAll<HTMLElement>(":scope > thead > tr:first-child > th"),
];

/** Fixes every column at its current width, so that dragging resizes only one column. Returns the table's width. */
export function freezeColumnWidths(table: HTMLTableElement): number {
  if (table.dataset.resized) return table.getBoundingClientRect().width;
  const cells = headCells(table);
  const widths = cells.map((cell) => cell.getBoundingClientRect().width);
  cells.forEach((cell, i) => {
    cell.style.width = `${widths[i] || UNSEEN_COLUMN_WIDTH}px`;
  });
  const sum = widths.reduce((total, width) => total + width, 0);
  table.style.width = `${sum}px`;
  table.dataset.resized = "true";
  return sum;
}

export function resetColumnWidths(table: HTMLTableElement | null): void {
  if (!table?.dataset.resized) return;
  for (const cell of headCells(table)) cell.style.width = "";
  table.style.width = "";
  delete table.dataset.resized;
}

const isSorted = (cell: HTMLElement) => cell.matches("[aria-sort]:not([aria-sort=none])");

const isBesideDetails = (table: HTMLTableElement) => table.closest("[data-beside-details]") !== null;

/** Describes the columns and their order as a string, to detect changes without forcing a layout. */
export const columnsOf = (table: HTMLTableElement) =>
  [
    table.dataset.density,
    isBesideDetails(table),
    ...headCells(table).map((cell) => [cell.textContent, cell.dataset.priority, isSorted(cell)]),
  ].join();

/** Describes everything that affects the column widths, except the rows. */
const settingOf = (table: HTMLTableElement) => [table.parentElement?.clientWidth, columnsOf(table)].join();

export const isTooWide = (table: HTMLTableElement) =>
  table.scrollWidth > table.parentElement!.clientWidth + 1;

const fitted = new WeakMap<HTMLTableElement, string>();

/**
 * Makes a table fit its container, first with smaller gaps and wrapped headings, and then with shorter names. In a
 * table beside a details panel, it hides columns instead. The result stays until the container or the columns change,
 * even if the rows do.
 */
export function fitColumns(table: HTMLTableElement): void {
  if (table.dataset.resized) return;
  const setting = settingOf(table);
  const makeSnug = (isSnug: boolean) => {
    releaseColumnWidths(table);
    table.toggleAttribute("data-snug", isSnug);
  };
  if (fitted.get(table) !== setting) {
    delete table.dataset.dropped;
    table.dataset.sorted = `${headCells(table).findIndex(isSorted) + 1}`;
    makeSnug(false);
  }
  fitted.set(table, setting);
  if (!table.hasAttribute("data-snug") && isTooWide(table)) makeSnug(true);
  if (!isTooWide(table)) return;
  if (isBesideDetails(table)) {
    dropColumns(table);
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
function dropColumns(table: HTMLTableElement): void {
  const cells = headCells(table);
  const name = cells.findIndex((cell) => !cell.querySelector("[role=checkbox], [type=checkbox]"));
  const mayGo = (cell: HTMLElement, i: number) => i > name && !cell.dataset.sticky && !isSorted(cell);
  const places = cells.flatMap((cell, i) => (mayGo(cell, i) ? i + 1 : []));
  // Stop if every column that can be hidden is already hidden.
  if (table.dataset.dropped === places.join(" ")) return;
  releaseColumnWidths(table);
  table.dataset.dropped = "";
  const least = leastWidths(table, cells);
  let room = table.parentElement!.clientWidth + 1;
  for (const [i, width] of least.entries()) if (!places.includes(i + 1)) room -= width;
  const isHigh = (place: number) => cells[place - 1]!.dataset.priority === "high";
  const kept = new Set<number>();
  for (const place of [...places.filter(isHigh), ...places]) {
    const width = least[place - 1]!;
    if (kept.has(place) || width > room) continue;
    room -= width;
    kept.add(place);
  }
  table.dataset.dropped = places.filter((place) => !kept.has(place)).join(" ");
}

/** Returns the smallest possible width of each column. */
function leastWidths(table: HTMLTableElement, cells: HTMLElement[]): number[] {
  table.style.width = "0";
  const widths = cells.map((cell) => cell.getBoundingClientRect().width);
  table.style.width = "";
  return widths;
}

/** The fixed column widths of each table, and the table settings that they apply to. */
const held = new WeakMap<HTMLTableElement, { setting: string; widths: string }>();

/**
 * Keeps each column as wide as its widest content so far. Otherwise, the columns would jitter as rows scroll
 * in and out of view.
 */
export function holdColumnWidths(table: HTMLTableElement): void {
  if (table.dataset.resized) return;
  const cells = headCells(table);
  const setting = settingOf(table);
  const widths = () => cells.map((cell) => cell.offsetWidth).join();
  const last = held.get(table);
  if (last?.setting !== setting) releaseColumnWidths(table);
  else if (last.widths === widths()) return;

  const least = leastWidths(table, cells);
  for (const [i, cell] of cells.entries()) cell.style.setProperty("--held-width", `${least[i]}px`);
  held.set(table, { setting, widths: widths() });
}

export function releaseColumnWidths(table: HTMLTableElement): void {
  held.delete(table);
  for (const cell of headCells(table)) cell.style.removeProperty("--held-width");
}
