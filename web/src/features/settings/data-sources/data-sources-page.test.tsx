/*
 * Tests the data sources page through its controls, and calls `dataSourcePlane` and
 * `freshnessText` directly for their edge cases.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";
import { dataSourcePlane, freshnessText } from "./data-sources.ts";

test("a search opens the groups with matches and keeps the selection, and clearing it restores the open groups", async () => {
  const { main, user } = await openPage("/settings/data-sources");
  // A closed group renders no table, so the table labels on screen name the open groups.
  const open = () => main.queryAllByRole("table").map((table) => table.getAttribute("aria-label"));
  expect(open()).toEqual(["Product research"]);
  await user.click(main.getByRole("button", { name: /^Show authorization.* for Sales rank$/ }));
  await user.click(main.getByRole("button", { name: /^Product research/ }));
  await user.click(main.getByRole("button", { name: /^Inventory/ }));

  await user.type(main.getByLabelText("Search data sources"), "BESTSELLERS");
  expect(open()).toEqual(["Keepa analysis"]);
  // The group of the selected row isn't open now, yet its details are still shown.
  screen.getByRole("heading", { name: "Sales rank" });
  await user.click(main.getByRole("button", { name: "Unavailable" }));
  await user.click(main.getByRole("button", { name: "Show every source" }));
  // Product research was closed and Inventory opened before the search, and that state has to
  // return.
  expect(open()).toEqual(["Inventory"]);
});

// Keepa wins when both are named, and `unavailable` overrides the source. "Amazon Advertising"
// doesn't contain "amazon ads", so it gives null.
test.each([
  ["estimate", "Keepa and SP-API", "keepa"],
  ["actual", "Amazon Ads", "amazon"],
  ["actual", "Amazon Advertising", null],
  ["unavailable", "Keepa", null],
])("data of the class %s from %s belongs to %s", (klass, source, plane) =>
  expect(dataSourcePlane({ klass, source })).toBe(plane),
);

test("treats a single dash as no date", () => {
  expect([null, " — ", "--"].map(freshnessText)).toEqual([
    "Nothing recorded yet",
    "Nothing recorded yet",
    "--",
  ]);
});
