/*
 * Walks through a three-row list with real key presses and records the label focused after each
 * one.
 */
import { render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test } from "vitest";
import { enableRowNavigation } from "./row-navigation.ts";

test("arrow keys move between the rows, and Tab leaves the list after the current row", async () => {
  render(
    <>
      <ul ref={enableRowNavigation}>
        {["A", "B", "C"].map((row) => (
          <li key={row}>
            <input aria-label={`Units ${row}`} />
            <input aria-label={`Date ${row}`} type="date" />
          </li>
        ))}
      </ul>
      <input aria-label="After" />
    </>,
  );
  await userEvent.click(screen.getByLabelText("Units A"));
  const reached = [];
  for (const key of ["{ArrowDown}", "{Tab}", "{ArrowDown}", "{Tab}"]) {
    await userEvent.keyboard(key);
    reached.push(document.activeElement?.getAttribute("aria-label"));
  }
  // The second ArrowDown stays on "Date B" because a date field uses the arrow keys itself. The
  // last Tab then skips row C.
  expect(reached).toEqual(["Units B", "Date B", "Date B", "After"]);
});
