/*
 * Checks how `Table` adapts to its width, how its columns are resized, and which attributes its
 * headers get. The test DOM computes no layout, so the tests define the widths themselves, mostly
 * fire a scroll event to have the table measure again, and then read the resulting data
 * attributes, inline styles or text. Where a width depends on what the table has already changed,
 * it is defined as a getter that looks at the table's current attributes.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "./table.tsx";

// The spies on `getBoundingClientRect` sit on a shared prototype, so without this they would
// affect the tests that follow.
afterEach(() => vi.restoreAllMocks());

/** Sets sizes that only a real browser computes. Then fire a scroll event, so that the table measures again. */
function setSizes(element: Element, sizes: Partial<Record<"clientWidth" | "scrollWidth", number>>) {
  // Being configurable lets a test define the same size again with another value, which would
  // otherwise throw. Sizes that aren't passed keep their earlier value.
  for (const [name, value] of Object.entries(sizes))
    Object.defineProperty(element, name, { value, configurable: true });
}

/**
 * The last two headers are both "low", but only the last has `data-folded`, which keeps it out of
 * the list of hidden columns.
 */
const FeesTable = ({ onSort }: { onSort?: () => void }) => (
  <Table aria-label="Fees" stickyHeader>
    <TableHeader>
      <TableRow>
        <TableHead onSort={onSort}>Fee</TableHead>
        <TableHead priority="low" hint="Sold in 30 days">
          Units
        </TableHead>
        <TableHead priority="low" data-folded="">
          Repeated elsewhere
        </TableHead>
      </TableRow>
    </TableHeader>
    <TableBody>
      <TableRow>
        <TableCell>Referral</TableCell>
        <TableCell>3</TableCell>
        <TableCell>3</TableCell>
      </TableRow>
    </TableBody>
  </Table>
);

test("turns a table that is too wide into a named scroll area, without a sticky header", () => {
  render(<FeesTable />);
  const container = document.querySelector<HTMLElement>("[data-slot=table-container]")!;
  const table = screen.getByRole("table");
  // A single pixel of overflow, 601 in 600, must not turn the container into a scroll area.
  setSizes(container, { clientWidth: 600, scrollWidth: 601 });
  setSizes(table, { scrollWidth: 601 });
  fireEvent.scroll(container);
  expect(screen.queryByRole("region")).toBeNull();
  expect(container.dataset).toHaveProperty("headSticks");

  setSizes(container, { scrollWidth: 800 });
  setSizes(table, { scrollWidth: 800 });
  fireEvent.scroll(container);
  expect(screen.getByRole("region", { name: "Fees (scrolls sideways)" }).tabIndex).toBe(0);
  expect(container.dataset).not.toHaveProperty("headSticks");
  expect(Object.keys(container.parentElement!.dataset)).toEqual(["slot", "moreRight"]);

  // The table can scroll by 800 - 600 = 200 pixels. One pixel before that, at 199, must already
  // count as the right end.
  container.scrollLeft = 199;
  fireEvent.scroll(container);
  expect(Object.keys(container.parentElement!.dataset)).toEqual(["slot", "moreLeft"]);
});

test("reduces the gaps before it scrolls, and keeps them small until the container changes", () => {
  render(<FeesTable />);
  const table = screen.getByRole("table");
  function isSnugAt(containerWidth: number, tableWidth: number) {
    setSizes(table.parentElement!, { clientWidth: containerWidth });
    // Imitates a table that gets 100 pixels narrower once its gaps are reduced. A fixed value
    // couldn't react to the attribute.
    Object.defineProperty(table, "scrollWidth", {
      get: () => (table.hasAttribute("data-snug") ? tableWidth - 100 : tableWidth),
      configurable: true,
    });
    fireEvent.scroll(table.parentElement!);
    return table.hasAttribute("data-snug");
  }
  expect(isSnugAt(600, 600)).toBe(false);
  // With small gaps the table takes 680 - 100 = 580 pixels, which fits into 600, so the header can
  // stay sticky.
  expect(isSnugAt(600, 680)).toBe(true);
  expect(table.parentElement!.dataset).toHaveProperty("headSticks");
  // At 590 the normal gaps would fit again, but the container still has the same width, so the
  // table stays snug.
  expect(isSnugAt(600, 590)).toBe(true);
  expect(table.dataset.snug).toBe("");
  // Even with small gaps, 720 - 100 = 620 is too wide for 600, which leads to the "names" level.
  isSnugAt(600, 720);
  expect(table.dataset.snug).toBe("names");
  expect(isSnugAt(700, 680)).toBe(false);
});

