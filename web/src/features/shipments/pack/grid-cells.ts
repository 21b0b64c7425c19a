import type { KeyboardEvent } from "react";

/** Identifies a cell of the grid. The column is a name such as "weight", or "sku:" followed by a SKU. */
export interface CellPlace {
  key: string;
  column: string;
}

export const cellMarks = (key: string, column: string) => ({ "data-box": key, "data-column": column });

export const placeOf = ({ dataset }: HTMLElement): CellPlace | null =>
  dataset.box && dataset.column ? { key: dataset.box, column: dataset.column } : null;

const cellsIn = (parent: Element | null | undefined, tag = "") => [
  ...(parent?.querySelectorAll<HTMLElement>(`${tag}[data-column]`) ?? []),
];

export function focusCell(cell: HTMLElement | undefined): void {
  cell?.focus({ preventScroll: true });
  cell?.scrollIntoView({ block: "nearest", inline: "nearest" });
  if (cell instanceof HTMLInputElement) cell.select();
}

export const findCell = (grid: Element | null, { key, column }: CellPlace) =>
  cellsIn(grid).find(({ dataset }) => dataset.box === key && dataset.column === column);

/** Moves between fields with the arrow keys. Left and right move through the text first. */
export function moveBetweenCells(event: KeyboardEvent, field: HTMLInputElement): void {
  if (event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return;
  const row = field.closest("tr");
  const beside = (step: number) => {
    const fields = cellsIn(row, "input");
    return fields[fields.indexOf(field) + step];
  };
  const inRow = (other?: Element | null) =>
    cellsIn(other).find(({ dataset }) => dataset.column === field.dataset.column);
  const moves: Partial<Record<string, () => HTMLElement | undefined | false>> = {
    ArrowDown: () => inRow(row?.nextElementSibling),
    ArrowUp: () => inRow(row?.previousElementSibling),
    ArrowRight: () => field.selectionEnd === field.value.length && beside(1),
    ArrowLeft: () => field.selectionStart === 0 && beside(-1),
  };
  const target = moves[event.key]?.();
  if (!target) return;
  event.preventDefault();
  focusCell(target);
}
