import { cleanup, configure } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { createRoot } from "react-dom/client";
import { toast } from "sonner";
import { afterAll, afterEach, expect, vi } from "vitest";
import { setWindowWidth } from "./window-width.ts";

configure({ asyncUtilTimeout: 15_000 });

// Prevents modules from preloading in tests.
globalThis.requestIdleCallback ??= () => 0;
globalThis.cancelIdleCallback ??= () => {};

// Adds a method that the simulated browser lacks. In tests, the sample service uses the browser's classes too.
for (const { prototype } of [Blob, Request, Response]) {
  prototype.bytes ??= async function (this: Blob) {
    return new Uint8Array(await this.arrayBuffer());
  };
}

// Remove these styles, because only the first test file of a worker would have them, and they make queries by role
// twice as slow.
for (const style of document.querySelectorAll("style")) style.remove();

/**
 * Functions that remove the listeners of the window and the document. Some modules never remove theirs. Such listeners
 * would keep old modules and pages in memory after the next test file has loaded its own.
 */
const listenerRemovals: (() => void)[] = [];
// Let the libraries add their listeners now, before the listeners are recorded. Libraries stay loaded, and only add
// them once.
createRoot(document.createElement("div"));
userEvent.setup();
for (const target of [window, document]) {
  const addListener = target.addEventListener;
  target.addEventListener = (type: string, listener: EventListener, options?: AddEventListenerOptions) => {
    addListener.call(target, type, listener, options);
    // Use a weak reference, because a strong one would keep each test's page in memory until the end of the file.
    const listenerRef = new WeakRef(listener);
    listenerRemovals.push(() => target.removeEventListener(type, listenerRef.deref()!));
  };
  listenerRemovals.push(() => (target.addEventListener = addListener));
}

/**
 * Functions that reset the stores, which hold the page's state outside of React. This way, each test starts like a new
 * window.
 */
const storeResets = vi.hoisted((): (() => void)[] => []);
vi.mock("#core/page/store.ts", async (original) => {
  const actual = await original<typeof import("#core/page/store.ts")>();
  const createStore: typeof actual.createStore = (initial) => {
    const store = actual.createStore(initial);
    storeResets.push(() => store.set(initial));
    return store;
  };
  return { ...actual, createStore };
});

/**
 * Returns the first row of each table that has more or fewer columns than the header. Its values would be under the
 * wrong headings.
 */
function findUnevenRows() {
  const countColumns = ({ cells }: HTMLTableRowElement) =>
    [...cells].reduce((sum, cell) => sum + cell.colSpan, 0);
  const unevenRows: string[] = [];
  for (const table of document.querySelectorAll("table")) {
    const [head, ...rows] = table.rows;
    const unevenRow = rows.find((row) => row.cells.length > 0 && countColumns(row) !== countColumns(head!));
    if (unevenRow)
      unevenRows.push(
        `${countColumns(unevenRow)} columns in place of ${countColumns(head!)}: ${unevenRow.textContent}`,
      );
  }
  return unevenRows;
}

afterEach(() => {
  const unevenRows = findUnevenRows();
  cleanup();
  toast.dismiss();
  localStorage.clear();
  sessionStorage.clear();
  for (const reset of storeResets) reset();
  // Check this last, because a failed check ends the hook before it has cleaned up.
  expect(unevenRows).toEqual([]);
});

// The test files of a worker share one document, so each file must leave it empty. The next file loads its own modules.
afterAll(async () => {
  vi.useRealTimers();
  // Wait for modules that are still loading, because they would fail the run when the worker ends.
  await vi.dynamicImportSettled();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.resetModules();
  const root = document.documentElement;
  for (const element of [root, document.body]) {
    for (const name of element.getAttributeNames()) element.removeAttribute(name);
  }
  document.head.replaceChildren();
  document.body.replaceChildren();
  history.replaceState(null, "", "/");
  setWindowWidth(1024);
  for (const remove of listenerRemovals) remove();
  globalThis.zanquill = undefined;
});
