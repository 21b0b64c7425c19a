import type { FactorScoreRecord } from "#core/api/records/common.ts";
import { clamp, roundTo, sumBy } from "#shared/arithmetic.ts";

type Factor = FactorScoreRecord["factors"][number];

/** There is only a score if the factors with data make up at least this share of the total weight. */
const MIN_COVERAGE = 0.5;

/** Scores a figure from 0 to 10. `getPoints` returns the points, which are limited to that range, and a description. */
export function scoreFactor(
  definition: Omit<Factor, "score" | "value">,
  figure: number | null,
  getPoints: (figure: number) => [points: number, value: string],
): Factor {
  if (figure === null) return { ...definition, score: null, value: null };
  const [points, value] = getPoints(figure);
  return { ...definition, score: roundTo(clamp(points, 0, 10), 1), value };
}

/** Calculates a score from several factors. Leaves out factors without data, and gives the others more weight. */
export function calculateScore(factors: Factor[], note: string): FactorScoreRecord {
  const knownFactors = factors.filter(({ score }) => score !== null);
  const weight = sumBy(knownFactors, (it) => it.weight);
  const points = sumBy(knownFactors, (it) => it.weight * Number(it.score));
  const coverage = roundTo(weight, 2);
  return { score: coverage < MIN_COVERAGE ? null : roundTo(points / weight, 1), coverage, factors, note };
}

export const scoreCompetition = (weight: number, offers: number | null) =>
  scoreFactor(
    {
      key: "competition",
      label: "Competition",
      weight,
      explanation: "Fewer offers on a listing score higher.",
    },
    offers,
    (count) => [11 - 0.7 * count, `${count} offers per product`],
  );

export const scoreAmazonPresence = (weight: number, percent: number | null) =>
  scoreFactor(
    { key: "amazon", label: "Amazon presence", weight, explanation: "Listings without Amazon score higher." },
    percent,
    (share) => [10 - share / 7, `Amazon on ${Math.round(share)}% of the products`],
  );

export const scoreDemand = (weight: number, medianRank: number | null) =>
  scoreFactor(
    {
      key: "demand",
      label: "Demand indicator",
      weight,
      explanation: "A better sales rank scores higher. It isn't a sales estimate.",
    },
    medianRank,
    (rank) => [21 - 3.8 * Math.log10(rank), `Median rank #${rank.toLocaleString("en-US")}`],
  );

export const scoreStability = (weight: number, variation: number | null) =>
  scoreFactor(
    {
      key: "stability",
      label: "Price stability",
      weight,
      explanation: "Stable prices score higher.",
    },
    variation,
    (percent) => [10 - 0.6 * percent, `${percent}% variation`],
  );
