/*
 * Checks the sellers' text formatting, opportunity level, brand export and small display parts
 * with literal inputs and expected output. The formatting tests call plain functions, while the
 * last two render a component and read the DOM, because a failed image and a hidden note only show
 * up there. The recurring edge is zero, which has to stay a real value, apart from blank or
 * unreadable input.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { buildBrandsCsv } from "./brands-csv.ts";
import {
  formatDollarsOr,
  formatMoneyOrUnknown,
  formatPercentOrUnknown,
  formatRankOrUnknown,
  productImageUrl,
} from "./entity-format.ts";
import { EntityStat, EntityThumb } from "./entity-parts.tsx";
import { opportunityLevel } from "./opportunity.ts";

test("shows zero as a value, and formats amounts with or without grouping", () => {
  const values = [1234.5, 0, "", "n/a"];
  expect(values.map((value) => formatMoneyOrUnknown(value))).toEqual([
    "$1,234.50",
    "$0.00",
    "Unknown",
    "Unknown",
  ]);
  expect(values.map((value) => formatDollarsOr(value))).toEqual(["$1234.50", "$0.00", "—", "—"]);
  // With the default of 0 digits, 12.5 is rounded up to 13%.
  expect([formatPercentOrUnknown(12.5), formatRankOrUnknown(0), formatRankOrUnknown(null)]).toEqual([
    "13%",
    "#0",
    "Unknown",
  ]);
});

// 6.46 would read as 6.5 after rounding to one decimal, yet it stays a level lower.
test("the level depends on the exact score", () => {
  expect([6.5, 6.46, 3.5, 0, null].map(opportunityLevel)).toEqual([
    "up",
    "caution",
    "caution",
    "down",
    "unknown",
  ]);
});

test("accepts an image ID or a URL", () => {
  expect(["41x.jpg", "data:image/png,x", ""].map(productImageUrl)).toEqual([
    "https://m.media-amazon.com/images/I/41x.jpg",
    "data:image/png,x",
    undefined,
  ]);
});

test("the brands file has a title, headers and 16 cells per brand", () => {
  // The skipped second element is the header line.
  const [title, , row, ...rest] = buildBrandsCsv([{ brand: "=Acme", products: 0 }], "Seen, so far").split(
    "\n",
  );
  // The title is quoted because it contains a comma. The row has 3 + 12 commas, which makes 16
  // cells, and the empty `rest` rules out a trailing line.
  expect([title, row, rest]).toEqual(['"Seen, so far"', `'=Acme,,,0${",".repeat(12)}`, []]);
});

test("shows a letter if an image can't be loaded, and still tries the next image", () => {
  const { container, rerender } = render(<EntityThumb src="data:,a" alt="acme" />);
  fireEvent.error(container.querySelector("img")!);
  expect(container.textContent).toBe("A");
  // The failure is remembered per `src`, so a new address gets its own attempt.
  rerender(<EntityThumb src="data:,b" alt="acme" />);
  expect(container.querySelector("img")).not.toBeNull();
});

test("a figure only shows its note if the value is known", () => {
  render(
    <>
      <EntityStat label="Offers" value={0} note="of today" />
      <EntityStat label="Rank" value="Unknown" note="of yesterday" />
    </>,
  );
  // 0 keeps its note, while "Unknown" drops it.
  expect(screen.getAllByRole("definition").map((cell) => cell.textContent)).toEqual([
    "0",
    "of today",
    "Unknown",
  ]);
});
