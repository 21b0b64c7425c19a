/*
 * Tests how the source is chosen from the item counts and the URL, and how the lists of both
 * sources are sorted and grouped. The hook reads the query string, so it runs inside a
 * `MemoryRouter`.
 */
import { renderHook } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { expect, test } from "vitest";
import { groupListsByName, mergePlaneLists, type PlaneCount, useRecordPlane } from "./record-planes.ts";

// Only a count of 0 makes the page skip a source. A failed count (null) keeps Amazon selected and
// sets `failed`, and a source named in the URL is kept even if it's empty.
test.each<[PlaneCount, PlaneCount, string, object]>([
  [0, 3, "", { plane: "keepa", showSwitch: true, settled: true }],
  [0, 3, "?plane=amazon", { plane: "amazon", showSwitch: true }],
  [0, 0, "", { plane: "amazon", showSwitch: false, settled: true }],
  [null, 0, "", { plane: "amazon", showSwitch: true, failed: true }],
  [0, undefined, "", { plane: "amazon", showSwitch: false, settled: false }],
  [2, 0, "?plane=keepa", { plane: "keepa" }],
])("chooses the source for the counts %s and %s and the query %j", (amazon, keepa, search, expected) => {
  const { result } = renderHook(() => useRecordPlane({ amazon, keepa }), {
    wrapper: ({ children }) => <MemoryRouter initialEntries={[`/leads${search}`]}>{children}</MemoryRouter>,
  });
  // Compares only the fields listed in each row.
  expect(result.current).toMatchObject(expected);
});

test("sorts the rows of both sources together, with missing keys last", () => {
  // The two rows with 5 are a tie, which leaves Amazon first in both directions. The null row must
  // stay last in both too.
  const lists = { amazon: [{ at: 5 }, { at: null }], keepa: [{ at: 5 }, { at: 9 }] };
  const getOrder = (ascending?: boolean) =>
    mergePlaneLists(lists, (row) => row.at, ascending).map(({ at, plane }) => `${at} ${plane}`);
  expect(getOrder()).toEqual(["9 keepa", "5 amazon", "5 keepa", "null amazon"]);
  expect(getOrder(true)).toEqual(["5 amazon", "5 keepa", "9 keepa", "null amazon"]);
});

test("groups lists by name, with the spelling of the first one", () => {
  const groups = groupListsByName({
    amazon: [{ name: " Toys" }],
    keepa: [{ name: "toys" }, { name: "Art" }],
  });
  // Names are compared trimmed and in lowercase, but the group keeps " Toys" as written, and the
  // leading space sorts it before "Art".
  expect(groups.map(({ name, lists }) => [name, lists.map(({ plane }) => plane)])).toEqual([
    [" Toys", ["amazon", "keepa"]],
    ["Art", ["keepa"]],
  ]);
});
