/*
 * Tests `SplitView` through what the user sees and presses: resizing and saving the width, closing
 * with Escape, stepping through rows, and covering the page in a narrow window. The tests share a
 * fake `matchMedia`, controlled by `isNarrow`, and the real `localStorage` key of the panel, so
 * both are reset before each test. Set `isNarrow` before rendering, or change it later and then
 * call `notifyMediaQuery`.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { MemoryRouter } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { DataTable } from "../table/data-table.tsx";
import { SplitView } from "./split-view.tsx";

let isNarrow = false;
let notifyMediaQuery = () => {};
// Gives the same answer to every query. `matches` is a getter, so an object that a component
// already holds also sees later changes to `isNarrow`.
vi.stubGlobal("matchMedia", () => ({
  get matches() {
    return isNarrow;
  },
  addEventListener: (_: string, notify: () => void) => {
    // Keeps only the listener that was added last.
    notifyMediaQuery = notify;
  },
  removeEventListener() {},
}));

beforeEach(() => {
  localStorage.clear();
  isNarrow = false;
});

type Props = Partial<Parameters<typeof SplitView>[0]>;

/**
 * The props are spread last, so a test can replace any default. Passing `inspector={null}` closes
 * the panel.
 */
const Leads = (props: Props) => (
  <MemoryRouter>
    <SplitView
      storageKey="leads"
      inspectorLabel="Lunch box"
      onClose={() => {}}
      list={<button type="button">row</button>}
      inspector={<input aria-label="Note" />}
      {...props}
    />
  </MemoryRouter>
);

/**
 * Uses a real table, because the way the focus returns depends on rows inside a `tbody`.
 */
function LeadsTable() {
  const [opened, setOpened] = useState<string>();
  const table = (
    <DataTable
      id="leads"
      rows={["a", "b"]}
      rowKey={(row) => row}
      columns={[{ id: "name", header: "Name", cell: (row) => row }]}
      onRowOpen={setOpened}
    />
  );
  return <Leads list={table} inspector={opened} onClose={() => setOpened(undefined)} />;
}

const getHandle = () => screen.getByRole("separator", { name: "Resize the detail panel" });
/**
 * Reads the width held in state, not a measured one, so it doesn't depend on layout.
 */
const getWidth = () => Number(getHandle().getAttribute("aria-valuenow"));

// The limits, 320 and 760, are themselves valid. "wide" becomes NaN, which fails both comparisons,
// so the default of 440 is used.
test.each([
  ["300", 440],
  ["800", 440],
  ["wide", 440],
  ["320", 320],
  ["760", 760],
])("uses the saved width only if it's valid: %s", (stored, expected) => {
  localStorage.setItem("zq.split.leads", stored);
  render(<Leads />);
  expect(getWidth()).toBe(expected);
});

// From 750, a step of 24 gives 774, which is limited to 760. The step back gives 736, and the
// second render reads that from storage instead of using the default.
test("resizes with the arrow keys within limits, and saves the width", () => {
  const { unmount } = render(<Leads defaultWidth={750} />);
  fireEvent.keyDown(getHandle(), { key: "ArrowLeft" });
  expect(getWidth()).toBe(760);
  fireEvent.keyDown(getHandle(), { key: "ArrowRight" });
  unmount();
  render(<Leads />);
  expect(getWidth()).toBe(736);
});

test("closes with Escape, unless a dialog is open", () => {
  const onClose = vi.fn();
  const { rerender } = render(<Leads onClose={onClose} />);
  const dialog = document.body.appendChild(document.createElement("div"));
  dialog.setAttribute("role", "dialog");
  fireEvent.keyDown(document.body, { key: "Escape" });
  // Removed before the assertion, so that a failure doesn't leave the dialog in the page for later
  // tests.
  dialog.remove();
  expect(onClose).not.toHaveBeenCalled();
  // The key is pressed in the list, outside the panel, and must still close it.
  fireEvent.keyDown(screen.getByText("row"), { key: "Escape" });
  expect(onClose).toHaveBeenCalledOnce();
  rerender(<Leads onClose={onClose} inspector={null} />);
  fireEvent.keyDown(document.body, { key: "Escape" });
  expect(onClose).toHaveBeenCalledOnce();
});

test("closes with a single Escape on a row, which keeps the focus", () => {
  render(<LeadsTable />);
  // Looks up the focused element on each press, because the keys before it may have moved the
  // focus.
  const press = (key: string) => fireEvent.keyDown(document.activeElement!, { key });
  const row = (name: string) => screen.getByRole("row", { name });
  row("a").focus();
  press("Enter");
  press("ArrowDown");
  press("Escape");
  expect(screen.queryByRole("complementary")).toBeNull();
  expect(document.activeElement).toBe(row("b"));
  press("Escape");
  expect(document.activeElement).toBe(document.body);
});

test("steps through the rows with brackets, but only in the panel and not while typing", () => {
  const onNext = vi.fn();
  render(<Leads onNext={onNext} />);
  const panel = screen.getByRole("complementary", { name: "Lunch box" });
  fireEvent.keyDown(screen.getByText("row"), { key: "]" });
  fireEvent.keyDown(screen.getByLabelText("Note"), { key: "]" });
  fireEvent.keyDown(panel, { key: "]", ctrlKey: true });
  // Without `onPrev`, this key has nothing to call. The same missing handler disables the button
  // checked at the end.
  fireEvent.keyDown(panel, { key: "[" });
  expect(onNext).not.toHaveBeenCalled();
  fireEvent.keyDown(panel, { key: "]" });
  expect(onNext).toHaveBeenCalledOnce();
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Previous row" }).disabled).toBe(true);
});

test("disables the rest of the page in a narrow window, and restores it when it closes", () => {
  isNarrow = true;
  // Was inert before the panel opened, so closing the panel must leave it that way.
  const inertElement = document.body.appendChild(document.createElement("div"));
  inertElement.inert = true;
  // Starts closed, so that the row can have the focus when the panel opens.
  const { rerender } = render(<Leads inspector={null} />);
  const row = screen.getByText("row");
  row.focus();
  rerender(<Leads />);

  const dialog = screen.getByRole("dialog", { name: "Lunch box" });
  expect(row.closest("[inert]")).not.toBeNull();
  expect(dialog.closest("[inert]")).toBeNull();
  expect(dialog.contains(document.activeElement)).toBe(true);
  screen.getByLabelText("Note").focus();
  // A simulated Tab doesn't move the focus by itself, so this checks the panel's own wrapping from
  // the last control to the first.
  fireEvent.keyDown(document.activeElement!, { key: "Tab" });
  expect(document.activeElement?.getAttribute("aria-label")).toBe("Close detail panel");

  rerender(<Leads inspector={null} />);
  expect(document.querySelectorAll("[inert]")).toHaveLength(1);
  expect(inertElement.inert).toBe(true);
  expect(document.activeElement).toBe(row);
  inertElement.remove();
});

test("docks the open panel when the window gets wider, and enables the rest of the page", () => {
  isNarrow = true;
  render(<Leads />);
  isNarrow = false;
  // `act` applies the resulting render before the assertions run.
  act(notifyMediaQuery);
  expect(getHandle()).toBeDefined();
  expect(document.querySelector("[inert]")).toBeNull();
});
