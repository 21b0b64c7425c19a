/*
 * Checks the comparison from its smallest rule up to the full dialog: how a row's best value is
 * chosen, how a set of products gets one saved identity, and how the dialog first asks without
 * approval and then loads with it.
 */
import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { KeepaFinderResult } from "#core/api/records/keepa.ts";
import { openComponent } from "#testing/open-page.tsx";
import { keepaComparisonEntity } from "../rows/keepa-saved.ts";
import { findBestValue } from "./comparison.ts";
import { KeepaCompareDialog } from "./keepa-compare-dialog.tsx";

it.each([
  [[5000, 10_000], "low", 5000],
  [[0, 3, null], "low", 0],
  [[2, 7, 7], "high", 7],
  [[5000, 5000], "low", undefined],
  [[4, null, null], "low", undefined],
  [[1, 2], undefined, undefined],
] as const)("in %j, where %s is better, marks %s as the best value", (values, better, best) => {
  // Zero is a real value and null is not: `[0, 3, null]` marks 0, while `[4, null, null]` has a
  // single value left and marks nothing.
  expect(
    findBestValue(
      values.map((bsr) => ({ bsr })),
      { figure: "bsr", better },
    ),
  ).toBe(best);
});

it("saves the same products as the same item, in any order", () => {
  expect(keepaComparisonEntity(["B0BBB", "b0aaa"])).toMatchObject({
    entity_key: "B0AAA,B0BBB",
    label: "Comparison: B0AAA, B0BBB",
  });
});

it("asks before loading expensive histories, and loads both measures with one request", async () => {
  // The element receives this array while it is still empty. `beforeRender` pushes into the same
  // array, so replacing it would leave the dialog without products.
  const asins: string[] = [];
  const page = await openComponent(<KeepaCompareDialog asins={asins} onClose={() => {}} />, {
    async beforeRender({ callService }) {
      const found = await callService<KeepaFinderResult>("POST /keepa/finder/run", {
        selection: { monthlySold_gte: 50, perPage: 5 },
      });
      asins.push(...found.asins);
    },
  });
  await page.user.click(screen.getByText("Load (45 Keepa tokens)"));
  await page.waitUntilSettled();
  await page.user.click(screen.getByText("Lowest new price"));
  screen.getByText("Lowest new price history (3rd-party)");
  screen.getByLabelText(`Open ${asins[4]}`);
  // Switching the measure adds no third request.
  expect(page.getRequests("POST /keepa/compare").map(({ body }) => body)).toEqual([
    { asins, confirm: false },
    { asins, confirm: true },
  ]);
});
