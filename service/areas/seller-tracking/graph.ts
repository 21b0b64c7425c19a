/*
 * Draws a product's price and sales rank history as an SVG and serves it as a file. The route
 * finds the product, parses the query and spends the tokens before it renders anything.
 * `renderGraph` builds one scale for dollars and one for ranks from the lines that are shown. A
 * scale turns a value into a share of the plot's height and `getY` turns that share into pixels,
 * so the grid, labels and lines agree.
 */
import { z } from "zod";
import { type Day, getLastDays } from "#service/areas/keepa/days.ts";
import { KEEPA_ACCESS } from "#service/areas/keepa/reads.ts";
import { getSeriesValues, SERIES, type Series } from "#service/areas/keepa/series.ts";
import { DAY, toIsoDate } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { createFileResponse } from "#service/kernel/files.ts";
import { createPageSizeSchema } from "#service/kernel/lists.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { get } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { formatCompact, formatCurrency, formatDay } from "#shared/format.ts";

const graphSchema = z.object({
  days: createPageSizeSchema(730, 90),
  width: z.coerce.number().int().min(200).max(2000).default(480),
  height: z.coerce.number().int().min(120).max(1000).default(220),
  amazon: flag,
  new: flag,
  buybox: flag,
  salesrank: flag,
  confirm: flag,
});

/**
 * Each name must match a flag in `graphSchema`, because `renderGraph` uses it to look up whether
 * the line is shown. Later entries are drawn on top of earlier ones.
 */
const LINES = [
  { name: "salesrank", series: SERIES.SALES, color: "#6aa77f" },
  { name: "amazon", series: SERIES.AMAZON, color: "#e08a1e" },
  { name: "new", series: SERIES.NEW, color: "#8a8fd6" },
  { name: "buybox", series: SERIES.BUY_BOX_SHIPPING, color: "#d6409f" },
] as const;

/**
 * At the default size of 480 by 220, the plot spans 52 to 436 across and 28 to 198 down.
 */
const MARGIN = { left: 52, right: 44, top: 28, bottom: 22 };

/**
 * The content goes into the markup as it is, so pass text that is already valid there.
 */
const renderText = (x: number, y: number, content: string | null, anchor = "start", color = "#667") =>
  `<text x="${x}" y="${y}" text-anchor="${anchor}" fill="${color}">${content}</text>`;

/** Converts between values and their height in the graph, from 0 at the bottom to 1 at the top. */
function createScale(series: readonly Series[], unit: Series["unit"], days: readonly Day[]) {
  const values = series.filter((it) => it.unit === unit).flatMap((it) => getSeriesValues(it, days));
  // Leaves 5% of room at each end: values from 20 to 40 give a scale from 19 to 42. Without values
  // the scale runs from 0 to 1, because `Math.min` of nothing is Infinity.
  const low = values.length > 0 ? 0.95 * Math.min(...values) : 0;
  const high = values.length > 0 ? 1.05 * Math.max(...values) : 1;
  return {
    // The two functions are inverses. On a scale from 19 to 42, height 0.5 is 30.5, and 30.5 is
    // height 0.5. The grid labels use the first and the lines the second.
    getValue: (height: number) => low + height * (high - low),
    getHeight: (value: number) => (value - low) / (high - low),
  };
}

/** Returns a line that changes in steps, with gaps where values are missing. */
function createPath(
  values: readonly (number | null)[],
  getX: (index: number) => string,
  getY: (value: number) => number,
): string {
  let path = "";
  let hasPrevious = false;
  for (const [index, value] of values.entries()) {
    // Moves across before moving up or down, so a value holds until the day it changes. For 10,
    // 12, null, 9 the path starts at the first day, steps to the second, and starts again at the
    // fourth.
    if (value !== null)
      path += hasPrevious ? `H${getX(index)}V${getY(value)}` : `M${getX(index)} ${getY(value)}`;
    hasPrevious = value !== null;
  }
  return path;
}

