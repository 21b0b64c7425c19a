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

const LINES = [
  { name: "salesrank", series: SERIES.SALES, color: "#6aa77f" },
  { name: "amazon", series: SERIES.AMAZON, color: "#e08a1e" },
  { name: "new", series: SERIES.NEW, color: "#8a8fd6" },
  { name: "buybox", series: SERIES.BUY_BOX_SHIPPING, color: "#d6409f" },
] as const;

const MARGIN = { left: 52, right: 44, top: 28, bottom: 22 };

const renderText = (x: number, y: number, content: string | null, anchor = "start", color = "#667") =>
  `<text x="${x}" y="${y}" text-anchor="${anchor}" fill="${color}">${content}</text>`;

/** Prices use the left axis, and the sales rank uses the right one. */
function renderGraph(
  days: readonly Day[],
  { width, height, ...shownLines }: z.output<typeof graphSchema>,
): string {
  const lines = LINES.filter(({ name }) => shownLines[name]);
  const [right, bottom] = [width - MARGIN.right, height - MARGIN.bottom];
  const [firstDay = 0, lastDay = 0] = [days[0]?.dayNumber, days.at(-1)?.dayNumber];
  const createScale = (unit: Series["unit"]) => {
    const values = lines.flatMap(({ series }) => (series.unit === unit ? getSeriesValues(series, days) : []));
    const [low, high] = values.length > 0 ? [0.95 * Math.min(...values), 1.05 * Math.max(...values)] : [0, 1];
    return {
      getValue: (share: number) => low + share * (high - low),
      getShare: (value: number) => (value - low) / (high - low),
    };
  };
  const [priceScale, rankScale] = [createScale("dollars"), createScale("rank")];
  const getX = (day: Day) =>
    (MARGIN.left + ((right - MARGIN.left) * (day.dayNumber - firstDay)) / (lastDay - firstDay || 1)).toFixed(
      1,
    );
  const getY = (share: number) => Math.round(bottom - share * (bottom - MARGIN.top));

  const gridLines = [0, 0.5, 1].flatMap((share) => [
    `<path d="M${MARGIN.left} ${getY(share)}H${right}" stroke="#e6e7eb"/>`,
    renderText(MARGIN.left - 6, getY(share) + 4, formatCurrency(priceScale.getValue(share)), "end"),
    shownLines.salesrank
      ? renderText(right + 6, getY(share) + 4, formatCompact(Math.round(rankScale.getValue(share))))
      : "",
  ]);
  const paths = lines.flatMap(({ series, color }, index) => {
    const scale = series.unit === "rank" ? rankScale : priceScale;
    const values = days.map(series.getValue);
    const pathSteps = values.map((value, i) => {
      if (value === null) return "";
      const lineY = getY(scale.getShare(value));
      return typeof values[i - 1] === "number"
        ? `H${getX(days[i]!)}V${lineY}`
        : `M${getX(days[i]!)} ${lineY}`;
    });
    return [
      `<path d="${pathSteps.join("")}" fill="none" stroke="${color}" stroke-width="1.4"/>`,
      renderText(
        MARGIN.left + ((right - MARGIN.left) * index) / lines.length,
        16,
        series.label,
        "start",
        color,
      ),
    ];
  });
  const formatDayNumber = (day: number) => formatDay(toIsoDate(day * DAY));
  const dateLabels =
    renderText(MARGIN.left, height - 6, formatDayNumber(firstDay)) +
    renderText(right, height - 6, formatDayNumber(lastDay), "end");
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="sans-serif" font-size="11"><rect width="100%" height="100%" fill="#fff"/>${[...gridLines, ...paths, dateLabels].join("")}</svg>`;
}

export const graphRoutes = [
  get("/keepa/products/:asin/graph", KEEPA_ACCESS, (context) => {
    const product = requireFound(
      context.world.findProduct(context.params.asin.toUpperCase()),
      "Keepa doesn't know this product.",
    );
    const query = context.parseQuery(graphSchema);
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
