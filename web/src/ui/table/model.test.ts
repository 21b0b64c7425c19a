/*
 * Tests the table's pure functions for sorting, column order, paging, selection and text. The
 * inputs are small enough to follow by hand, and many sit at an edge, such as empty values,
 * positions outside the page or ids that no longer exist.
 */
import { describe, expect, test } from "vitest";
import {
  type DataTableColumn,
  nextSort,
  orderColumns,
  pageRange,
  selectionAnnouncement,
  selectRange,
  sortRows,
  swapColumn,
  truncateMiddle,
} from "./model.ts";

type Row = { value: number | string | null };

const createColumn = (id: string, overrides: Partial<DataTableColumn<Row>> = {}): DataTableColumn<Row> => ({
  id,
  header: id,
  cell: () => id,
  ...overrides,
});

describe("sortRows", () => {
  // Wraps plain values in rows, sorts them by a single column and unwraps them again, so that each
  // case reads as values in and values out.
  const sortValues = (
    values: Row["value"][],
    dir: "asc" | "desc",
    overrides: Partial<DataTableColumn<Row>> = {},
  ) =>
    sortRows(
      values.map((value) => ({ value })),
      [createColumn("v", { sortable: true, sortValue: (row) => row.value, ...overrides })],
      { id: "v", dir },
    ).map((row) => row.value);

  // Empty values stay last in both directions, and keep their order among themselves. In the case
  // of equal values, "b" and "B" count as the same, so descending order must not swap them.
  test.each([
    ["puts empty values last when ascending", [5, null, "", 2], "asc", [2, 5, null, ""]],
    ["puts empty values last when descending", [5, null, "", 2], "desc", [5, 2, null, ""]],
    ["treats NaN as empty", [3, Number.NaN, 1, 2], "asc", [1, 2, 3, Number.NaN]],
    ["compares digits by value, and ignores case", ["item 10", "Item 9"], "asc", ["Item 9", "item 10"]],
    ["compares numbers with text", ["10", 9], "asc", [9, "10"]],
    [
      "keeps equal values in their original order, even when descending",
      ["b", "B", "a", "A"],
      "desc",
      ["b", "B", "a", "A"],
    ],
  ] as const)("%s", (_, values, dir, expected) => {
    expect(sortValues([...values], dir)).toEqual(expected);
  });

  test("uses a comparator, and keeps equal values in their original order", () => {
    // The helper also sets a `sortValue`, so this shows that a comparator takes precedence. By
    // length, "bb" and "cc" are equal and stay in order, which reversing an ascending result would
    // break.
    const byLength = { sortable: (a: Row, b: Row) => String(a.value).length - String(b.value).length };
    expect(sortValues(["bb", "a", "cc"], "desc", byLength)).toEqual(["bb", "cc", "a"]);
  });

  // The rows keep the order they came in, since sorting them is then up to the page.
  test("doesn't sort by a column without a sort value", () => {
    expect(sortValues([2, 1], "asc", { sortValue: undefined })).toEqual([2, 1]);
  });
});

describe("orderColumns", () => {
  // The pinned columns are deliberately mixed in, with "pinned" in the middle, so that a test can
  // tell whether they move to their edges.
  const columns = [
    createColumn("name"),
    createColumn("price"),
    createColumn("pinned", { sticky: "start" }),
    createColumn("fixed", { hideable: false }),
    createColumn("menu", { sticky: "end" }),
  ];
  const getIds = (order: string[] | undefined, hidden: string[] = []) =>
    orderColumns(columns, order, hidden).map(({ id }) => id);

  // In the last case, "gone" matches no column and is dropped. The saved "menu" and "price" come
  // first, then "name", "pinned" and "fixed" in declared order. Grouping by edge then moves
  // "pinned" to the start and "menu" to the end.
  test.each([
    ["keeps the declared order if none is saved", undefined, ["name", "price", "pinned", "fixed", "menu"]],
    ["keeps the declared order if the saved one is empty", [], ["name", "price", "pinned", "fixed", "menu"]],
    [
      "puts new columns after the saved ones, and pinned columns at their edges",
      ["menu", "gone", "price"],
      ["pinned", "price", "name", "fixed", "menu"],
    ],
  ])("%s", (_, order, expected) => {
    expect(getIds(order)).toEqual(expected);
  });

  // Of the five, only "price" can be hidden: "name" is first, "pinned" and "menu" are sticky, and
  // "fixed" rules it out.
  test("shows columns that can't be hidden, even if they were saved as hidden", () => {
    expect(getIds(undefined, ["name", "price", "pinned", "fixed", "menu"])).toEqual([
      "name",
      "pinned",
      "fixed",
      "menu",
    ]);
  });
});

test("doesn't move a column past the first or last position", () => {
  expect(swapColumn(["a", "b", "c"], "b", 1)).toEqual(["a", "c", "b"]);
  expect(swapColumn(["a", "b"], "a", -1)).toEqual(["a", "b"]);
  expect(swapColumn(["a", "b"], "gone", 1)).toEqual(["a", "b"]);
});

test.each([
  [true, ["asc", "desc", undefined, "asc"]],
  [false, ["asc", "desc", "asc", "desc"]],
])("changes the sort with each click on a header (natural order: %s)", (naturalOrder, expected) => {
  // Starts from a sort on another column, whose direction must not carry over. The first click
  // therefore gives "asc". An undefined direction in the results stands for a null sort, meaning
  // the original order.
  let sort = nextSort({ id: "other", dir: "desc" }, "v", naturalOrder);
  const directions = [sort?.dir];
  for (let i = 1; i < 4; i++) {
    sort = nextSort(sort, "v", naturalOrder);
    directions.push(sort?.dir);
  }
  expect(directions).toEqual(expected);
});

test.each([
  [0, 3, 50, { page: 0, pages: 1, from: 0, to: 0 }],
  [120, 5, 50, { page: 2, pages: 3, from: 101, to: 120 }],
  [120, 0, "all", { page: 0, pages: 1, from: 1, to: 120 }],
] as const)(
  "finds the visible range for %i rows, page %i and page size %s",
  (total, index, size, expected) => {
    // 120 rows at size 50 make 3 pages, so page 5 is clamped to index 2, which shows rows 101 to
    // 120. An empty list starts at 0 rather than 1.
    expect(pageRange(total, index, size)).toMatchObject(expected);
  },
);

test("adds a range in either direction to the selection, and ignores positions outside the page", () => {
  const keys = ["a", "b", "c"];
  // The range runs backwards from 9 to 1 and reaches beyond the last key, so it covers positions 1
  // and 2. The earlier selection "x" is kept although it isn't on this page.
  expect([...selectRange(new Set(["x"]), keys, 9, 1)]).toEqual(["x", "b", "c"]);
  expect([...selectRange(new Set(["x"]), keys, -2, 1)]).toEqual(["x", "a", "b"]);
});

test("truncates text in the middle, and announces the selection", () => {
  // One of the 8 characters is the ellipsis. The other 7 are split into 4 at the start and 3 at
  // the end.
  expect(truncateMiddle("ABCDEFGHIJ", 8)).toBe("ABCD…HIJ");
  expect(truncateMiddle("ABCDEFGH", 8)).toBe("ABCDEFGH");
  expect([0, 1, 1204].map((count) => selectionAnnouncement(count, "price drop"))).toEqual([
    "Selection cleared",
    "1 price drop selected",
    "1,204 price drops selected",
  ]);
});