/** Prices use the left axis, and the sales rank uses the right one. */
function renderGraph(
  days: readonly Day[],
  { width, height, ...shownLines }: z.output<typeof graphSchema>,
): string {
  const lines = LINES.filter(({ name }) => shownLines[name]);
  const shownSeries = lines.map(({ series }) => series);
  const priceScale = createScale(shownSeries, "dollars", days);
  const rankScale = createScale(shownSeries, "rank", days);

  const right = width - MARGIN.right;
  const bottom = height - MARGIN.bottom;
  const firstDay = days[0]?.dayNumber ?? 0;
  const lastDay = days.at(-1)?.dayNumber ?? 0;
  const getX = (day: Day) => {
    const dayOffset = day.dayNumber - firstDay;
    // With a single day the range is zero, so divide by 1 instead, which puts that day at the left
    // margin.
    return (MARGIN.left + ((right - MARGIN.left) * dayOffset) / (lastDay - firstDay || 1)).toFixed(1);
  };
  // SVG coordinates grow downwards, so a share of 0 is at the bottom. At the default height,
  // shares 0, 0.5 and 1 give 198, 113 and 28.
  const getY = (share: number) => Math.round(bottom - share * (bottom - MARGIN.top));

  const renderGridLine = (share: number) => {
    const y = getY(share);
    const price = formatCurrency(priceScale.getValue(share));
    const rank = formatCompact(Math.round(rankScale.getValue(share)));
    return [
      `<path d="M${MARGIN.left} ${y}H${right}" stroke="#e6e7eb"/>`,
      renderText(MARGIN.left - 6, y + 4, price, "end"),
      shownLines.salesrank ? renderText(right + 6, y + 4, rank) : "",
    ].join("");
  };
  const renderLine = ({ series, color }: (typeof LINES)[number], index: number) => {
    const scale = series.unit === "rank" ? rankScale : priceScale;
    const path = createPath(
      days.map(series.getValue),
      (i) => getX(days[i]!),
      (value) => getY(scale.getHeight(value)),
    );
    // Spreads the labels evenly above the plot. At the default width, two lines have theirs at 52
    // and 244.
    const labelX = MARGIN.left + ((right - MARGIN.left) * index) / lines.length;
    return [
      `<path d="${path}" fill="none" stroke="${color}" stroke-width="1.4"/>`,
      renderText(labelX, 16, series.label, "start", color),
    ].join("");
  };
  // `dayNumber` counts whole days, so multiplying by `DAY` gives a time that `toIsoDate` can
  // format.
  const formatDayNumber = (day: number) => formatDay(toIsoDate(day * DAY));
  const content = [
    ...[0, 0.5, 1].map(renderGridLine),
    ...lines.map(renderLine),
    renderText(MARGIN.left, height - 6, formatDayNumber(firstDay)),
    renderText(right, height - 6, formatDayNumber(lastDay), "end"),
  ].join("");
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="sans-serif" font-size="11"><rect width="100%" height="100%" fill="#fff"/>${content}</svg>`;
}

export const graphRoutes = [
  get("/keepa/products/:asin/graph", KEEPA_ACCESS, (context) => {
    const product = requireFound(
      context.world.findProduct(context.params.asin.toUpperCase()),
      "Keepa doesn't know this product.",
    );
    // Parsing comes before the spending, so an invalid query costs no tokens.
    const query = context.parseQuery(graphSchema);
    // The key has a prefix, so it differs from the plain ASIN in a details read. It leaves out the
    // size, period and chosen lines, so all variants of a product's graph share one key.
    spendTokens(context, {
      isConfirmed: query.confirm,
      reads: [
        {
          kind: "product",
          keys: [`graph ${product.asin}`],
          purpose: "product_graph",
          cacheMs: DAY,
        },
      ],
    });
    return createFileResponse(
      `${product.asin}.svg`,
      renderGraph(getLastDays(context, product, query.days), query),
      "image/svg+xml",
    );
  }),
];
