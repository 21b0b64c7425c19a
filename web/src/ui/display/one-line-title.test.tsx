/*
 * Checks where a title is split, and that its two parts add up to the whole title.
 */
import { render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { OneLineTitle } from "./one-line-title.tsx";

// " Inch, Mustard" would contain a comma, so only " Mustard" is split off. "(Pack of 2)" has
// exactly the 11 characters allowed.
test.each([
  ["Cast Iron Skillet, 10.25 Inch, Mustard", " Mustard"],
  ["Trail Running Shoes, Black and Dark Green", " Dark Green"],
  ["Bread Maker (Pack of 2)", " (Pack of 2)"],
  ["B0SB000001", null],
])("keeps the last words of %s visible, and the title in a single text", (title, end) => {
  render(<OneLineTitle>{title}</OneLineTitle>);
  screen.getByText(title);
  const { dataset } = screen.getByTitle(title);
  expect(dataset.end ?? null).toBe(end);
  expect(`${dataset.start}${end ?? ""}`).toBe(title);
});
