/*
 * Tests the data table through the DOM it renders: sorting, saved settings, paging, selection,
 * keyboard use, empty states and rendering cost. The tests render `Items`, which fills in the
 * required props and lets a test override them, and then find rows through the small helpers
 * below. Many tests rerender or remount the table to check which state survives, so the order of
 * steps within a test matters.
 */
import { fireEvent, render, screen, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { createPortal } from "react-dom";
import { beforeEach, expect, test, vi } from "vitest";
import { DataTable, type DataTableProps } from "./data-table.tsx";
import type { DataTableColumn } from "./model.ts";
import { TableViewOptions } from "./table-view-options.tsx";

interface Item {
  id: string;
  price: number;
}

/**
 * One column of each kind that the tests need: a plain one, a sortable one, and one that stays
 * hidden until the user turns it on.
 */
const COLUMNS: DataTableColumn<Item>[] = [
  { id: "name", header: "Name", cell: (item) => item.id },
  {
    id: "price",
    header: "Price",
    sortable: true,
    sortValue: (item) => item.price,
    cell: (item) => item.price,
  },
  { id: "cost", header: "Cost", defaultHidden: true, cell: () => "cost" },
];
/**
 * Ids come from prices, so prices must be unique. The default 2, 3, 1 is neither ascending nor
 * descending, so an unsorted table can't be mistaken for a sorted one.
 */
const createItems = (...prices: number[]): Item[] => prices.map((price) => ({ id: `item ${price}`, price }));
/**
 * Prices count from 1, so "item 30" is at index 29.
 */
const createManyItems = (count: number) => createItems(...Array.from({ length: count }, (_, i) => i + 1));

const Items = (props: Partial<DataTableProps<Item>>) => (
  <DataTable
    id="t"
    noun="item"
    rowKey={(item) => item.id}
    columns={COLUMNS}
    rows={createItems(2, 3, 1)}
    {...props}
  />
);

// The tests share the table id "t", so a sort or column choice saved by one test would otherwise
// carry over to the next.
beforeEach(() => localStorage.clear());

/**
 * Reads the first cell of each rendered row. With checkboxes or details buttons that cell isn't
 * the name, so use only the length there.
 */
const getRowNames = () =>
  [...document.querySelectorAll("tr[data-row-index]")].map((row) => row.querySelector("td")?.textContent);
const getRow = (name: string) => screen.getByText(name).closest("tr")!;
/**
 * Sends the key to whatever has the focus, so each press depends on where the previous steps left
 * it.
 */
const press = (key: string, modifiers = {}) =>
  fireEvent.keyDown(document.activeElement!, { key, ...modifiers });
/**
 * Returns null instead of throwing, so that tests can also check that a column is absent.
 */
const findHeading = (name: string) => screen.queryByRole("columnheader", { name });

/**
 * The first row group is the header, and the second holds the rows.
 */
const getTableBody = () => screen.getAllByRole("rowgroup")[1]!;
const getRowAt = (index: number) => getTableBody().querySelector<HTMLElement>(`[data-row-index="${index}"]`)!;

test("uses the saved sort instead of the default, even if the user turned sorting off", () => {
  const { unmount } = render(<Items defaultSort={{ id: "price", dir: "desc" }} naturalOrder />);
  expect(getRowNames()).toEqual(["item 3", "item 2", "item 1"]);
  // The sort is already descending, so with `naturalOrder` this click turns it off.
  fireEvent.click(screen.getByRole("button", { name: "Price" }));
  expect(getRowNames()).toEqual(["item 2", "item 3", "item 1"]);
  unmount();
  render(<Items defaultSort={{ id: "price", dir: "desc" }} naturalOrder />);
  // The same default is passed again, so the unsorted order can only come from the saved choice.
  expect(getRowNames()).toEqual(["item 2", "item 3", "item 1"]);
});

test("reports a click on a header, but doesn't sort if the page controls the sort", () => {
  const onSortChange = vi.fn();
  // Null means that the page controls the sort and has none. The page never passes the reported
  // sort back, so the order must stay as it was.
  render(<Items sort={null} onSortChange={onSortChange} />);
  fireEvent.click(screen.getByRole("button", { name: "Price" }));
  expect(onSortChange).toHaveBeenCalledWith({ id: "price", dir: "asc" });
  expect(getRowNames()).toEqual(["item 2", "item 3", "item 1"]);
});

test("keeps showing a column that the user has turned on", async () => {
  const { unmount } = render(<Items toolbar={<TableViewOptions />} />);
  expect(findHeading("Cost")).toBeNull();
  fireEvent.keyDown(screen.getByRole("button", { name: "View options" }), { key: "Enter" });
  fireEvent.click(await screen.findByRole("menuitemcheckbox", { name: "Cost" }));
  unmount();
  // This table has no options menu, so the column can only appear because the choice was saved.
  render(<Items />);
  expect(findHeading("Cost")).not.toBeNull();
});

test("returns to the same page when its rows come back", () => {
  const pagination = { pageSize: 25 };
  const { rerender } = render(<Items rows={createManyItems(60)} pagination={pagination} />);
  const openNextPage = () => fireEvent.click(screen.getByRole("button", { name: "Next page" }));
  openNextPage();
  // Two clicks lead to the third page, which holds rows 51 to 60.
  openNextPage();
  // Twenty rows fill a single page, so the third page doesn't exist for now. The table must show
  // what there is, yet remember the page for the next rerender.
  rerender(<Items rows={createManyItems(20)} pagination={pagination} />);
  expect(getRowNames()).toHaveLength(20);
  rerender(<Items rows={createManyItems(60)} pagination={pagination} />);
  expect(screen.getByRole("navigation", { name: "Item pages" }).textContent).toContain("51–60 of 60");
});

// The two counts lie on either side of the limit. Above it, the table falls back to pages of 100.
test.each([
  [480, "1–480 of 480", "all"],
  [520, "1–100 of 520", "100"],
])("shows all rows on one page, unless there are too many: %i rows", (count, shown, size) => {
  render(<Items rows={createManyItems(count)} pagination="all" />);
  expect(screen.getByRole("navigation").textContent).toContain(shown);
  expect(screen.getByRole<HTMLSelectElement>("combobox", { name: "Rows per page" }).value).toBe(size);
});

test("keeps the page size that the user chose until the page sets a new one", () => {
  const { rerender } = render(<Items rows={createManyItems(60)} pagination={{ pageSize: 25 }} />);
  fireEvent.change(screen.getByRole("combobox", { name: "Rows per page" }), { target: { value: "50" } });
  // A new object with the same size must not count as a change, or every render of the page would
  // undo the user's choice.
  rerender(<Items rows={createManyItems(60)} pagination={{ pageSize: 25 }} />);
  expect(getRowNames()).toHaveLength(50);
  // The size differs from the earlier 25, so it replaces the user's 50, and all 60 rows fit.
  rerender(<Items rows={createManyItems(60)} pagination={{ pageSize: 100 }} />);
  expect(getRowNames()).toHaveLength(60);
});

/** A list that the server divides into pages. */
function PagedItems({ total }: { total: number }) {
  // Pages count from 0, so this is the fifth page, with rows 101 to 110 of 110.
  const [page, setPage] = useState(4);
  const rows = createManyItems(total).slice(page * 25, page * 25 + 25);
  return <Items rows={rows} pagination={{ page, pageSize: 25, total, onPage: setPage }} />;
}

test("goes to the last page when a list on the server gets shorter", () => {
  const { rerender } = render(<PagedItems total={110} />);
  // Page 4 is now past the end and its slice is empty. The table has to call `onPage` with 2,
  // whose slice holds the last 10 rows.
  rerender(<PagedItems total={60} />);
  expect(getRowNames()).toHaveLength(10);
  rerender(<PagedItems total={0} />);
  expect(screen.getByText("No items yet.")).toBeDefined();
});

test("can be used with only the keyboard, and announces the selection", () => {
  const onRowOpen = vi.fn();
  const onRowFocus = vi.fn();
  render(
    <Items selection="multi" onRowOpen={onRowOpen} onRowFocus={onRowFocus} expandable={() => "details"} />,
  );
  // The region must exist, empty, before the first change, because screen readers announce changes
  // to a region they already know.
  const liveRegion = document.querySelector("[aria-live]")!;
  expect(liveRegion.textContent).toBe("");

  getRowAt(0).focus();
  press(" ");
  // Space selected the first row, and Shift with the arrow extends the selection to the second.
  press("ArrowDown", { shiftKey: true });
  expect(liveRegion.textContent).toBe("2 items selected");
  expect(document.activeElement).toBe(getRowAt(1));
  // Only the focused row can be reached with Tab, so the table is a single stop among its rows.
  expect([0, 1, 2].map((index) => getRowAt(index).tabIndex)).toEqual([-1, 0, -1]);
  // Screen readers need this to find the row's name.
  expect(document.getElementById(getRowAt(1).getAttribute("aria-labelledby")!)).toBe(getRowAt(1));
  // Focusing the first row directly isn't reported, only the move to the second row, which is item
  // 3.
  expect(onRowFocus).toHaveBeenCalledExactlyOnceWith({ id: "item 3", price: 3 });

  press("ArrowRight");
  expect(screen.getByText("details")).toBeDefined();
  press("Enter");
  expect(onRowOpen).toHaveBeenCalledExactlyOnceWith({ id: "item 3", price: 3 });

  // The first Escape clears the selection and keeps the focus. With nothing left to clear, the
  // second one leaves the table.
  press("Escape");
  expect(liveRegion.textContent).toBe("Selection cleared");
  expect(document.activeElement).toBe(getRowAt(1));
  press("Escape");
  expect(document.activeElement).toBe(document.body);
});

test("moves the focus to the next row when the focused row is removed", () => {
  const { rerender } = render(<Items />);
  getRowAt(1).focus();
  // Removes item 3 at index 1, so item 1 moves up into its place and takes the focus.
  rerender(<Items rows={createItems(2, 1)} />);
  expect(document.activeElement).toBe(getRowAt(1));
  expect(document.activeElement?.textContent).toContain("item 1");
});

test("opens a row when it is clicked, but not when its controls or their dialogs are", () => {
  const onRowOpen = vi.fn();
  const control: DataTableColumn<Item> = {
    id: "control",
    header: "Control",
    // React passes events from a portal up to the row that rendered it, even though the dialog is
    // elsewhere in the DOM. The button's text is in a nested element, so the click's target isn't
    // the button itself.
    cell: ({ id }) => (
      <>
        <button type="button">
          <b>edit {id}</b>
        </button>
        {createPortal(<p>dialog of {id}</p>, document.body)}
      </>
    ),
  };
  render(<Items columns={[...COLUMNS, control]} onRowOpen={onRowOpen} selection="multi" />);
  fireEvent.click(screen.getByText("edit item 3"));
  fireEvent.click(screen.getByText("dialog of item 3"));
  fireEvent.click(screen.getByRole("checkbox", { name: "Select item 3" }));
  expect(onRowOpen).not.toHaveBeenCalled();
  fireEvent.click(screen.getByText("item 1"));
  expect(onRowOpen).toHaveBeenCalledOnce();
  expect(getRow("item 1").tabIndex).toBe(0);
});

test("selects a range with Shift and a click, and offers to select all rows", () => {
  render(
    <Items
      rows={createManyItems(60)}
      pagination={{ pageSize: 25 }}
      selection="multi"
      toolbar={<button type="button">Filter</button>}
      bulkActions={(rows) => `act on ${rows.length}`}
    />,
  );
  const getCheckbox = (id: number) => screen.getByRole("checkbox", { name: `Select item ${id}` });
  fireEvent.click(getCheckbox(5));
  // Selects items 2 to 5, upwards from the last click. Item 30 on the next page makes it 5 rows,
  // so the selection spans pages.
  fireEvent.click(getCheckbox(2), { shiftKey: true });
  fireEvent.click(screen.getByRole("button", { name: "Next page" }));
  fireEvent.click(getCheckbox(30));

  const bar = within(screen.getByRole("region", { name: "Bulk actions" }));
  expect(bar.getByText("act on 5")).toBeDefined();
  // Queries by role skip elements with hidden visibility, so a covered toolbar counts as absent.
  expect(screen.queryByRole("button", { name: "Filter" })).toBeNull();
  fireEvent.click(bar.getByRole("button", { name: "Select all 60" }));
  expect(bar.queryByRole("button", { name: /Select all/ })).toBeNull();
  fireEvent.click(bar.getByRole("button", { name: "Clear" }));
  expect(screen.getByRole("button", { name: "Filter" })).toBeDefined();
  // The Clear button disappears along with the bar, so the focus has to move to a row instead of
  // getting lost.
  expect(document.activeElement?.tagName).toBe("TR");
});

test("shows that it's loading, what to do first, or that nothing matches, instead of rows", () => {
  const onClearFilters = vi.fn();
  const firstRun = { firstRun: "Connect Amazon" };
  const { rerender } = render(<Items rows={[]} loading toolbar="toolbar" empty={firstRun} />);
  expect(screen.getByRole("table").getAttribute("aria-busy")).toBe("true");
  rerender(<Items rows={[]} toolbar="toolbar" empty={firstRun} />);
  expect(screen.getByText("Connect Amazon")).toBeDefined();
  expect(screen.queryByRole("table")).toBeNull();
  expect(screen.queryByText("toolbar")).toBeNull();
  // The first-run message is still passed, but filters take precedence over it.
  rerender(<Items rows={[]} toolbar="toolbar" empty={firstRun} filtered onClearFilters={onClearFilters} />);
  expect(screen.getByText(/No items match these filters\./)).toBeDefined();
  fireEvent.click(screen.getByRole("button", { name: "Clear filters" }));
  expect(onClearFilters).toHaveBeenCalledOnce();
});

test("stops at the focused row and its inputs with Tab, then leaves the table", async () => {
  const controls: DataTableColumn<Item> = {
    id: "controls",
    header: "Controls",
    // The link is marked `data-by-key`, and Tab is expected to skip it, while the input remains a
    // stop.
    cell: ({ id }) => (
      <>
        <a href="/item" data-by-key>
          Open
        </a>
        <input aria-label={`Cost of ${id}`} />
      </>
    ),
  };
  render(
    <>
      <Items columns={[controls]} />
      <button type="button">After</button>
    </>,
  );
  getRowAt(0).focus();
  press("ArrowDown");
  const field = screen.getByLabelText("Cost of item 3");
  for (const stop of [field, screen.getByText("After")]) {
    // A fired keydown event doesn't move the focus, so `userEvent` has to simulate Tab.
    await userEvent.tab();
    expect(document.activeElement).toBe(stop);
  }
  for (const stop of [field, getRowAt(1)]) {
    await userEvent.tab({ shift: true });
    expect(document.activeElement).toBe(stop);
  }
});

test("renders only the rows in view, but selects and prints all of them", () => {
  render(<Items rows={createManyItems(1000)} selection="multi" />);
  expect(getRowNames().length).toBeLessThan(60);
  getRowAt(0).focus();
  // The last row isn't rendered yet, so the table must render it before it can take the focus.
  press("End");
  expect(document.activeElement?.textContent).toContain("item 1000");
  press("a", { ctrlKey: true });
  expect(screen.getByText("1,000 items selected")).toBeDefined();
  // Printing needs every row in the DOM, so the event turns off the limit to rows in view.
  fireEvent(window, new Event("beforeprint"));
  expect(getRowNames()).toHaveLength(1000);
});

test("doesn't render cells again when only the columns array and the callbacks are new", () => {
  // Created once, because cells are memoized by column and row. `createTable` renews only the
  // array and the callbacks, so two rows give 2 calls, where a second render of the cells would
  // make it 4.
  const column = { id: "name", header: "Name", cell: vi.fn((item: Item) => item.id) };
  const rows = createItems(1, 2);
  const createTable = () => (
    <Items rows={rows} columns={[column]} rowLabel={({ id }) => id} rowActions={() => ({})} />
  );
  render(createTable()).rerender(createTable());
  expect(column.cell).toHaveBeenCalledTimes(2);
});
