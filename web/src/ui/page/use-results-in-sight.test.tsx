/*
 * Checks that results scroll into view only if the user leaves the fields alone between starting a
 * search and getting its answer. Submitting the form starts the search, and a separate button
 * delivers the answer, so each case can put its keystrokes in between.
 */
import { render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { useResultsInSight } from "./use-results-in-sight.ts";

function Search() {
  const [answer, setAnswer] = useState<string>();
  // Inside this component, `expect` is the hook's function and hides the one from Vitest.
  const { area, expect } = useResultsInSight<HTMLDivElement>(answer);
  return (
    <>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          expect(true);
        }}
      >
        <input aria-label="Price" />
        <input aria-label="Rank" />
        <button type="submit">Run</button>
      </form>
      <button type="button" onClick={() => setAnswer("12 products")}>
        Answer
      </button>
      <div ref={area}>{answer}</div>
    </>
  );
}

// Enter submits the form from a field. Because there are two text fields, this needs the submit
// button.
test.each([
  ["scrolls to the results if the user stays in the field", "5{Enter}", true],
  ["doesn't scroll if the user continues typing", "5{Enter}0", false],
  ["doesn't scroll if the user has moved to another field", "5{Enter}{Tab}", false],
])("%s", async (_, keys, comesUp) => {
  const user = userEvent.setup({ delay: null });
  render(<Search />);
  const area = screen.getByText("Answer").nextElementSibling!;
  // Puts the top of the results at the window's bottom edge, which is beyond the 0.55 limit, so
  // position never prevents the scroll.
  area.getBoundingClientRect = () => new DOMRect(0, innerHeight);
  area.scrollIntoView = vi.fn();
  await user.click(screen.getByLabelText("Price"));
  await user.keyboard(keys);
  await user.click(screen.getByText("Answer"));
  // Waits one frame, so that a scroll delayed until the next frame is counted too.
  await new Promise((done) => requestAnimationFrame(done));
  expect(area.scrollIntoView).toHaveBeenCalledTimes(comesUp ? 1 : 0);
});
