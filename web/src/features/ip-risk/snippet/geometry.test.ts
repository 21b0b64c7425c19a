/*
 * Checks the small event chart from its parts up to the finished geometry: step paths, the value
 * range, lines with strips and legend, merged bands with the caption, and axis labels. Most
 * geometry tests start from `createSnippet`, a 20-day window with one seller series, and override
 * what they need. With the default width, the plot runs from x = 38 to x = 350, so a day is 15.6
 * wide.
 */
import { expect, test } from "vitest";
import type { IpRiskSnippet, StepPoints } from "#core/api/records/ip-risk.ts";
import { DAY_MS } from "#shared/durations.ts";
import { buildSnippetGeometry } from "./geometry.ts";
import { snippetStepPath, snippetYRange } from "./step-path.ts";
import { snippetAxisValue, snippetCaption } from "./texts.ts";

/**
 * Days are counted from a local midnight, so the times in the expected captions don't depend on
 * the time zone of the machine.
 */
const toTimestamp = (day: number) => new Date(2024, 4, 1).getTime() + day * DAY_MS;
const toIsoTime = (day: number) => new Date(toTimestamp(day)).toISOString();
/**
 * Counts get millisecond times and other units get ISO strings, so both forms of time are covered.
 */
const createSeries = (key: string, unit: string, byDay: [number, number | null][]) => ({
  key,
  label: key,
  unit,
  points: byDay.map(([day, value]): StepPoints[number] => [
    unit === "count" ? toTimestamp(day) : toIsoTime(day),
    value,
  ]),
});
/**
 * The first reading is before the window, so a chart that ignored it would have no value until day
 * 10.
 */
const SELLERS = createSeries("third_party", "count", [
  [-1, 8],
  [10, 2],
]);
const createSnippet = (parts: Partial<IpRiskSnippet>): IpRiskSnippet => ({
  from: toIsoTime(0),
  to: toIsoTime(20),
  series: [SELLERS],
  markers: [],
  bands: [],
  folded: [],
  ...parts,
});

test.each<[string, [number, number | null][], string]>([
  [
    "starts with the value from before the window",
    [
      [-5, 1],
      [4, 3],
      [11, 9],
    ],
    "M0 1H4V3H10",
  ],
  [
    "draws the readings of a pixel column as one line",
    [
      [0, 5],
      [3.8, 4],
      [3.9, 9],
      [4, 1],
      [4.1, 7],
      [4.2, 6],
    ],
    "M0 5H4V4V1V9V6H10",
  ],
  [
    "stops in a gap",
    [
      [1, 2],
      [3, null],
      [4, null],
      [6, 5],
    ],
    "M1 2H3M6 5H10",
  ],
  ["is empty without values", [[0, null]], ""],
])("the path %s", (_, points, path) => {
  // With `Number` as both scales, the paths contain the plain input values. In the second case,
  // 3.8 to 4.2 all round to column 4, which keeps its first, lowest, highest and last value: 4, 1,
  // 9 and 6. In the third, the line runs up to the first null at 3 and starts again with a new `M`
  // at 6.
  expect(snippetStepPath(points, 0, 10, Number, Number)).toBe(path);
});

test("a spike is cut off, unless it is the flagged moment", () => {
  const values = [...Array.from({ length: 99 }, (_, i) => 2 + (i % 3)), 40];
  // The 40 is ignored for the range, which ends at about 4.64 instead of 43.2.
  expect(snippetYRange(values, "count")).toEqual({ lo: 0, hi: expect.closeTo(4.3 * 1.08), clipped: true });
  // Passing 40 as a value that has to stay visible turns the cutting off.
  expect(snippetYRange(values, "count", [40])).toEqual({ lo: 0, hi: 43.2, clipped: false });
  // A flat price gets room on both sides, so that its line is in the middle. Unlike a count, its
  // range doesn't start at 0.
  expect(snippetYRange([20, 20], "price")).toEqual({ lo: 18.84, hi: 21.16, clipped: false });
});

