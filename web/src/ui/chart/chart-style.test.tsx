/*
 * Checks the styles and small components that charts share: series styles, line colours around
 * zero, ids, the legend, the tooltip and the sparkline. The components are rendered, and the tests
 * read the resulting text, gradient stops or path.
 */
import { render, renderHook, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { ChartLegend } from "./chart-legend.tsx";
import { CHART_COLORS, chartSeriesStyle, useChartId, zeroSplitStroke } from "./chart-style.tsx";
import { ChartTip } from "./chart-tip.tsx";
import { Sparkline } from "./sparkline.tsx";

// After the first series, four styles repeat: index 5 looks like 1, 8 like 4, and 9 like 1 again.
test("makes only the first series thick, and repeats the styles of the others", () => {
  expect([0, 5, 8, 9].map((index) => chartSeriesStyle(index))).toEqual(
    [0, 1, 4, 1].map((index) => chartSeriesStyle(index)),
  );
  expect(chartSeriesStyle(4)).toMatchObject({ width: 1.25, dash: "7 3 1.5 3" });
});

// Zero belongs to either side, so a line that only touches it needs no gradient. Without any
// numbers, the positive colour is used.
test.each<[unknown[], string]>([
  [[5, 0, 2], CHART_COLORS.positive],
  [[-2, 0], CHART_COLORS.negative],
  [[0, 0], CHART_COLORS.positive],
  [["3", null], CHART_COLORS.positive],
])("uses a single color for a line through %j", (values, stroke) => {
  expect(zeroSplitStroke("split", values)).toEqual({ stroke, defs: null });
});

test("changes the color of a line where it crosses zero", () => {
  const { stroke, defs } = zeroSplitStroke("split", [3, Number.NaN, -1]);
  const { container } = render(<svg aria-hidden="true">{defs}</svg>);
  expect(stroke).toBe("url(#split)");
  // From 3 down to -1, zero lies 3/4 of the way. Two stops at the same offset make the colour
  // change abruptly instead of fading.
  expect([...container.querySelectorAll("stop")].map((stop) => stop.getAttribute("offset"))).toEqual([
    "0%",
    "75.00%",
    "75.00%",
    "100%",
  ]);
});

test("creates ids that are valid in SVG references", () => {
  const { result } = renderHook(() => useChartId("trend"));
  expect(result.current).toMatch(/^trend-[\w-]+$/);
});

test("shows a value in the legend even if it's empty", () => {
  render(<ChartLegend items={[{ label: "Sales" }, { label: "Fees", value: "" }]} />);
  const values = screen
    .getAllByRole("listitem")
    .map((item) => item.querySelector("[data-slot=legend-value]"));
  // The first entry has no value, so it has no value element at all. The second has an empty one.
  expect(values.map(Boolean)).toEqual([false, true]);
});

test("parses numbers in the tooltip, and labels missing values", () => {
  // The first entry has a numeric string and the row for the heading. The second has no name, so
  // `dataKey` becomes its label, and its null shows as "Unknown" without the formatter's text.
  const payload = [
    { name: "Profit", value: "12.5", payload: { n: 3 } },
    { dataKey: "fees", value: null },
  ];
  const createTip = (active: boolean) => (
    <ChartTip<{ n: number }>
      active={active}
      payload={payload}
      label="Mar 4"
      format={(value, name) => `${name} is ${value}`}
      renderHeading={(label, row) => `${label} (${row.n})`}
    />
  );
  const { container, rerender } = render(createTip(true));
  expect([...container.querySelectorAll("p")].map((line) => line.textContent)).toEqual([
    "Mar 4 (3)",
    "ProfitProfit is 12.5",
    "feesUnknown",
  ]);
  rerender(createTip(false));
  expect(container.innerHTML).toBe("");
});

const renderPath = (data: unknown[]) =>
  render(<Sparkline data={data} fill={false} />)
    .container.querySelector("path")
    ?.getAttribute("d");

// The lowest value is drawn at 30.5 and the highest at 1.5, because y grows downwards. Equal
// values lie halfway, at 16. A line needs two numbers, and the string "3" doesn't count.
test.each<[string, unknown[], string | undefined]>([
  ["two values", [1, 2], "M0.00,30.50 C16.67,25.67 83.33,6.33 100.00,1.50"],
  ["equal values", [5, 5], "M0.00,16.00 C16.67,16.00 83.33,16.00 100.00,16.00"],
  ["one value", [4], undefined],
  ["no numbers", [null, Number.NaN, "3"], undefined],
])("draws a sparkline of %s", (_, data, path) => {
  expect(renderPath(data)).toBe(path);
});

test("connects the values around a gap, and keeps the curve inside its box", () => {
  expect(renderPath([null, 1, 3, null, 2])).toBe(
    "M0.00,30.50 C5.56,25.67 16.67,3.92 33.33,1.50 C50.00,0.00 88.89,13.58 100.00,16.00",
  );
});
