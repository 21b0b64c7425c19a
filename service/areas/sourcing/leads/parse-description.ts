/** Turns a description of leads into filters, using fixed rules instead of AI. */
import type { NlSearchResult } from "#core/api/records/assistant.ts";
import type { LeadEligibility } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#ui/product/lead-status.ts";

const FILLER_WORDS = new Set(
  `a about all an and any are at brand by called can find for from i in is lead leads list me my named of only or product
products show stage still supplier that the their to which with`.split(/\s+/),
);

/** Completes a shortened tag: "Q4" becomes "Q4 candidate", unless several tags match. */
function completeTag(shortTag: string, tags: readonly string[]): string {
  const matches = tags.filter((tag) => `${tag} `.toLowerCase().startsWith(`${shortTag} `.toLowerCase()));
  return (matches.length === 1 && matches[0]) || shortTag;
}

const getStagePattern = (stage: (typeof LEAD_STATUSES)[number]) =>
  new RegExp(`\\b${LEAD_STATUS_LABELS[stage].replace("Needs", "need(?:s|ing)?")}\\b`, "i");

export const findStages = (text: string) =>
  LEAD_STATUSES.filter((stage) => getStagePattern(stage).test(text));

/** `tags` are the existing tag names, which can contain spaces. */
export function parseDescription(text: string, tags: readonly string[]): NlSearchResult {
  let remainingText = text;
  /** Removes the match from the text, so that later rules don't see it. */
  const takeMatch = (pattern: RegExp) => {
    const match = pattern.exec(remainingText);
    if (match) remainingText = remainingText.replace(match[0], " ");
    return match;
  };

  const tagPatterns = tags
    .toSorted((a, b) => b.length - a.length)
    .map((name) => `${name.replace(/[^\w\s]/g, "\\$&")}(?!\\w)|`)
    .join("");
  const tagText = takeMatch(
    new RegExp(`\\btag(?:ged|s)?\\s+(?:(?:as|with)\\s+)?["“]?(${tagPatterns}[^\\s,"”]+)["”]?`, "i"),
  )?.[1];
  const tag = tagText && completeTag(tagText, tags);
  const roi =
    takeMatch(/\broi\s*(?:of\s+)?(?:over|above|at least|more than|from|>=?)?\s*(\d+(?:\.\d+)?)\s*%?/i)?.[1] ??
    takeMatch(/(?:\b(?:over|above|at least|more than)\s+)?(\d+(?:\.\d+)?)\s*%?\+?\s*roi\b/i)?.[1];
  const unsupportedPattern =
    /\b(?:not|without|except)\s+(?!eligible)\w+|(?:\b(?:profit|margin|price|cost|rank|bsr|score|sales|roi)\s+)?(?:of\s+)?\b(?:over|above|under|below|at least|at most|less than|more than)\s*\$?\d[\d,.]*\s*%?/i;
  const notApplied: string[] = [];
  for (let match = takeMatch(unsupportedPattern); match; match = takeMatch(unsupportedPattern))
    notApplied.push(match[0].trim());

  const eligibility: LeadEligibility | null = takeMatch(/\b(restricted|gated|not eligible|ineligible)\b/i)
    ? "restricted"
    : takeMatch(/\b(unknown|unconfirmed)( eligibility)?\b/i)
      ? "unknown"
      : takeMatch(/\b(eligible|ungated)\b/i) && "eligible";
  const status = LEAD_STATUSES.filter((stage) => takeMatch(getStagePattern(stage)));
  const q = (remainingText.match(/[\p{L}\p{N}][\p{L}\p{N}'&-]*/gu) ?? [])
    .filter((word) => !FILLER_WORDS.has(word.toLowerCase()))
    .join(" ");

  return {
    engine: "deterministic",
    interpretation: [
      status.length > 0 && `Stage: ${status.map((stage) => LEAD_STATUS_LABELS[stage]).join(", ")}`,
      eligibility && `Eligibility: ${eligibility}`,
      roi && `ROI at least ${roi}%`,
      tag && `Tag: ${tag}`,
      q && `Search: ${q}`,
    ].flatMap((line) => line || []),
    not_applied: notApplied,
    policy_note: null,
    leads: { status, q, tag, min_roi: roi ?? null, eligibility },
  };
}
