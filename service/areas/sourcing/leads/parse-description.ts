/** Turns a description of leads into filters, using fixed rules instead of AI. */
import type { NlSearchResult } from "#core/api/records/assistant.ts";
import type { LeadEligibility } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#features/sourcing/lead-status.ts";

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

/** Finds a pattern in the text, and removes the match so that later rules don't see it. */
type TakeMatch = (pattern: RegExp) => RegExpExecArray | null;

function takeTag(takeMatch: TakeMatch, tags: readonly string[]): string | undefined {
  // Existing tags can contain spaces. Try the longest ones first, and then any single word.
  const tagPatterns = tags
    .toSorted((a, b) => b.length - a.length)
    .map((name) => `${name.replace(/[^\w\s]/g, "\\$&")}(?!\\w)|`)
    .join("");
  const match = takeMatch(
    new RegExp(`\\btag(?:ged|s)?\\s+(?:(?:as|with)\\s+)?["“]?(${tagPatterns}[^\\s,"”]+)["”]?`, "i"),
  );
  return match?.[1] && completeTag(match[1], tags);
}

function takeMinRoi(takeMatch: TakeMatch): string | undefined {
  const match =
    takeMatch(/\broi\s*(?:of\s+)?(?:over|above|at least|more than|from|>=?)?\s*(\d+(?:\.\d+)?)\s*%?/i) ??
    takeMatch(/(?:\b(?:over|above|at least|more than)\s+)?(\d+(?:\.\d+)?)\s*%?\+?\s*roi\b/i);
  return match?.[1];
}

function takeEligibility(takeMatch: TakeMatch): LeadEligibility | null {
  if (takeMatch(/\b(restricted|gated|not eligible|ineligible)\b/i)) return "restricted";
  if (takeMatch(/\b(unknown|unconfirmed)( eligibility)?\b/i)) return "unknown";
  return takeMatch(/\b(eligible|ungated)\b/i) ? "eligible" : null;
}

/** Matches conditions that the lead list can't filter by, such as "profit over $5". */
const UNSUPPORTED_CONDITION =
  /\b(?:not|without|except)\s+(?!eligible)\w+|(?:\b(?:profit|margin|price|cost|rank|bsr|score|sales|roi)\s+)?(?:of\s+)?\b(?:over|above|under|below|at least|at most|less than|more than)\s*\$?\d[\d,.]*\s*%?/i;

/** `tags` are the existing tag names, which can contain spaces. */
export function parseDescription(text: string, tags: readonly string[]): NlSearchResult {
  let remainingText = text;
  const takeMatch: TakeMatch = (pattern) => {
    const match = pattern.exec(remainingText);
    if (match) remainingText = remainingText.replace(match[0], " ");
    return match;
  };

  const tag = takeTag(takeMatch, tags);
  const roi = takeMinRoi(takeMatch);
  const notApplied: string[] = [];
  let unsupported = takeMatch(UNSUPPORTED_CONDITION);
  while (unsupported) {
    notApplied.push(unsupported[0].trim());
    unsupported = takeMatch(UNSUPPORTED_CONDITION);
  }
  const eligibility = takeEligibility(takeMatch);
  const status = LEAD_STATUSES.filter((stage) => takeMatch(getStagePattern(stage)));
  const q = (remainingText.match(/[\p{L}\p{N}][\p{L}\p{N}'&-]*/gu) ?? [])
    .filter((word) => !FILLER_WORDS.has(word.toLowerCase()))
    .join(" ");

  const interpretation: string[] = [];
  if (status.length > 0)
    interpretation.push(`Stage: ${status.map((stage) => LEAD_STATUS_LABELS[stage]).join(", ")}`);
  if (eligibility) interpretation.push(`Eligibility: ${eligibility}`);
  if (roi) interpretation.push(`ROI at least ${roi}%`);
  if (tag) interpretation.push(`Tag: ${tag}`);
  if (q) interpretation.push(`Search: ${q}`);

  return {
    engine: "deterministic",
    interpretation,
    not_applied: notApplied,
    policy_note: null,
    leads: { status, q, tag, min_roi: roi ?? null, eligibility },
  };
}
