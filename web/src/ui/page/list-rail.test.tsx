/*
 * Checks how `EntriesAsReached` draws a long list in steps, with a fake `IntersectionObserver`
 * that the test triggers by hand.
 */
import { act, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { EntriesAsReached } from "./list-rail.tsx";

test("a long list grows until its end is out of reach, and has the chosen entry from the beginning", () => {
  let tell = (_: { isIntersecting: boolean }[]) => {};
  class Observer {
    constructor(told: typeof tell) {
      // Keeps the callback of the newest observer, so that the test can report an intersection
      // itself.
      tell = told;
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal("IntersectionObserver", Observer);
  const entries = [...Array(90).keys()];
  const list = (keep: number) => (
    <EntriesAsReached entries={entries} keep={keep}>
      {(entry) => <button key={entry} type="button" />}
    </EntriesAsReached>
  );
  const { rerender } = render(list(-1));
  const drawn = () => screen.getAllByRole("button").length;
  const counts = [drawn()];
  for (const isIntersecting of [true, true, false]) {
    act(() => tell([{ isIntersecting }]));
    counts.push(drawn());
  }
  // Each `true` adds 20 entries to the first 20, and `false` adds none.
  expect(counts).toEqual([20, 40, 60, 60]);
  // Index 80 is beyond the 60 drawn entries. Even 80 entries would end at index 79, so all 90 are
  // expected.
  rerender(list(80));
  expect(drawn()).toBe(90);
});
