import type { KeepaRow, KeepaScorePart } from "#core/api/records/keepa.ts";
import { ipRiskFilterActive } from "#features/ip-risk/list-filter.ts";
import { normalizeIpRiskSettings } from "#features/ip-risk/settings.ts";
import { ipRiskSummaryOf } from "#service/areas/ip-risk/ip-risk.ts";
import { settingsOf } from "#service/areas/sourcing/criteria.ts";
import { isLead } from "#service/areas/sourcing/leads/leads.ts";
import { isWatched } from "#service/areas/sourcing/watchlists.ts";
import { dayOf } from "#service/kernel/clock.ts";
import type { Context } from "#service/kernel/route.ts";
import type { Product } from "#service/world/world.ts";
import { clampPercent, sumOf } from "#shared/arithmetic.ts";
import { Day, lastDays, type Reader, shareOfDays } from "./days.ts";
import { SERIES, seriesStatistics } from "./series.ts";

/**
 * Rounds down the way Amazon does: to a multiple of 10,000, 1,000 or 100, or to 50. Returns null below 50, because
 * Amazon shows nothing then.
 */
export function boughtBracket(sales: number): number | null {
  const step = [10_000, 1000, 100, 50].find((it) => sales >= it);
  return step ? Math.floor(sales / step) * step : null;
}

/** Keepa sees at most about two rank drops a day, no matter how many units sell. */
const MOST_DROPS = 60;

/** Only counts full months of 30 days. */
export function rankDrops(reader: Reader, product: Product, days: number): number {
  let drops = 0;
  for (let ago = 0; ago + 30 <= days; ago += 30) {
    const last = dayOf(reader.now) - ago;
    const daysListed = Math.min(30, last - dayOf(product.listedAt) + 1);
    if (daysListed <= 0) break;
    const { monthlySales } = new Day(reader, product, last).market;
    drops += Math.round((daysListed / 30) * MOST_DROPS * (1 - Math.exp(-monthlySales / MOST_DROPS)));
  }
  return drops;
}

export const amazonPresence = (days: readonly Day[]) => shareOfDays(days, (day) => day.hasAmazon);

export const outOf100 = (value: number) => Math.round(clampPercent(value));

export function weightedScore(parts: readonly KeepaScorePart[], kind: "score" | "risk"): number | null {
  if (parts.some((part) => part[kind] === null)) return null;
  return Math.round(sumOf(parts, (part) => part.weight * Number(part[kind])));
}

type Rivalry = Pick<KeepaRow, "offers" | "amazon_presence_90d_pct" | "volatility_90d_pct">;

export const competitionParts = ({
  offers,
  amazon_presence_90d_pct: amazon,
  volatility_90d_pct: volatility,
}: Rivalry): KeepaScorePart[] => [
  {
    key: "offers",
    label: "Few offers",
    score: offers ? outOf100(106 - 6 * offers) : null,
    weight: 0.4,
    explanation: offers
      ? `Each offer after the first costs 6 points; there are ${offers}.`
      : "Nobody offers it now.",
  },
  {
    key: "amazon",
    label: "Amazon absent",
    score: amazon === null ? null : outOf100(100 - amazon),
    weight: 0.35,
    explanation: "The share of the last 90 days on which Amazon didn't sell it.",
  },
  {
    key: "price",
    label: "Stable prices",
    score: volatility === null ? null : outOf100(100 - 5 * volatility),
    weight: 0.25,
    explanation:
      "Sellers who undercut each other move the Buy Box price; each percent of volatility costs 5 points.",
  },
];

/** Returns a product as all Keepa lists show it. The caller spends the tokens. */
export function keepaRow(reader: Reader, product: Product): KeepaRow {
  const { asin, title, brand, category, image } = product;
  const days = lastDays(reader, product, 90);
  const { price, rank, offerCount, monthlySales } = new Day(reader, product).market;
  const prices = seriesStatistics(SERIES.BUY_BOX_SHIPPING, days);
  const rivalry = {
    offers: offerCount,
    amazon_presence_90d_pct: amazonPresence(days),
    volatility_90d_pct: prices?.volatility_pct ?? null,
  };
  return {
    asin,
    title,
    brand,
    category: category.name,
    image,
    buy_box: price,
    buy_box_avg_90d: prices?.average ?? null,
    bsr: rank,
    monthly_sold: boughtBracket(monthlySales),
    rank_drops_30d: rankDrops(reader, product, 30),
    rank_drops_90d: rankDrops(reader, product, 90),
    ...rivalry,
    competition_score: weightedScore(competitionParts(rivalry), "score"),
    in_leads: isLead(reader.workspace, asin),
    in_watchlist: isWatched(reader.workspace, asin),
  };
}

/**
 * Returns the products' rows. If the member filters by IP risk, the rows include it, so that the page can hide the
 * risky ones.
 */
export function markedRows(member: Context, products: readonly Product[]): KeepaRow[] {
  const settings = normalizeIpRiskSettings(settingsOf(member).ip_risk);
  return products.map((product) => ({
    ...keepaRow(member, product),
    ...(ipRiskFilterActive(settings.filter) && {
      ip_risk_summary: ipRiskSummaryOf(member, product, settings),
    }),
  }));
}
