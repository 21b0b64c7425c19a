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

test("zero is a figure, and the two forms of money stay apart", () => {
  const values = [1234.5, 0, "", "n/a"];
  expect(values.map((value) => formatMoneyOrUnknown(value))).toEqual([
    "$1,234.50",
    "$0.00",
    "Unknown",
    "Unknown",
  ]);
  expect(values.map((value) => formatDollarsOr(value))).toEqual(["$1234.50", "$0.00", "—", "—"]);
  expect([formatPercentOrUnknown(12.5), formatRankOrUnknown(0), formatRankOrUnknown(null)]).toEqual([
    "13%",
    "#0",
    "Unknown",
  ]);
});

test("the level follows the raw score", () => {
  expect([6.5, 6.46, 3.5, 0, null].map(opportunityLevel)).toEqual([
    "up",
    "caution",
    "caution",
    "down",
    "unknown",
  ]);
});

test("a picture is named by its id or its address", () => {
  expect(["41x.jpg", "data:image/png,x", ""].map(productImageUrl)).toEqual([
    "https://m.media-amazon.com/images/I/41x.jpg",
    "data:image/png,x",
    undefined,
  ]);
});

test("the brands' file has a title, the headers and sixteen cells a brand", () => {
  const [title, , row, ...rest] = buildBrandsCsv([{ brand: "=Acme", products: 0 }], "Seen, so far").split(
    "\n",
  );
  expect([title, row, rest]).toEqual(['"Seen, so far"', `'=Acme,,,0${",".repeat(12)}`, []]);
});

test("a picture that fails gives way to the letter, and the next one is tried", () => {
  const { container, rerender } = render(<EntityThumb src="data:,a" alt="acme" />);
  fireEvent.error(container.querySelector("img")!);
  expect(container.textContent).toBe("A");
  rerender(<EntityThumb src="data:,b" alt="acme" />);
  expect(container.querySelector("img")).not.toBeNull();
});

test("a stat has its note only beside a known value", () => {
  render(
    <>
      <EntityStat label="Offers" value={0} note="of today" />
      <EntityStat label="Rank" value="Unknown" note="of yesterday" />
    </>,
  );
  expect(screen.getAllByRole("definition").map((cell) => cell.textContent)).toEqual([
    "0",
    "of today",
    "Unknown",
  ]);
});
