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

const column = (id: string, more: Partial<DataTableColumn<Row>> = {}): DataTableColumn<Row> => ({
  id,
  header: id,
  cell: () => id,
  ...more,
});

describe("sortRows", () => {
  const sorted = (values: Row["value"][], dir: "asc" | "desc", more: Partial<DataTableColumn<Row>> = {}) =>
    sortRows(
      values.map((value) => ({ value })),
      [column("v", { sortable: true, sortValue: (row) => row.value, ...more })],
      { id: "v", dir },
    ).map((row) => row.value);

  test.each([
    ["empty values last, upwards", [5, null, "", 2], "asc", [2, 5, null, ""]],
    ["empty values last, downwards", [5, null, "", 2], "desc", [5, 2, null, ""]],
    ["what isn't a number counts as empty", [3, Number.NaN, 1, 2], "asc", [1, 2, 3, Number.NaN]],
    ["digits by their value, case ignored", ["item 10", "Item 9"], "asc", ["Item 9", "item 10"]],
    ["numbers against texts", ["10", 9], "asc", [9, "10"]],
    ["equal values in their own order, downwards too", ["b", "B", "a", "A"], "desc", ["b", "B", "a", "A"]],
  ] as const)("%s", (_, values, dir, expected) => {
    expect(sorted([...values], dir)).toEqual(expected);
  });

  test("a comparator sorts by itself, and keeps equals in order both ways", () => {
    const byLength = { sortable: (a: Row, b: Row) => String(a.value).length - String(b.value).length };
    expect(sorted(["bb", "a", "cc"], "desc", byLength)).toEqual(["bb", "cc", "a"]);
  });

  test("a column without a value to sort by leaves the rows alone", () => {
    expect(sorted([2, 1], "asc", { sortValue: undefined })).toEqual([2, 1]);
  });
});

describe("orderColumns", () => {
  const columns = [
    column("name"),
    column("price"),
    column("pinned", { sticky: "start" }),
    column("fixed", { hideable: false }),
    column("menu", { sticky: "end" }),
  ];
  const ids = (order: string[] | undefined, hidden: string[] = []) =>
    orderColumns(columns, order, hidden).map(({ id }) => id);

  test.each([
    ["as declared without a saved order", undefined, ["name", "price", "pinned", "fixed", "menu"]],
    ["as declared with an empty one", [], ["name", "price", "pinned", "fixed", "menu"]],
    [
      "saved first, new ones after them, pinned at their edges",
      ["menu", "gone", "price"],
      ["pinned", "price", "name", "fixed", "menu"],
    ],
  ])("%s", (_, order, expected) => {
    expect(ids(order)).toEqual(expected);
  });

  test("what can't be hidden stays, whatever was stored", () => {
    expect(ids(undefined, ["name", "price", "pinned", "fixed", "menu"])).toEqual([
      "name",
      "pinned",
      "fixed",
      "menu",
    ]);
  });
});

test("moving a column past the end changes nothing", () => {
  expect(swapColumn(["a", "b", "c"], "b", 1)).toEqual(["a", "c", "b"]);
  expect(swapColumn(["a", "b"], "a", -1)).toEqual(["a", "b"]);
  expect(swapColumn(["a", "b"], "gone", 1)).toEqual(["a", "b"]);
});

test.each([
  [true, ["asc", "desc", undefined, "asc"]],
  [false, ["asc", "desc", "asc", "desc"]],
])("clicks on one header, natural order %s", (naturalOrder, expected) => {
  let sort = nextSort({ id: "other", dir: "desc" }, "v", naturalOrder);
  const seen = [sort?.dir];
  for (let i = 1; i < 4; i++) {
    sort = nextSort(sort, "v", naturalOrder);
    seen.push(sort?.dir);
  }
  expect(seen).toEqual(expected);
});

test.each([
  [0, 3, 50, { page: 0, pages: 1, from: 0, to: 0 }],
  [120, 5, 50, { page: 2, pages: 3, from: 101, to: 120 }],
  [120, 0, "all", { page: 0, pages: 1, from: 1, to: 120 }],
] as const)("%i rows, page %i of size %s", (total, index, size, expected) => {
  expect(pageRange(total, index, size)).toMatchObject(expected);
});

test("a range reaches both ways, beyond no end, and drops nothing", () => {
  const keys = ["a", "b", "c"];
  expect([...selectRange(new Set(["x"]), keys, 9, 1)]).toEqual(["x", "b", "c"]);
  expect([...selectRange(new Set(["x"]), keys, -2, 1)]).toEqual(["x", "a", "b"]);
});

test("texts", () => {
  expect(truncateMiddle("ABCDEFGHIJ", 8)).toBe("ABCD…HIJ");
  expect(truncateMiddle("ABCDEFGH", 8)).toBe("ABCDEFGH");
  expect([0, 1, 1204].map((count) => selectionAnnouncement(count, "price drop"))).toEqual([
    "Selection cleared",
    "1 price drop selected",
    "1,204 price drops selected",
  ]);
});