test("keeps the first, sorted and pinned columns beside details, and others that fit", () => {
  const widths = [150, 130, 60, 60, 50];
  const createTable = (sorted?: string) => (
    <div data-beside-details="">
      <Table>
        <TableHeader>
          <TableRow>
            {["Product", "Stage", "Profit", "ROI", "Actions"].map((name) => (
              <TableHead
                key={name}
                sticky={name === "Actions" && "end"}
                onSort={() => {}}
                sort={name === sorted ? "asc" : null}
              >
                {name}
              </TableHead>
            ))}
          </TableRow>
        </TableHeader>
      </Table>
    </div>
  );
  const { rerender } = render(createTable());
  const table = screen.getByRole("table");
  // Gives each header the width at its position in the row. It has to be a regular function,
  // because an arrow function wouldn't get the element as `this`.
  vi.spyOn(HTMLElement.prototype, "getBoundingClientRect").mockImplementation(function (this: HTMLElement) {
    return { width: widths[[...this.parentElement!.children].indexOf(this)] } as DOMRect;
  });
  // `dropped` lists column numbers that start at 1. Searching the string for a digit works because
  // there are fewer than ten columns.
  Object.defineProperty(table, "scrollWidth", {
    get: () =>
      widths.reduce((sum, it, i) => (table.dataset.dropped?.includes(`${i + 1}`) ? sum : sum + it), 0),
  });
  function getHiddenColumnsAt(containerWidth: number) {
    setSizes(table.parentElement!, { clientWidth: containerWidth });
    fireEvent.scroll(table.parentElement!);
    return table.dataset.dropped;
  }
  // Product and Actions stay and take 200 pixels. At 300, Profit still fits (260), but adding
  // Stage or ROI would not. At 100, nothing else is kept, although even those two are too wide.
  expect([400, 300, 100, 450].map(getHiddenColumnsAt)).toEqual(["4", "2 4", "2 3 4", undefined]);
  rerender(createTable("ROI"));
  // The sorted ROI column now stays as well, for 260 pixels in total. At 400, Stage still fits
  // (390) and only Profit is dropped.
  expect([400, 300, 100].map(getHiddenColumnsAt)).toEqual(["3", "2 3", "2 3"]);
});

test("lists the columns hidden at this width, without their explanations", () => {
  // Hides the "low" columns as a narrow layout would. No scroll event follows, so the rule must be
  // in place before the table renders.
  const style = document.createElement("style");
  style.textContent = "[data-priority=low] { display: none }";
  document.head.append(style);
  render(<FeesTable />);
  expect(document.querySelector("[data-slot=table-hidden-columns]")?.textContent).toBe(
    "1 column hidden at this width: Units. Widen the window to see it.",
  );
  style.remove();
});

test("resizes only the dragged column, down to a minimum width, without sorting", () => {
  const onSort = vi.fn();
  vi.spyOn(HTMLElement.prototype, "getBoundingClientRect").mockReturnValue({ width: 100 } as DOMRect);
  HTMLElement.prototype.setPointerCapture ??= () => {};
  render(<FeesTable onSort={onSort} />);
  const table = screen.getByRole("table");
  const [first, second] = screen.getAllByRole("columnheader");
  const handle = first!.querySelector("[data-slot=column-resizer]")!;

  fireEvent.pointerDown(handle, { clientX: 100, pointerId: 1 });
  // Pressing the handle alone must not fix any widths; only a movement does.
  expect(table.dataset.resized).toBeUndefined();
  fireEvent.pointerMove(handle, { clientX: 130.4, pointerId: 1 });
  // The pointer moved by 30.4 pixels, so 100 becomes 130 after rounding, and the table gets 130 +
  // 100 + 100.
  expect([first!.style.width, second!.style.width, table.style.width]).toEqual(["130px", "100px", "330px"]);
  fireEvent.pointerMove(handle, { clientX: -500, pointerId: 1 });
  // The width stops at 48 pixels, and the table shrinks to 48 + 200.
  expect([first!.style.width, table.style.width]).toEqual(["48px", "248px"]);
  fireEvent.pointerUp(handle, { pointerId: 1 });
  // A browser sends a click after the pointer is released, and that click must not sort the
  // column.
  fireEvent.click(handle);
  expect(onSort).not.toHaveBeenCalled();

  fireEvent.doubleClick(handle);
  expect([first!.style.width, second!.style.width, table.style.width]).toEqual(["", "", ""]);
});

test("sets `aria-sort` only on sortable headers", () => {
  render(<FeesTable onSort={() => {}} />);
  expect(screen.getAllByRole("columnheader").map((head) => head.getAttribute("aria-sort"))).toEqual([
    "none",
    null,
    null,
  ]);
});
