/** Converts the sections of a risk analysis and the page's own notices to findings. */

import type { RiskAnalysisSection, RiskIndicator, SectionKey } from "#core/api/records/research.ts";
import { joinWithDots } from "#shared/format.ts";
import type { Finding, FindingSeverity } from "#ui/product/finding-model.ts";
import { findingMetrics } from "./finding-metrics.ts";

/**
 * Sets both which sections are merged and their order. `mergeFindingSections` walks this list, so
 * a section whose key isn't here is left out even if a source has it.
 */
export const FINDING_SECTIONS: readonly SectionKey[] = [
  "ip",
  "private_label",
  "seller_competition",
  "featured_offer",
  "eligibility",
];

export const FINDING_PERIODS = [30, 90, 180, 365] as const;

/**
 * Tones that aren't listed, such as `neutral`, get the severity `unknown` from `getSeverity`.
 */
const FINDING_TONE_SEVERITY = new Map<string, FindingSeverity>([
  ["bad", "critical"],
  ["warn", "warning"],
  ["info", "info"],
]);

/**
 * A result with one of these statuses gives way to a later source that has any other status.
 */
export const UNSETTLED_SECTION_STATUSES: readonly string[] = ["unknown", "insufficient_data", "unavailable"];

const getSeverity = (tone: string) => FINDING_TONE_SEVERITY.get(tone) ?? "unknown";

export function findingPeriodLabel(days?: number | null): string | null {
  // Treats 0 days like a missing period, so that no label reads `Past 0 days`.
  if (!days) return null;
  return days === 365 ? "Past year" : `Past ${days} days`;
}

/**
 * Merges the sections of several sources. For each section, uses the first conclusive result, or the first result if
 * none is conclusive.
 */
export const mergeFindingSections = (
  ...sources: (Partial<Record<SectionKey, RiskAnalysisSection>> | null | undefined)[]
): RiskAnalysisSection[] =>
  FINDING_SECTIONS.map((key) => {
    // Keeps the order of the arguments, which is therefore their priority. Sources that are null
    // or lack the section are dropped first, so `sections[0]` below is a real result, or undefined
    // if no source has one; the last filter removes that case.
    const sections = sources.map((source) => source?.[key]).filter((section) => section != null);
    const conclusiveSection = sections.find(({ status }) => !UNSETTLED_SECTION_STATUSES.includes(status));
    return conclusiveSection ?? sections[0];
  }).filter((section) => section !== undefined);

/**
 * Formats the `ip_brands` parameter of a Keepa analysis. Commas separate the brands, so commas inside a name are
 * replaced with spaces.
 */
export const ipBrandsParam = (brands?: readonly string[] | null) =>
  (brands ?? [])
    .map((brand) => brand.replaceAll(",", " ").trim())
    .filter(Boolean)
    .join(",");

export function splitFirstSentence(text?: string | null): [first: string, rest: string] {
  const trimmedText = text?.trim() ?? "";
  // An end mark counts only if whitespace and then a capital, a digit, an opening quote or a
  // bracket follow. `.` doesn't match line breaks, so only the first line is searched. Without a
  // match, the whole text is the first sentence.
  const first = /^.*?[.!?](?=\s+[A-Z\d"“(])/.exec(trimmedText)?.[0] ?? trimmedText;
  // The match is anchored at the start of the trimmed text, so its length is also the position
  // where the rest begins.
  return [first, trimmedText.slice(first.length).trim()];
}

export const indicatorToChip = ({
  code,
  label,
  tone,
  explanation,
}: RiskIndicator): Finding["chips"][number] => ({
  key: code,
  label,
  severity: getSeverity(tone),
  detail: explanation,
});

/**
 * The explanation's first sentence becomes the title, and the rest opens the `why` list, followed
 * by a line for each indicator, such as `Drop: Six left.`. Indicators thus appear twice, as chips
 * and as reasons. `filter(Boolean)` removes the empty rest of a one-sentence explanation.
 */
export function sectionToFinding(section: RiskAnalysisSection): Finding {
  const [title, rest] = splitFirstSentence(section.explanation);
  const indicators = section.indicators ?? [];
  return {
    id: `section-${section.key}`,
    severity: getSeverity(section.tone),
    eyebrow: section.title,
    label: section.label,
    title,
    metrics: findingMetrics(section.metrics),
    chips: indicators.map(indicatorToChip),
    source: joinWithDots(findingPeriodLabel(section.period_days), section.source_label) || undefined,
    links: (section.links ?? []).map((href) => ({ href, label: "Request approval on Amazon" })),
    why: [rest, ...indicators.map(({ label, explanation }) => `${label}: ${explanation}`)].filter(Boolean),
    evidence: section.evidence ?? [],
    limitations: section.limitations ?? [],
  };
}

type NoticeOptions = Partial<Pick<Finding, "id" | "severity" | "eyebrow" | "metrics" | "source">>;

/**
 * The default `id` is made from the full text, so two notices with the same text share it unless
 * the caller passes separate ones. As with sections, the first sentence is the title and what
 * remains is the only reason.
 */
export function noticeFinding(
  text: string,
  { id = `notice-${text}`, severity = "warning", eyebrow, metrics = [], source }: NoticeOptions = {},
): Finding {
  const [title, rest] = splitFirstSentence(text);
  const why = rest ? [rest] : [];
  return {
    id,
    severity,
    eyebrow,
    title,
    metrics,
    source,
    why,
    chips: [],
    links: [],
    evidence: [],
    limitations: [],
  };
}
