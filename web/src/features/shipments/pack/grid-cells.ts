/*
 * Finds and focuses cells of the grid through two data attributes instead of refs. The row
 * components write the attributes, and the functions here read them back from the DOM, so
 * neighbors follow the order on screen.
 */
import type { KeyboardEvent } from "react";

/** Identifies a cell of the grid. The column is a name such as "weight", or "sku:" followed by a SKU. */
export interface CellPosition {
  key: string;
  column: string;
}

export const getCellAttributes = (key: string, column: string) => ({
  "data-box": key,
  "data-column": column,
});

export const getCellPosition = ({ dataset }: HTMLElement): CellPosition | null =>
  dataset.box && dataset.column ? { key: dataset.box, column: dataset.column } : null;

const findCells = (parent: Element | null | undefined, tag = "") => [
  ...(parent?.querySelectorAll<HTMLElement>(`${tag}[data-column]`) ?? []),
];

export function focusCell(cell: HTMLElement | undefined): void {
  // Focusing normally scrolls by the browser's own rules. That is turned off, so that the next
  // line scrolls just as far as needed.
  cell?.focus({ preventScroll: true });
  cell?.scrollIntoView({ block: "nearest", inline: "nearest" });
  if (cell instanceof HTMLInputElement) cell.select();
}

export const findCell = (grid: Element | null, { key, column }: CellPosition) =>
  findCells(grid).find(({ dataset }) => dataset.box === key && dataset.column === column);

/** Moves between fields with the arrow keys. Left and right move through the text first. */
export function moveBetweenCells(event: KeyboardEvent, field: HTMLInputElement): void {
  // Combinations such as Shift with an arrow key keep their usual meaning in a text field.
  if (event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return;
  const row = field.closest("tr");
  const getNeighbor = (step: number) => {
    // Only inputs count here, so left and right skip buttons and selects.
    const fields = findCells(row, "input");
    return fields[fields.indexOf(field) + step];
  };
  const findInRow = (otherRow?: Element | null) =>
    findCells(otherRow).find(({ dataset }) => dataset.column === field.dataset.column);
  const targetByKey: Partial<Record<string, () => HTMLElement | undefined | false>> = {
    ArrowDown: () => findInRow(row?.nextElementSibling),
    ArrowUp: () => findInRow(row?.previousElementSibling),
    // Gives false while the cursor isn't at the end, and the browser then moves it through the
    // text.
    ArrowRight: () => field.selectionEnd === field.value.length && getNeighbor(1),
    ArrowLeft: () => field.selectionStart === 0 && getNeighbor(-1),
  };
  const target = targetByKey[event.key]?.();
  if (!target) return;
  event.preventDefault();
  focusCell(target);
}
