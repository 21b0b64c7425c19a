export type OpportunityLevel = "up" | "caution" | "down" | "unknown";

/** From 0 to 10. */
export type OpportunityScore = number | null | undefined;

/** Returns the level for the exact score. For example, 6.46 is shown as 6.5, but its level is still "caution". */
export function opportunityLevel(score: OpportunityScore): OpportunityLevel {
  if (score === null || score === undefined) return "unknown";
  if (score >= 6.5) return "up";
  return score >= 3.5 ? "caution" : "down";
}

const VERDICTS: Record<OpportunityLevel, string> = {
  up: "Strong research candidate",
  caution: "Mixed: check competition and eligibility",
  down: "Weak candidate on the data so far",
  unknown: "Not enough data to score",
};

export const opportunityVerdictText = (score: OpportunityScore) => VERDICTS[opportunityLevel(score)];
