/** For a column that shows only later, when the table is wider. */
const UNSEEN_COLUMN_WIDTH = 120;

const headCells = (table: HTMLTableElement) => [
  ...table.querySelectorAll<HTMLElement>(":scope > thead > tr:first-child > th"),
];

/** Fixes every column as wide as it is, so that a drag moves no other; gives the table's width. */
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

/** What a table's columns are and where they stand, told without a layout. */
export const columnsOf = (table: HTMLTableElement) =>
  [
    table.dataset.density,
    isBesideDetails(table),
    ...headCells(table).map((cell) => [cell.textContent, cell.dataset.priority, isSorted(cell)]),
  ].join();

/** What the room for a table's columns depends on, beside its rows. */
const settingOf = (table: HTMLTableElement) => [table.parentElement?.clientWidth, columnsOf(table)].join();

export const isTooWide = (table: HTMLTableElement) =>
  table.scrollWidth > table.parentElement!.clientWidth + 1;

const fitted = new WeakMap<HTMLTableElement, string>();

/**
 * A table that would scroll sideways first moves closer and breaks its headings, then cuts long names shorter.
 * Other rows don't undo that.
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
  // No other column gives way to it here.
  if (isTooWide(table)) delete table.dataset.sorted;
}

/** Details tell the rest of a row, so beside them only its name, what is sorted or pinned and what fits stay. */
function dropColumns(table: HTMLTableElement): void {
  const cells = headCells(table);
  const name = cells.findIndex((cell) => !cell.querySelector("[role=checkbox], [type=checkbox]"));
  const mayGo = (cell: HTMLElement, i: number) => i > name && !cell.dataset.sticky && !isSorted(cell);
  const places = cells.flatMap((cell, i) => (mayGo(cell, i) ? i + 1 : []));
  // As narrow as it gets.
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

/** How narrow each column could be. */
function leastWidths(table: HTMLTableElement, cells: HTMLElement[]): number[] {
  table.style.width = "0";
  const widths = cells.map((cell) => cell.getBoundingClientRect().width);
  table.style.width = "";
  return widths;
}

/** For which setting a table's widths are held, and how wide its columns came out. */
const held = new WeakMap<HTMLTableElement, { setting: string; widths: string }>();

/** A column stays as wide as the widest content it has had, or the columns would tremble as rows come and go. */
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
