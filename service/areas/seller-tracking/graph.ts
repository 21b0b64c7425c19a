import { z } from "zod";
import { type Day, lastDays } from "#service/areas/keepa/days.ts";
import { KEEPA_READ } from "#service/areas/keepa/reads.ts";
import { SERIES, type Series, valuesOf } from "#service/areas/keepa/series.ts";
import { DAY, isoDate } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { file } from "#service/kernel/files.ts";
import { pageSize } from "#service/kernel/lists.ts";
import { found } from "#service/kernel/refusal.ts";
import { get } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { formatCompact, formatCurrency, formatDay } from "#shared/format.ts";

const graphQuery = z.object({
  days: pageSize(730, 90),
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

const EDGE = { left: 52, right: 44, top: 28, bottom: 22 };

const text = (x: number, y: number, words: string | null, anchor = "start", color = "#667") =>
  `<text x="${x}" y="${y}" text-anchor="${anchor}" fill="${color}">${words}</text>`;

/** Prices use the left axis, and the sales rank uses the right one. */
function draw(days: readonly Day[], { width, height, ...wanted }: z.output<typeof graphQuery>): string {
  const lines = LINES.filter(({ name }) => wanted[name]);
  const [right, bottom] = [width - EDGE.right, height - EDGE.bottom];
  const [first = 0, last = 0] = [days[0]?.number, days.at(-1)?.number];
  const rangeOf = (unit: Series["unit"]) => {
    const values = lines.flatMap(({ series }) => (series.unit === unit ? valuesOf(series, days) : []));
    const [low, high] = values.length > 0 ? [0.95 * Math.min(...values), 1.05 * Math.max(...values)] : [0, 1];
    return {
      at: (share: number) => low + share * (high - low),
      shareOf: (value: number) => (value - low) / (high - low),
    };
  };
  const [prices, ranks] = [rangeOf("dollars"), rangeOf("rank")];
  const x = (day: Day) =>
    (EDGE.left + ((right - EDGE.left) * (day.number - first)) / (last - first || 1)).toFixed(1);
  const y = (share: number) => Math.round(bottom - share * (bottom - EDGE.top));

  const grid = [0, 0.5, 1].flatMap((share) => [
    `<path d="M${EDGE.left} ${y(share)}H${right}" stroke="#e6e7eb"/>`,
    text(EDGE.left - 6, y(share) + 4, formatCurrency(prices.at(share)), "end"),
    wanted.salesrank ? text(right + 6, y(share) + 4, formatCompact(Math.round(ranks.at(share)))) : "",
  ]);
  const paths = lines.flatMap(({ series, color }, place) => {
    const range = series.unit === "rank" ? ranks : prices;
    const values = days.map(series.on);
    const steps = values.map((value, i) => {
      if (value === null) return "";
      const height = y(range.shareOf(value));
      return typeof values[i - 1] === "number" ? `H${x(days[i]!)}V${height}` : `M${x(days[i]!)} ${height}`;
    });
    return [
      `<path d="${steps.join("")}" fill="none" stroke="${color}" stroke-width="1.4"/>`,
      text(EDGE.left + ((right - EDGE.left) * place) / lines.length, 16, series.label, "start", color),
    ];
  });
  const dateOf = (day: number) => formatDay(isoDate(day * DAY));
  const dates = text(EDGE.left, height - 6, dateOf(first)) + text(right, height - 6, dateOf(last), "end");
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}" font-family="sans-serif" font-size="11"><rect width="100%" height="100%" fill="#fff"/>${[...grid, ...paths, dates].join("")}</svg>`;
}

export const graphRoutes = [
  get("/keepa/products/:asin/graph", KEEPA_READ, (member) => {
    const product = found(
      member.world.product(member.params.asin.toUpperCase()),
      "Keepa doesn't know this product.",
    );
    const query = member.query(graphQuery);
    spendTokens(member, query.confirm, {
      kind: "product",
      keys: [`graph ${product.asin}`],
      purpose: "product_graph",
      cacheMs: DAY,
    });
    return file(`${product.asin}.svg`, draw(lastDays(member, product, query.days), query), "image/svg+xml");
  }),
];
