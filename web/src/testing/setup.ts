import { cleanup, configure } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { createRoot } from "react-dom/client";
import { toast } from "sonner";
import { afterAll, afterEach, expect, vi } from "vitest";
import { setWindowWidth } from "./window-width.ts";

configure({ asyncUtilTimeout: 15_000 });

// Nothing loads ahead in tests.
globalThis.requestIdleCallback ??= () => 0;
globalThis.cancelIdleCallback ??= () => {};

// The sample service runs on the simulated browser's classes here, which lack this.
for (const { prototype } of [Blob, Request, Response]) {
  prototype.bytes ??= async function (this: Blob) {
    return new Uint8Array(await this.arrayBuffer());
  };
}

// Only the first file of a worker would have the styles of messages, and look for every role twice as long.
for (const style of document.querySelectorAll("style")) style.remove();

/**
 * Some modules listen to the window or the document for as long as it is open. That would keep them, and the pages they
 * know, though the next file loads its own.
 */
const listenerRemovals: (() => void)[] = [];
// Libraries stay, and begin only once: before anything is noted.
createRoot(document.createElement("div"));
userEvent.setup();
for (const target of [window, document]) {
  const listen = target.addEventListener;
  target.addEventListener = (type: string, listener: EventListener, options?: AddEventListenerOptions) => {
    listen.call(target, type, listener, options);
    // Weakly, or each test's page would stay until the end of its file.
    const noted = new WeakRef(listener);
    listenerRemovals.push(() => target.removeEventListener(type, noted.deref()!));
  };
  listenerRemovals.push(() => (target.addEventListener = listen));
}

/** What the page keeps outside of React stands in stores. Each test finds them as a new window does. */
const storeResets = vi.hoisted((): (() => void)[] => []);
vi.mock("#core/page/store.ts", async (original) => {
  const real = await original<typeof import("#core/page/store.ts")>();
  const createStore: typeof real.createStore = (initial) => {
    const store = real.createStore(initial);
    storeResets.push(() => store.set(initial));
    return store;
  };
  return { ...real, createStore };
});

/** Of each table the first row that fills more or fewer columns than the head: its figures have the wrong names. */
function unevenRows() {
  const width = ({ cells }: HTMLTableRowElement) => [...cells].reduce((sum, cell) => sum + cell.colSpan, 0);
  return [...document.querySelectorAll("table")].flatMap(({ rows: [head, ...rows] }) => {
    const uneven = rows.find((row) => row.cells.length > 0 && width(row) !== width(head!));
    return uneven ? `${width(uneven)} columns in place of ${width(head!)}: ${uneven.textContent}` : [];
  });
}

afterEach(() => {
  const uneven = unevenRows();
  cleanup();
  toast.dismiss();
  localStorage.clear();
  sessionStorage.clear();
  for (const reset of storeResets) reset();
  // Only now: a hook that fails ends there, and the tests after it would find what this one left.
  expect(uneven).toEqual([]);
});

// The files of a worker share its document. Each leaves it empty, and the next one loads its own modules.
afterAll(async () => {
  vi.useRealTimers();
  // A part that was still loading would fail the run once its worker has ended.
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