test("a price is drawn below the count on its own scale, and a flag is drawn as a strip", () => {
  const series = [
    createSeries("third_party", "count", [[0, 5]]),
    createSeries("sales_rank", "rank", [[0, 900]]),
    createSeries("buy_box_price", "price", [[0, 30]]),
    createSeries("amazon", "flag", [
      [-1, 1],
      [5, 0],
      [5.05, 1],
      [10, 0],
    ]),
  ];
  const { lines, yTicks, strips, legend, focus } = buildSnippetGeometry(
    createSnippet({ series, markers: [{ at: toIsoTime(20), label: "+2" }] }),
    toIsoTime(19),
  );
  // The sales rank isn't drawn.
  expect(lines.map(({ key, style }) => `${key} ${style}`)).toEqual([
    "buy_box_price context",
    "third_party primary",
  ]);
  expect(yTicks.map(({ label }) => label)).toEqual(["0", "3", "5"]);
  // One strip takes 10 from the height, so the plot ends at 146 and the strip starts 6 below it.
  // Its width of 156 is the 10 days up to the last 0; the short break at day 5 is too narrow to
  // split it.
  expect(strips).toMatchObject([{ y: 152, rects: [{ x: 38, w: 156 }] }]);
  expect(legend.map(({ label, note }) => note ?? label)).toEqual([
    "Third-party sellers",
    "own scale",
    "Amazon selling",
    "Flagged moment",
  ]);
  // The marker on day 20 wins over the event's own time on day 19. Its label "+2" is replaced.
  expect(focus).toMatchObject({ x: 350, anchor: "end", label: "flagged", at: toIsoTime(20) });
});

test("merges nearby bands, draws the two closest ones, and counts the rest in the caption", () => {
  const createBand = (kind: "stockout" | "gap", day: number) => ({
    kind,
    label: kind,
    from: toIsoTime(day),
    to: toIsoTime(day + 0.5),
  });
  const snippet = createSnippet({
    bands: [
      createBand("gap", 1),
      createBand("gap", 7),
      createBand("stockout", 12),
      createBand("stockout", 11),
      createBand("gap", 30),
    ],
    markers: [3, 4, 10].map((day) => ({ at: toIsoTime(day), label: "exit" })),
  });
  const geometry = buildSnippetGeometry(snippet, toIsoTime(10));
  // The stockouts are half a day apart and merge, the gaps are 5.5 days apart and don't. The gap
  // on day 1 is farthest from the focus and is left out, and the one on day 30 is outside the
  // window.
  expect(geometry.bands.map(({ label }) => label)).toEqual(["gap", "2 stockouts"]);
  const getCaption = (day: number) =>
    snippetCaption({ title: "", start: toIsoTime(day), snippet }, geometry).replaceAll("\u202f", " ");
  expect(getCaption(8)).toBe(
    "Third-party sellers 8 → 2 from May 9, 12:00 AM to the marked moment, May 11, 12:00 AM. Also in this window, not drawn: 2 other marked changes, 1 data gap.",
  );
  // Day -3 is before the window, so the caption mentions the earlier start instead of a range.
  expect(getCaption(-3)).toContain(
    "8 → 2 at the marked moment, May 11, 12:00 AM. The pattern began Apr 28, 12:00 AM; the chart shows its latest part.",
  );
});

test("a chart without observations is empty", () => {
  const series = [
    createSeries("third_party", "count", [[0, null]]),
    createSeries("amazon", "flag", [[0, 0]]),
  ];
  // Neither a null count nor a flag that stays 0 draws anything.
  expect(buildSnippetGeometry(createSnippet({ series }), null).isEmpty).toBe(true);
});

test.each([
  [1250, "price", "$1.3k"],
  [999.6, "price", "$1000"],
  [7.5, "price", "$7.50"],
  [123_456, "rank", "#123k"],
  [99_999, "rank", "#99,999"],
])("formats %d as a %s on the axis: %s", (value, unit, text) => {
  expect(snippetAxisValue(value, unit)).toBe(text);
});
