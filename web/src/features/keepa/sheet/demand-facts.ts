/*
 * Turns the demand and competition parts of a product analysis into labelled texts for the facts
 * grids of the sheet. Figures that also appear in the product lists share their formatting with
 * them, while the others are formatted here, with a reason or a placeholder for missing data.
 * Nothing is fetched or stored.
 */
import type { KeepaCompetition, KeepaDemand } from "#core/api/records/keepa.ts";
import { formatCurrency, formatInteger, MONTH_NAMES } from "#shared/format.ts";
import type { KeepaFact } from "../rows/keepa-facts.tsx";
import { formatKeepaFigure, formatScore, percentText } from "../rows/keepa-figures.ts";

const NO_RANK_HISTORY = "Not enough rank history";

/**
 * Only null and undefined become a question mark, so a real zero stays visible: 3 and null give "3
 * / ?", 0 and 2 give "0 / 2".
 */
const formatCounts = (...counts: (number | null | undefined)[]) =>
  counts.map((count) => count ?? "?").join(" / ");

/**
 * The result has eight fixed facts, followed by the ranks in at most two categories. Hints written
 * after a spread replace any hint from the shared format. `best_month` counts from 1, so month 1
 * reads the name at index 0.
 */
export function getDemandFacts({
  rank_drops,
  rank_history,
  seasonality,
  ...demand
}: KeepaDemand): KeepaFact[] {
  return [
    { label: "Sales rank now", ...formatKeepaFigure("bsr", demand.current_rank?.value) },
    {
      label: "Bought in past month",
      ...formatKeepaFigure("monthly_sold", demand.monthly_sold),
      hint: demand.monthly_sold_note,
    },
    {
      label: "Rank drops, 30 / 90 days",
      value: formatCounts(rank_drops["30d"], rank_drops["90d"]),
      hint: "Times the rank improved (a common sign of a sale)",
    },
    {
      label: "Demand consistency",
      value: formatScore(demand.consistency),
      unknownReason: NO_RANK_HISTORY,
      hint: "100 − 90-day rank volatility",
    },
    {
      label: "90-day rank trend",
      value: percentText(rank_history["90d"]?.trend_pct),
      unknownReason: NO_RANK_HISTORY,
      hint: "Positive = rank worsening",
    },
    {
      label: "Average rank, 90 days",
      value: formatInteger(rank_history["90d"]?.average),
      unknownReason: NO_RANK_HISTORY,
      hint: "Time-weighted average of the sales rank over the past 90 days",
    },
    {
      label: "Demand strength",
      value: percentText(seasonality && Math.round(seasonality.strength_pct)),
      unknownReason: "Needs a year of rank history",
      hint: "How much the rank swings between the best and worst months of the year (needs a year of history)",
    },
    {
      label: "Seasonality",
      value: seasonality
        ? `${seasonality.seasonal ? "Seasonal" : "Steady"} (best ${MONTH_NAMES[seasonality.best_month - 1]})`
        : "Under a year of data",
    },
    ...Object.entries(demand.category_ranks)
      .slice(0, 2)
      .map(([category, { rank }]) => ({ label: `Rank in ${category}`, value: formatInteger(rank) })),
  ];
}

/**
 * The price distribution is taken out first because it may be missing, unlike the facts that are
 * listed in every case.
 */
export function competitionFacts({
  offer_price_distribution: prices,
  ...competition
}: KeepaCompetition): KeepaFact[] {
  const facts = [
    { label: "New offers now", ...formatKeepaFigure("offers", competition.offers_now) },
    { label: "FBA / FBM", value: formatCounts(competition.fba_offers, competition.fbm_offers) },
    { label: "Amazon selling now", value: competition.amazon_sells_now ? "Yes" : "No" },
    {
      label: "Amazon present, 90 days",
      ...formatKeepaFigure("amazon_presence_90d_pct", competition.amazon_presence_90d_pct),
    },
  ];
  // Without live offer prices, the fact is left out rather than shown as unknown.
  if (!prices) return facts;
  const value = `${formatCurrency(prices.min)} – ${formatCurrency(prices.max)}, median ${formatCurrency(prices.median)}`;
  return [...facts, { label: `Live offer prices (${prices.offers} offers)`, value }];
}

/**
 * Keeps the first four sellers in the order received, without sorting them. Two entries could read
 * "S1 60% (FBA) · S2 25%". An empty list gives an empty string, which the caller uses to omit the
 * line.
 */
export const formatBuyBoxShares = (shares: KeepaCompetition["buy_box_shares"]) =>
  shares
    .slice(0, 4)
    .map(({ seller_id, share_pct, fba }) => `${seller_id} ${share_pct}%${fba ? " (FBA)" : ""}`)
    .join(" · ");
