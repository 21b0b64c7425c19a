/** Describes the two IP checks: complaints that sellers reported, and patterns in the listing's history. */

import type { ProductAnalysis, RiskAnalysisSection } from "#core/api/records/research.ts";
import type { IpRiskCheckState } from "#features/ip-risk/use-ip-risk-check.ts";
import { IP_RISK_CATEGORIES } from "#features/ip-risk/vocabulary.ts";
import { splitAndTrim } from "#ui/controls/typed-text.ts";
import type { FlagStatus, IpCheckLine } from "./flag-model.ts";

/**
 * Has a text for each state other than "ready". `fact` stands alone beside the flag's name, while
 * `line` continues a sentence after the title and a colon.
 */
const UNFINISHED_CHECK_TEXTS = {
  loading: { fact: "Checking…", line: "checking…" },
  confirm: { fact: "Not checked yet", line: "waiting for your approval to spend Keepa tokens" },
  disabled: { fact: "Off in settings", line: "off in Settings" },
  keepa_off: { fact: "Keepa not connected", line: "Keepa isn't connected" },
  error: { fact: "Couldn't check", line: "the check didn't finish" },
};

/**
 * "low" maps to "info", not "ok", so a low category never reads as cleared. Categories that aren't
 * listed lead to "unknown".
 */
const STATUS_BY_CATEGORY: Partial<Record<string, FlagStatus>> = {
  high: "bad",
  elevated: "warn",
  moderate: "warn",
  low: "info",
};

export function sellerExitPatternsFact(state: IpRiskCheckState): { status: FlagStatus; fact: string } {
  if (state.kind !== "ready") return { status: "unknown", fact: UNFINISHED_CHECK_TEXTS[state.kind].fact };
  const { findings, category } = state.assessment;
  // Detailed findings take priority over the overall category, which counts only when there are
  // none.
  const level = findings ? findings.seller_exit?.level : category;
  if (level === "insufficient_data") return { status: "unknown", fact: "Not enough history" };
  if (!findings) {
    const status = STATUS_BY_CATEGORY[category];
    return status
      ? { status, fact: IP_RISK_CATEGORIES[category].shortLabel }
      : { status: "unknown", fact: "Unknown" };
  }
  // With detailed findings the status never goes above "warn", as the anomaly is unverified. Only
  // the category "high", without findings, gives "bad".
  if (level === "strong") return { status: "warn", fact: "Strong seller-exit anomaly (unverified)" };
  if (level === "moderate") return { status: "info", fact: "Moderate seller-exit anomaly (unverified)" };
  // Reached when seller exits are neither strong nor moderate, or have no level at all. Rapid
  // turnover changes the wording but not the status.
  const isChurning = findings.rapid_churn?.level === "repeated";
  return { status: "info", fact: isChurning ? "Repeated rapid seller turnover" : "No unusual seller exits" };
}

const PATTERNS_TITLE = "Patterns in marketplace history";

export function sellerExitPatternsLine(state: IpRiskCheckState | undefined): IpCheckLine {
  if (!state) return { status: "unknown", text: `${PATTERNS_TITLE} not checked` };
  if (state.kind !== "ready")
    return { status: "unknown", text: `${PATTERNS_TITLE}: ${UNFINISHED_CHECK_TEXTS[state.kind].line}` };
  const { category, findings, headline } = state.assessment;
  // Tests the overall category, and the note prevents a lack of data from being read as a good
  // result.
  if (category === "insufficient_data")
    return {
      status: "unknown",
      text: `${PATTERNS_TITLE}: not enough history to read`,
      note: "That is not a sign of low risk.",
    };
  // Prefers the specific seller-exit label, then the category's label. It is lower-cased below
  // because it follows a colon.
  const label = findings?.seller_exit?.label ?? IP_RISK_CATEGORIES[category]?.label ?? "Unknown";
  return {
    status: sellerExitPatternsFact(state).status,
    text: `${PATTERNS_TITLE}: ${label.toLowerCase()}`,
    note: headline || undefined,
  };
}

const NO_DATES = "The list has no dates or counts.";
/**
 * Joins names in British style, as in "A, B and C". An empty list gives an empty string, which the
 * callers use to leave out a whole phrase.
 */
const formatList = (items: string[]) => new Intl.ListFormat("en-GB").format(items);
/**
 * Metrics are untyped, so anything that isn't a string counts as an empty list.
 */
const parseList = (metric: unknown) => (typeof metric === "string" ? splitAndTrim(metric, ",") : []);

export function reportedComplaintsLine(
  section: RiskAnalysisSection | undefined,
  brandComplaints: ProductAnalysis["brand_complaints"],
): IpCheckLine {
  // The brand's own complaint record wins over the section. Tones other than "bad" and "warn"
  // become "info", and a product without a brand is "unknown" because there was nothing to look
  // up.
  if (brandComplaints) {
    const status =
      brandComplaints.tone === "bad" || brandComplaints.tone === "warn" ? brandComplaints.tone : "info";
    return {
      status: brandComplaints.status === "no_brand" ? "unknown" : status,
      text: brandComplaints.label.replace(/\.$/, ""),
      note: brandComplaints.note || NO_DATES,
    };
  }
  if (!section) return { status: "unknown", text: "Reported-complaints list not checked for this analysis" };

  const { current_marketplace, flagged_amazon_marketplaces, flagged_other_platforms } = section.metrics ?? {};
  const currentMarketplace = typeof current_marketplace === "string" ? current_marketplace : "";
  const marketplaces = parseList(flagged_amazon_marketplaces);
  const platforms = formatList(parseList(flagged_other_platforms));
  const note = platforms ? `${NO_DATES} Also listed for ${platforms} (another platform).` : NO_DATES;

  if (section.status === "reported_here") {
    // For the current marketplace "UK" and the flagged list "UK, DE", the text ends "for UK, and
    // for DE". Without a current marketplace the first flagged one is named, and the filter keeps
    // it from appearing twice.
    const marketplace = currentMarketplace || marketplaces[0] || "this marketplace";
    const others = formatList(marketplaces.filter((name) => name !== marketplace));
    return {
      status: "bad",
      text: `On the reported-complaints list for ${marketplace}${others && `, and for ${others}`}`,
      note,
    };
  }
  // A report elsewhere is only a "warn". The text names the marketplaces that have one and, if
  // known, the current one that doesn't.
  if (section.status === "cross_marketplace") {
    return {
      status: "warn",
      text: `On the reported-complaints list for ${formatList(marketplaces)}${currentMarketplace && `, not for ${currentMarketplace}`}`,
      note: `Reports aren't carried from one marketplace to another. ${note}`,
    };
  }
  // Must come before the final return, which would otherwise claim that the brand isn't on the
  // list although no lookup took place.
  if (section.source === "none") {
    return {
      status: "unknown",
      text: "Reported-complaints list not checked",
      note: "The listing has no usable brand name to look up.",
    };
  }
  // Absence from the list is "info" rather than "ok".
  return {
    status: "info",
    text: `Not on the reported-complaints list${currentMarketplace && ` for ${currentMarketplace}`}`,
    note,
  };
}
