import type { FactorScoreRecord } from "#core/api/records/common.ts";
import { clamp, rounded, sumOf } from "#shared/arithmetic.ts";

type Factor = FactorScoreRecord["factors"][number];

/** There is only a score if the factors with data make up at least this share of the total weight. */
const LEAST_COVERAGE = 0.5;

/** Scores a figure from 0 to 10. `judge` returns the points, which are limited to that range, and a description. */
export function factor(
  about: Omit<Factor, "score" | "value">,
  figure: number | null,
  judge: (figure: number) => [points: number, value: string],
): Factor {
  if (figure === null) return { ...about, score: null, value: null };
  const [points, value] = judge(figure);
  return { ...about, score: rounded(clamp(points, 0, 10), 1), value };
}

/** Calculates a score from several factors. Leaves out factors without data, and gives the others more weight. */
export function factorScore(factors: Factor[], note: string): FactorScoreRecord {
  const known = factors.filter(({ score }) => score !== null);
  const weight = sumOf(known, (it) => it.weight);
  const points = sumOf(known, (it) => it.weight * Number(it.score));
  const coverage = rounded(weight, 2);
  return { score: coverage < LEAST_COVERAGE ? null : rounded(points / weight, 1), coverage, factors, note };
}

export const competitionFactor = (weight: number, offers: number | null) =>
  factor(
    {
      key: "competition",
      label: "Competition",
      weight,
      explanation: "Fewer offers on a listing score higher.",
    },
    offers,
    (count) => [11 - 0.7 * count, `${count} offers per product`],
  );

export const amazonFactor = (weight: number, percent: number | null) =>
  factor(
    { key: "amazon", label: "Amazon presence", weight, explanation: "Listings without Amazon score higher." },
    percent,
    (share) => [10 - share / 7, `Amazon on ${Math.round(share)}% of the products`],
  );

export const demandFactor = (weight: number, medianRank: number | null) =>
  factor(
    {
      key: "demand",
      label: "Demand indicator",
      weight,
      explanation: "A better sales rank scores higher. It isn't a sales estimate.",
    },
    medianRank,
    (rank) => [21 - 3.8 * Math.log10(rank), `Median rank #${rank.toLocaleString("en-US")}`],
  );

export const stabilityFactor = (weight: number, variation: number | null) =>
  factor(
    {
      key: "stability",
      label: "Price stability",
      weight,
      explanation: "Stable prices score higher.",
    },
    variation,
    (percent) => [10 - 0.6 * percent, `${percent}% variation`],
  );
