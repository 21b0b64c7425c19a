import { z } from "zod";
import type { KeepaPriceDrop, KeepaPriceDropScan } from "#core/api/records/keepa.ts";
import { filterByIpRisk, ipFilterFields } from "#service/areas/ip-risk/ip-risk.ts";
import { iso } from "#service/kernel/clock.ts";
import { amount, flag } from "#service/kernel/fields.ts";
import { sorted } from "#service/kernel/lists.ts";
import { type Context, post } from "#service/kernel/route.ts";
import { changePct } from "#service/kernel/statistics.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { typedBody } from "#service/kernel/typed-values.ts";
import { readAt } from "#service/world/readings.ts";
import type { Product } from "#service/world/world.ts";
import { ungrouped } from "#ui/controls/typed-number.ts";
import { Day, lastDays } from "./days.ts";
import { KEEPA_READ } from "./reads.ts";
import { SERIES, valuesOf } from "./series.ts";

const PRICE_TYPES = { 0: SERIES.AMAZON, 1: SERIES.NEW, 18: SERIES.BUY_BOX_SHIPPING };
const PAGE = 150;
const SINCE_DAYS = 7;

const price = z.preprocess(
  (typed) => (typeof typed === "string" ? ungrouped(typed.replace(/[$\s]/g, "")) || null : typed),
  amount.transform(Number).nullish(),
);
const scan = z.object({
  price_type: z.literal([0, 1, 18]).default(0),
  min_drop_pct: z.number().positive().max(100).default(20),
  max_rank: z.number().positive().nullish(),
  min_price: price.optional(),
  max_price: price.optional(),
  near_low: flag,
});

function dropOf(member: Context, product: Product, asked: z.output<typeof scan>): KeepaPriceDrop | null {
  const series = PRICE_TYPES[asked.price_type];
  const today = new Day(member, product);
  const now = series.on(today);
  if (now === null || now < (asked.min_price ?? 0) || now > (asked.max_price ?? Infinity)) return null;
  if (asked.max_rank && (today.rank ?? Infinity) > asked.max_rank) return null;
  const before = series.on(new Day(member, product, today.number - SINCE_DAYS));
  const drop_pct = before ? -changePct(before, now) : 0;
  if (drop_pct < asked.min_drop_pct) return null;
  if (asked.near_low && now > Math.min(...valuesOf(series, lastDays(member, product, 90)))) return null;
  const { asin, title, image } = product;
  const last_update = iso(Math.min(member.now, readAt(product, today.number)));
  return { asin, title, image, current_price: now, drop_pct, last_update };
}

function priceDrops(member: Context): KeepaPriceDropScan {
  const asked = typedBody(member, scan);
  const { confirm, ...ipFilter } = member.body(z.object({ confirm: flag, ...ipFilterFields }));
  const meta = spendTokens(member, confirm, {
    kind: "deals_page",
    keys: [JSON.stringify(asked)],
    purpose: "price_drops",
  });
  const drops = member.world.products.flatMap((product) => dropOf(member, product, asked) ?? []);
  const cut =
    drops.length > PAGE ? ` These are the ${PAGE} biggest of ${drops.length.toLocaleString("en-US")}.` : "";
  return {
    ...filterByIpRisk(member, sorted(drops, ({ drop_pct }) => drop_pct, "desc").slice(0, PAGE), ipFilter),
    note: `Each drop is measured against the price ${SINCE_DAYS} days ago.${cut}`,
    meta,
  };
}

export const dealRoutes = [post("/keepa/deals", KEEPA_READ, priceDrops)];
