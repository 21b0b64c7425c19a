/*
 * Scans all products for prices that fell within the last week and returns the biggest drops,
 * filtered by IP risk. Tokens are spent once, before the scan. Each product then passes a chain of
 * checks that returns null at the first failure, and the survivors are sorted, cut to the maximum
 * and only then filtered by risk.
 */
import { z } from "zod";
import type { KeepaPriceDrop, KeepaPriceDropScan } from "#core/api/records/keepa.ts";
import { filterByIpRisk, ipFilterFields } from "#service/areas/ip-risk/ip-risk.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { amount, flag } from "#service/kernel/fields.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { type Context, post } from "#service/kernel/route.ts";
import { getChangePct } from "#service/kernel/statistics.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { parseTypedBody } from "#service/kernel/typed-values.ts";
import { getCheckTime } from "#service/world/readings.ts";
import type { Product } from "#service/world/world.ts";
import { removeThousandsCommas } from "#ui/controls/typed-number.ts";
import { Day, getLastDays } from "./days.ts";
import { KEEPA_ACCESS } from "./reads.ts";
import { getSeriesValues, SERIES } from "./series.ts";

const PRICE_TYPES = { 0: SERIES.AMAZON, 1: SERIES.NEW, 18: SERIES.BUY_BOX_SHIPPING };
const MAX_PRICE_DROPS = 150;
const COMPARED_DAYS = 7;

/**
 * Accepts typed prices: "$1,200" becomes 1200, and a blank text becomes null, which means no
 * bound.
 */
const priceSchema = z.preprocess(
  (input) => (typeof input === "string" ? removeThousandsCommas(input.replace(/[$\s]/g, "")) || null : input),
  amount.transform(Number).nullish(),
);
const scanSchema = z.object({
  price_type: z.literal([0, 1, 18]).default(0),
  min_drop_pct: z.number().positive().max(100).default(20),
  max_rank: z.number().positive().nullish(),
  min_price: priceSchema.optional(),
  max_price: priceSchema.optional(),
  near_low: flag,
});

function getPriceDrop(
  context: Context,
  product: Product,
  settings: z.output<typeof scanSchema>,
): KeepaPriceDrop | null {
  const series = PRICE_TYPES[settings.price_type];
  const today = new Day(context, product);
  const currentPrice = series.getValue(today);
  // A product without a current price is never a deal. A missing bound falls back to 0 or
  // Infinity, so it excludes nothing.
  if (
    currentPrice === null ||
    currentPrice < (settings.min_price ?? 0) ||
    currentPrice > (settings.max_price ?? Infinity)
  )
    return null;
  // A product without a rank counts as infinitely low, so it fails whenever a maximum rank is set.
  if (settings.max_rank && (today.rank ?? Infinity) > settings.max_rank) return null;
  const previousPrice = series.getValue(new Day(context, product, today.dayNumber - COMPARED_DAYS));
  // The sign is flipped so that a drop is positive: from 25 to 20 is a change of -20%, so a drop
  // of 20. Without a previous price the drop is 0, which is below any accepted minimum.
  const drop_pct = previousPrice ? -getChangePct(previousPrice, currentPrice) : 0;
  if (drop_pct < settings.min_drop_pct) return null;
  // This check comes last because it reads up to 90 days. It only accepts a price that is at or
  // below the lowest of them.
  if (
    settings.near_low &&
    currentPrice > Math.min(...getSeriesValues(series, getLastDays(context, product, 90)))
  )
    return null;
  const { asin, title, image } = product;
  // Today's check can be later than the current time, so the time is capped.
  const last_update = toIsoString(Math.min(context.now, getCheckTime(product, today.dayNumber)));
  return { asin, title, image, current_price: currentPrice, drop_pct, last_update };
}

function scanPriceDrops(context: Context): KeepaPriceDropScan {
  const settings = parseTypedBody(context, scanSchema);
  const { confirm, ...ipFilter } = context.parseBody(z.object({ confirm: flag, ...ipFilterFields }));
  // The key holds the scan settings but not the risk filter, so changing only that filter leaves
  // the key the same.
  const meta = spendTokens(context, {
    isConfirmed: confirm,
    reads: [{ kind: "deals_page", keys: [JSON.stringify(settings)], purpose: "price_drops" }],
  });
  const drops = context.world.products
    .map((product) => getPriceDrop(context, product, settings))
    .filter((drop) => drop !== null);
  const limitNote =
    drops.length > MAX_PRICE_DROPS
      ? ` These are the ${MAX_PRICE_DROPS} biggest of ${drops.length.toLocaleString("en-US")}.`
      : "";
  // The risk filter gets at most 150 drops, so it can leave fewer even if more products matched.
  // The count in the note is from before both steps.
  return {
    ...filterByIpRisk(
      context,
      sortBy(drops, ({ drop_pct }) => drop_pct, "desc").slice(0, MAX_PRICE_DROPS),
      ipFilter,
    ),
    note: `Each drop is measured against the price ${COMPARED_DAYS} days ago.${limitNote}`,
    meta,
  };
}

export const dealRoutes = [post("/keepa/deals", KEEPA_ACCESS, scanPriceDrops)];
