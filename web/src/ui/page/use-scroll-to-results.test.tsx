/*
 * Checks that `useScrollToResults` scrolls only if the user neither types nor changes fields while
 * a search is running. The form starts the search and the "Answer" button ends it, which lets each
 * case act in between.
 */
import { render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { useScrollToResults } from "./use-scroll-to-results.ts";

function Search() {
  const [results, setResults] = useState<string>();
  const { resultsRef, expectResults } = useScrollToResults<HTMLDivElement>(results);
  return (
    <>
      <form
        onSubmit={(event) => {
          event.preventDefault();
          // Without this call there is no pending scroll, and the answer would never move the
          // page.
          expectResults({ isUserStarted: true });
        }}
      >
        <input aria-label="Price" />
        <input aria-label="Rank" />
        <button type="submit">Run</button>
      </form>
      <button type="button" onClick={() => setResults("12 products")}>
        Answer
      </button>
      <div ref={resultsRef}>{results}</div>
    </>
  );
}

// The keys after `{Enter}` are what the user does while waiting: another digit fires `input`, and
// Tab moves the focus to "Rank".
test.each([
  ["scrolls to the results if the user stays in the field", "5{Enter}", true],
  ["doesn't scroll if the user continues typing", "5{Enter}0", false],
  ["doesn't scroll if the user has moved to another field", "5{Enter}{Tab}", false],
])("%s", async (_, keys, shouldScroll) => {
  const user = userEvent.setup({ delay: null });
  render(<Search />);
  // The results are empty at this point, so they are found by their place after the button.
  const area = screen.getByText("Answer").nextElementSibling!;
  area.getBoundingClientRect = () => new DOMRect(0, innerHeight);
  area.scrollIntoView = vi.fn();
  await user.click(screen.getByLabelText("Price"));
  await user.keyboard(keys);
  // This click moves the focus as well, but to a button, which must not cancel the scroll.
  await user.click(screen.getByText("Answer"));
  await new Promise((done) => requestAnimationFrame(done));
  expect(area.scrollIntoView).toHaveBeenCalledTimes(shouldScroll ? 1 : 0);
});
