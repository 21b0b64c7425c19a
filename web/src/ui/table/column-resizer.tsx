/*
 * Lets the user drag a header's edge to set its column's width, or double-click it to return to
 * automatic widths. The whole drag lives in `startResize`, whose local variables hold the starting
 * sizes until the pointer is released.
 */
import type { MouseEvent, PointerEvent } from "react";
import { freezeColumnWidths, resetColumnWidths } from "./column-widths.ts";

const MIN_COLUMN_WIDTH = 48;

/**
 * The handle at a header's edge that resizes its column. It changes the elements directly, so that dragging doesn't
 * rerender the table.
 */
export const ColumnResizer = () => (
  <span
    data-slot="column-resizer"
    aria-hidden="true"
    title="Drag to resize · double-click to reset"
    className="absolute inset-y-0 right-0 w-2 cursor-col-resize touch-none after:absolute after:inset-y-2.5 after:right-0 after:w-px after:bg-line-2 after:isolate after:opacity-0 after:transition-opacity hover:after:opacity-100 active:after:bg-accent in-[thead:hover]:after:opacity-100"
    onPointerDown={startResize}
    onClick={(event) => event.stopPropagation()}
    onDoubleClick={(event: MouseEvent<HTMLElement>) =>
      resetColumnWidths(event.currentTarget.closest("table"))
    }
  />
);

function startResize(event: PointerEvent<HTMLElement>): void {
  event.preventDefault();
  event.stopPropagation();
  const handle = event.currentTarget;
  const cell = handle.closest("th");
  const table = handle.closest("table");
  if (!cell || !table) return;
  // Keeps the pointer events coming to the narrow handle when the pointer leaves it.
  handle.setPointerCapture(event.pointerId);

  const startX = event.clientX;
  const startWidth = cell.getBoundingClientRect().width;
  let tableWidth: number | null = null;
  const dragController = new AbortController();
  const { signal } = dragController;
  handle.addEventListener(
    "pointermove",
    ({ clientX }: globalThis.PointerEvent) => {
      // Freezes on the first move, not on the press, so a plain click leaves the automatic widths
      // alone.
      tableWidth ??= freezeColumnWidths(table);
      const width = Math.max(MIN_COLUMN_WIDTH, Math.round(startWidth + clientX - startX));
      cell.style.width = `${width}px`;
      // The table changes by as much as the column. Dragging a 100px column 80px left in a 600px
      // table gives 48px, not 20px, and a 548px table.
      table.style.width = `${tableWidth + width - startWidth}px`;
    },
    { signal },
  );
  // One abort removes all three listeners.
  handle.addEventListener("pointerup", () => dragController.abort(), { signal });
  handle.addEventListener("pointercancel", () => dragController.abort(), { signal });
}
