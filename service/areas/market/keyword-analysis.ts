/*
 * Checks which of the given keywords appear in a listing's title, bullet points and description,
 * and derives findings from that. The POST route validates the keywords, fetches the listing and
 * passes both to `analyzeListing`, which computes the coverage of each distinct keyword.
 * `getFindings` then applies a fixed set of rules to the coverage and the text. Nothing is stored,
 * so each request starts from scratch.
 */
import { z } from "zod";
import type { KeywordCoverage, ListingFinding, ListingKeywordAnalysis } from "#core/api/records/market.ts";
import { AMAZON_READ_OPTIONS } from "#service/areas/research/catalog.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { get, post } from "#service/kernel/route.ts";
import { getPercentage } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { formatCount } from "#shared/format.ts";
import { fetchListing } from "./fetch-listing.ts";
import { createListingText } from "./listing-text.ts";

const MAX_KEYWORDS = 500;
/**
 * Both limits are inclusive: a title of 60 to 200 characters gets no finding about its length.
 */
const TITLE_LENGTH = { min: 60, max: 200 };
const MAX_BULLETS = 5;

/**
 * Keywords are trimmed before their length is checked. Empty ones pass, and the analysis drops
 * them later. The array itself has no size limit here, so each user of this field adds its own.
 */
export const keywordsField = z.array(z.string().trim().max(200, "A keyword has at most 200 characters."));

/**
 * Shared by the findings and the coverage percentage, so that both agree on what counts as
 * covered.
 */
const isCovered = ({ in_title, in_bullets, in_description }: KeywordCoverage) =>
  in_title || in_bullets || in_description;

/**
 * Seven keywords give five in quotation marks followed by “and 2 more”. An empty list gives an
 * empty string.
 */
function formatKeywords(entries: readonly KeywordCoverage[]): string {
  const shownKeywords = entries.slice(0, 5).map(({ keyword }) => `“${keyword}”`);
  return (
    shownKeywords.join(", ") +
    (entries.length > shownKeywords.length ? ` and ${entries.length - shownKeywords.length} more` : "")
  );
}

/** Returns the findings, most serious first. */
function getFindings(
  { title, bullets, description }: ReturnType<typeof createListingText>,
  coverage: KeywordCoverage[],
): ListingFinding[] {
  const missingKeywords = coverage.filter((it) => !isCovered(it));
  const titleKeywords = coverage.filter((it) => it.in_title);
  // A keyword that is also in the title or a bullet point is left out, since the warning is about
  // keywords that few shoppers get to see.
  const descriptionOnlyKeywords = coverage.filter(
    (it) => it.in_description && !it.in_title && !it.in_bullets,
  );
  // Without this check, an empty coverage would count as nothing missing and earn the finding that
  // every keyword is in the listing.
  const hasKeywords = coverage.length > 0;
  const { length: titleLength } = title;
  // The order of the rules is the order of the findings, so a new rule belongs among those of its
  // level. Every message is built even if its rule doesn't apply, so it must also work with empty
  // lists.
  const rules: [applies: boolean, level: string, message: string][] = [
    [missingKeywords.length > 0, "issue", `Nowhere in the listing: ${formatKeywords(missingKeywords)}.`],
    [hasKeywords && titleKeywords.length === 0, "issue", "None of your keywords are in the title."],
    [
      titleLength > TITLE_LENGTH.max,
      "issue",
      `The title has ${titleLength} characters; Amazon allows ${TITLE_LENGTH.max}.`,
    ],
    [
      descriptionOnlyKeywords.length > 0,
      "warn",
      `Only in the description, which few shoppers read: ${formatKeywords(descriptionOnlyKeywords)}.`,
    ],
    [
      titleLength < TITLE_LENGTH.min,
      "warn",
      `The title uses ${titleLength} of ${TITLE_LENGTH.max} characters, so there is room for more keywords.`,
    ],
    [
      bullets.length < MAX_BULLETS,
      "warn",
      `Only ${bullets.length} of ${MAX_BULLETS} bullet points are used.`,
    ],
    [description === "", "warn", "The listing has no description."],
    [hasKeywords && missingKeywords.length === 0, "good", "Every keyword is in the listing."],
    [titleKeywords.length > 0, "good", `The title contains ${formatCount(titleKeywords.length, "keyword")}.`],
    [bullets.length >= MAX_BULLETS, "good", `All ${MAX_BULLETS} bullet points are used.`],
  ];
  return rules.filter(([applies]) => applies).map(([, level, message]) => ({ level, message }));
}

/**
 * Compares keywords without regard to case, but reports each one as it was first written.
 */
function analyzeListing(
  { mode }: Workspace,
  product: Product,
  keywords: readonly string[],
): ListingKeywordAnalysis {
  const text = createListingText(product);
  // Blank keywords are removed first, then spellings that differ only in case are merged. “Gift”,
  // “gift”, “mug” and an empty string leave two keywords, with two counted as dropped. The map
  // keeps the order in which the keywords were given.
  const spellings = Map.groupBy(keywords.filter(Boolean), (keyword) => keyword.toLowerCase());
  const coverage = Array.from(spellings, ([lowerCaseKeyword, [firstSpelling]]): KeywordCoverage => {
    // Looks for the keyword as one piece of text: “water bottle” needs both words side by side,
    // and “cup” is also found in “cupboard”. Bullet points are searched one at a time, so a match
    // can't span two of them.
    const includesKeyword = (passage: string) => passage.toLowerCase().includes(lowerCaseKeyword);
    return {
      keyword: firstSpelling!,
      in_title: includesKeyword(text.title),
      in_bullets: text.bullets.some(includesKeyword),
      in_description: includesKeyword(text.description),
    };
  });
  return {
    asin: product.asin,
    title: text.title,
    title_length: text.title.length,
    brand: product.brand,
    bullets: text.bullets,
    keywords_analyzed: coverage.length,
    keywords_dropped: keywords.length - coverage.length,
    coverage_pct: getPercentage(coverage, isCovered),
    coverage,
    findings: getFindings(text, coverage),
    source: mode === "demo" ? "Sample data" : "The listing's public text in Amazon's catalog",
    note: "Only the listing's owner can see its hidden search terms, so they aren't checked.",
  };
}

export const keywordAnalysisRoutes = [
  post("/keywords/analyze/:asin", AMAZON_READ_OPTIONS, async ({ workspace, params, parseBody }) => {
    // Runs before the fetch, so an invalid body is rejected without waiting for the simulated
    // response.
    const { keywords } = parseBody(z.object({ keywords: keywordsField.min(1).max(MAX_KEYWORDS) }));
    return analyzeListing(workspace, await fetchListing(workspace, params.asin, SECOND / 4), keywords);
  }),
  get("/keywords/unavailable", "member", () => ({
    search_volume:
      "Amazon doesn't publish search volumes. Brand owners get a search frequency rank in “What shoppers search”.",
    reverse_asin: "No authorized source shows which searches another seller's product ranks for.",
    competitor_ads: "Amazon only shows bids and ad spend to the advertiser.",
  })),
];
