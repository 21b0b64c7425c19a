import "../styles/app.css";
import "../styles/utilities.css";
import { createRoot } from "react-dom/client";
import { MemoryRouter } from "react-router";
import { initializeAppearance } from "../layout/store.ts";
import { DataTable } from "../table/data-table.tsx";
import { sortRows } from "../table/model.ts";
import { createInventoryRows, getInventoryActions, INVENTORY_COLUMNS } from "./inventory-sample.tsx";

/** Sorts products by title several times, and returns how long each round took, in milliseconds. */
export function timeSorting(count: number, rounds: number): number[] {
  const rows = createInventoryRows(count);
  return Array.from({ length: rounds }, (_, round) => {
    const startedAt = performance.now();
    sortRows(rows, INVENTORY_COLUMNS, { id: "product", dir: round % 2 ? "asc" : "desc" });
    return performance.now() - startedAt;
  });
}

/**
 * Renders a `DataTable`, and creates a plain HTML table with the same content and hover effect to compare it
 * with.
 */
export async function drawTable(count: number): Promise<{ table: HTMLElement; plain: HTMLElement }> {
  initializeAppearance();
  const table = document.body.appendChild(document.createElement("main"));
  createRoot(table).render(
    <MemoryRouter>
      <DataTable
        id="bench"
        caption="Inventory"
        rows={createInventoryRows(count)}
        rowKey={({ asin }) => asin}
        columns={INVENTORY_COLUMNS}
        rowActions={getInventoryActions}
        selection="multi"
        pagination="all"
      />
    </MemoryRouter>,
  );
  while (!table.querySelector("[data-row-index]")) await waitForFrame();
  await waitForFrame();

  const plain = document.createElement("table");
  plain.className = "[&_tr:hover]:bg-row-hover";
  // Pretend to print, because the table only renders all of its rows for printing.
  window.dispatchEvent(new Event("beforeprint"));
  for (const row of table.querySelectorAll("tr")) {
    const copy = plain.insertRow();
    for (const cell of row.cells) copy.insertCell().append(...cell.cloneNode(true).childNodes);
  }
  window.dispatchEvent(new Event("afterprint"));
  return { table, plain };
}

const waitForFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));

/** Scrolls through an element at a steady speed, and returns the duration of each frame. */
export async function timeScrolling(element: HTMLElement, frames: number): Promise<number[]> {
  document.body.replaceChildren(element);
  window.scrollTo(0, 0);
  for (let i = 0; i < 10; i++) await waitForFrame();
  const times: number[] = [];
  let last = await waitForFrame();
  for (let i = 0; i < frames; i++) {
    window.scrollBy(0, 50);
    const now = await waitForFrame();
    times.push(now - last);
    last = now;
  }
  return times;
}
