/*
 * Tests the accessible descriptions that `ExplainText` produces, and also how `LevelMeter` and
 * `toneOf` treat unusual input. `getDescription` resolves the ids in `aria-describedby` to their
 * text, so the tests don't depend on generated ids.
 */
import { render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import type { ComponentProps } from "react";
import { expect, test } from "vitest";
import { LevelMeter } from "../display/level-meter.tsx";
import { toneOf } from "../display/tone.tsx";
import { ExplainText } from "./explain.tsx";

/**
 * An id without an element becomes an empty piece in the joined text. "Own" plus a missing element
 * gives "Own " with a trailing space, which fails an exact comparison.
 */
const getDescription = (element: Element) =>
  (element.getAttribute("aria-describedby") ?? "")
    .split(" ")
    .map((id) => document.getElementById(id)?.textContent)
    .join(" ");

test("text with an explanation can get the focus, and has only one description", async () => {
  render(<ExplainText why="Without returns">Net sales</ExplainText>);
  const text = document.querySelector<HTMLElement>("[data-slot=explain-text]")!;
  expect(text.tabIndex).toBe(0);
  expect(getDescription(text)).toBe("Without returns");
  // Focus opens the tooltip. If its description were added to the existing one, the result would
  // be "Without returns Without returns".
  await userEvent.tab();
  await screen.findByRole("tooltip");
  expect(getDescription(text)).toBe("Without returns");
});

test("a control keeps its own description next to the explanation", () => {
  render(
    <>
      <p id="own">Own</p>
      <ExplainText asChild why="Without returns">
        <button type="button" aria-describedby="own">
          Net sales
        </button>
      </ExplainText>
    </>,
  );
  expect(getDescription(screen.getByRole("button"))).toBe("Own Without returns");
});

test("without an explanation, only shows the text", () => {
  const { container } = render(<ExplainText why="">Net sales</ExplainText>);
  expect(container.innerHTML).toBe("Net sales");
});

// The columns are the props, the number of filled segments and the accessible name. Levels stay
// between 0 and the maximum, so 7 fills 3 segments and -1 fills none. A level of 2.5 counts as 3.
test.each<[Partial<ComponentProps<typeof LevelMeter>>, number, string]>([
  [{ level: 2.5 }, 3, "Demand: 3 of 3"],
  [{ level: 7 }, 3, "Demand: 3 of 3"],
  [{ level: -1 }, 0, "Demand: 0 of 3"],
  [{ level: 4, max: 5 }, 4, "Demand: 4 of 5"],
  [{ level: Number.NaN, tone: "pass" }, 0, "Demand: Unknown"],
  [{ level: 2, text: <b>Medium</b> }, 2, "Demand: 2 of 3"],
])("a meter of %j", (props, filled, name) => {
  render(<LevelMeter label="Demand" {...props} />);
  const meter = screen.getByRole("img", { name });
  expect(meter.querySelectorAll("[data-filled=true]")).toHaveLength(filled);
  expect(meter.children).toHaveLength(props.max ?? 3);
});

// A missing signal is neutral, and "fail" keeps its own name as its tone.
test.each([
  ["positive", "pass"],
  ["idle", "unknown"],
  [undefined, "neutral"],
  ["fail", "fail"],
])("%s has the tone %s", (signal, tone) => {
  expect(toneOf(signal)).toBe(tone);
});
