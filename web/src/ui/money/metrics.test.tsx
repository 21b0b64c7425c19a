/*
 * Pins the text, tone and structure that the money figures give for ordinary, zero, missing and
 * out-of-range values. Plain functions such as deltaTone and signTone are called directly, while
 * components are rendered and compared by their text content, roles or styles. Several cases exist
 * to keep a real 0 apart from a value that isn't known.
 */
import { render, screen } from "@testing-library/react";
import type { ReactNode } from "react";
import { MemoryRouter } from "react-router";
import { expect, test, vi } from "vitest";
import { ChangeBadge, deltaTone, formatDeltaPercent } from "./change.tsx";
import { signTone } from "./metric.tsx";
import { isMetricEmpty, MetricLine } from "./metric-line.tsx";
import { FactorScore, ScoreMeter } from "./score.tsx";
import { StatCard } from "./stat-card.tsx";

/**
 * Wraps the element in a router so that links inside it can render. textContent puts nothing
 * between elements, so a label and its value run together, as in "Sales$0.00".
 */
const renderText = (element: ReactNode) =>
  render(<MemoryRouter>{element}</MemoryRouter>).container.textContent;

// Without a number of decimals, one is used: 12.34 becomes "+12.3%". The sign follows the original
// number rather than the rounded one, so -0.04 keeps its minus, while an exact 0 has no sign.
test.each([
  [12.34, undefined, "+12.3%"],
  [-0.04, undefined, "−0.0%"],
  [0, undefined, "0.0%"],
  [3, 0, "+3%"],
  [Number.NaN, undefined, null],
])("formats a change of %d", (delta, decimals, text) => {
  expect(formatDeltaPercent(delta, decimals)).toBe(text);
});

test("a decrease can be good", () => {
  // The second argument swaps good and bad, as costs need: -3 turns from negative to positive.
  // Zero stays neutral either way.
  expect([deltaTone(-3), deltaTone(-3, true), deltaTone(3, true), deltaTone(0, true)]).toEqual([
    "negative",
    "positive",
    "negative",
    "neutral",
  ]);
});

// The badge writes a plain hyphen for a decrease, whereas formatDeltaPercent writes the longer
// "−". Without a change there is no direction, so the arrow is left out.
test.each([
  [-2.5, "-2.5%", true],
  [2, "+2.0%", true],
  [0, "0.0%", false],
])("shows a badge for a change of %d", (change, text, hasArrow) => {
  const { container } = render(<ChangeBadge change={change} />);
  expect(container.textContent).toBe(text);
  expect(container.querySelector("svg") !== null).toBe(hasArrow);
});

// Signs, currency symbols and units around a zero don't matter, but a text without digits, such as
// "N/A", isn't a zero.
test.each([
  ...["$ 0.00", "0%", "+0.0k", "0 units", "", null, 0].map((value) => [value, true] as const),
  ...["N/A", "0.5", "−$0", "$10"].map((value) => [value, false] as const),
])("%j counts as zero: %s", (value, isEmpty) => {
  expect(isMetricEmpty({ value })).toBe(isEmpty);
});

// Only text that reads as a plain number gets a tone. Surrounding spaces are accepted, but a
// typographic minus or a thousands separator leaves the tone neutral.
test.each([
  [" 12 ", "positive"],
  ["-5", "negative"],
  ["−5", "neutral"],
  ["1,234", "neutral"],
  [0, "neutral"],
])("the tone of %j", (value, tone) => {
  expect(signTone(value)).toBe(tone);
});

test("replaces figures that are all zero with a sentence, if there is one", () => {
  const items = [{ label: "Sales", value: "$0.00" }];
  expect(renderText(<MetricLine label="Figures" items={items} emptySentence="No sales yet." />)).toBe(
    "No sales yet. ",
  );
  expect(renderText(<MetricLine label="Figures" items={items} />)).toBe("Sales$0.00");
});

test("figures can be links or buttons", () => {
  const onSelect = vi.fn();
  const items = [
    { label: "Sales", value: "$5", href: "/sales" },
    { label: "Fees", value: "$2", onSelect, active: true },
  ];
  render(
    <MemoryRouter>
      <MetricLine label="Figures" items={items} />
    </MemoryRouter>,
  );
  // The accessible name joins label and value with a colon, although the visible text has none.
  expect(screen.getByRole("link", { name: "Sales: $5" }).getAttribute("href")).toBe("/sales");
  // The query matches only a pressed button, so it also checks that active reaches the button's
  // pressed state.
  screen.getByRole("button", { name: "Fees: $2", pressed: true }).click();
  expect(onSelect).toHaveBeenCalledOnce();
});

test("0 is a known value, and a change of 0 is shown", () => {
  expect(renderText(<StatCard label="Units" value={0} />)).toBe("Units0");
  // The missing value and the zero change are judged separately: the one reads "Unknown" while the
  // other still shows "0.0%".
  expect(renderText(<StatCard label="Units" value="" delta={0} />)).toBe("UnitsUnknown0.0%");
});

// Scores run from 0 to 10, so 6.5 fills 65%. The width is clamped, which gives 12 a full bar and
// -1 an empty one. Inverting changes the color but not the width.
test.each([
  [7, false, "70%", "positive"],
  [7, true, "70%", "negative"],
  [6.5, false, "65%", "positive"],
  [3.5, false, "35%", "warning"],
  [12, false, "100%", "positive"],
  [-1, false, "0%", "negative"],
])("a score of %d, inverted: %s", (score, invert, width, color) => {
  render(<ScoreMeter score={score} invert={invert} />);
  const fill = screen.getByRole("meter", { name: "Score" }).firstElementChild as HTMLElement;
  expect([fill.style.width, fill.className.includes(color)]).toEqual([width, true]);
});

test("a factor without data doesn't count toward the score", () => {
  // Shares are fractions: a coverage of 0.666 shows as 67%, and a weight of 0.1 as 10%.
  const factor = { key: "a", label: "Demand", score: null, explanation: "Sales", value: null, weight: 0.1 };
  const text = renderText(<FactorScore score={{ score: null, coverage: 0.666, factors: [factor] }} />);
  expect(text).toContain("Unknown67% of factors had data");
  expect(text).toContain("UnknownNo data yet, so it doesn't count toward the score.missing · weight 10%");
});
