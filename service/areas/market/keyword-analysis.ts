import { z } from "zod";
import type { KeywordCoverage, ListingFinding, ListingKeywordAnalysis } from "#core/api/records/market.ts";
import { ASKS_AMAZON } from "#service/areas/research/catalog.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { get, post } from "#service/kernel/route.ts";
import { shareOf } from "#service/kernel/statistics.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { countOf } from "#shared/format.ts";
import { askAmazonFor } from "./ask-amazon.ts";
import { listingTextOf } from "./listing-text.ts";

const MOST_KEYWORDS = 500;
const TITLE_LENGTH = { short: 60, most: 200 };
const BULLETS = 5;

export const keywordsField = z.array(z.string().trim().max(200, "A keyword has at most 200 characters."));

const isCovered = ({ in_title, in_bullets, in_description }: KeywordCoverage) =>
  in_title || in_bullets || in_description;

function named(entries: readonly KeywordCoverage[]): string {
  const first = entries.slice(0, 5).map(({ keyword }) => `“${keyword}”`);
  return (
    first.join(", ") + (entries.length > first.length ? ` and ${entries.length - first.length} more` : "")
  );
}

/** Returns the findings, most serious first. */
function findingsOf(
  { title, bullets, description }: ReturnType<typeof listingTextOf>,
  coverage: KeywordCoverage[],
): ListingFinding[] {
  const missing = coverage.filter((it) => !isCovered(it));
  const inTitle = coverage.filter((it) => it.in_title);
  const buried = coverage.filter((it) => it.in_description && !it.in_title && !it.in_bullets);
  const hasKeywords = coverage.length > 0;
  const { length } = title;
  const rules: [applies: boolean, level: string, message: string][] = [
    [missing.length > 0, "issue", `Nowhere in the listing: ${named(missing)}.`],
    [hasKeywords && inTitle.length === 0, "issue", "None of your keywords are in the title."],
    [
      length > TITLE_LENGTH.most,
      "issue",
      `The title has ${length} characters; Amazon allows ${TITLE_LENGTH.most}.`,
    ],
    [buried.length > 0, "warn", `Only in the description, which few shoppers read: ${named(buried)}.`],
    [
      length < TITLE_LENGTH.short,
      "warn",
      `The title uses ${length} of ${TITLE_LENGTH.most} characters, so there is room for more keywords.`,
    ],
    [bullets.length < BULLETS, "warn", `Only ${bullets.length} of ${BULLETS} bullet points are used.`],
    [description === "", "warn", "The listing has no description."],
    [hasKeywords && missing.length === 0, "good", "Every keyword is in the listing."],
    [inTitle.length > 0, "good", `The title contains ${countOf(inTitle.length, "keyword")}.`],
    [bullets.length >= BULLETS, "good", `All ${BULLETS} bullet points are used.`],
  ];
  return rules.flatMap(([applies, level, message]) => (applies ? { level, message } : []));
}

function analysisOf({ mode }: Workspace, product: Product, asked: readonly string[]): ListingKeywordAnalysis {
  const text = listingTextOf(product);
  const spellings = Map.groupBy(asked.filter(Boolean), (keyword) => keyword.toLowerCase());
  const coverage = Array.from(spellings, ([lower, [first]]): KeywordCoverage => {
    const holds = (words: string) => words.toLowerCase().includes(lower);
    return {
      keyword: first!,
      in_title: holds(text.title),
      in_bullets: text.bullets.some(holds),
      in_description: holds(text.description),
    };
  });
  return {
    asin: product.asin,
    title: text.title,
    title_length: text.title.length,
    brand: product.brand,
    bullets: text.bullets,
    keywords_analyzed: coverage.length,
    keywords_dropped: asked.length - coverage.length,
    coverage_pct: shareOf(coverage, isCovered),
    coverage,
    findings: findingsOf(text, coverage),
    source: mode === "demo" ? "Sample data" : "The listing's public text in Amazon's catalog",
    note: "Only the listing's owner can see its hidden search terms, so they aren't checked.",
  };
}

export const keywordAnalysisRoutes = [
  post("/keywords/analyze/:asin", ASKS_AMAZON, async ({ workspace, params, body }) => {
    const { keywords } = body(z.object({ keywords: keywordsField.min(1).max(MOST_KEYWORDS) }));
    return analysisOf(workspace, await askAmazonFor(workspace, params.asin, SECOND / 4), keywords);
  }),
  get("/keywords/unavailable", "member", () => ({
    search_volume:
      "Amazon doesn't publish search volumes. Brand owners get a search frequency rank in “What shoppers search”.",
    reverse_asin: "No authorized source shows which searches another seller's product ranks for.",
    competitor_ads: "Amazon only shows bids and ad spend to the advertiser.",
  })),
];
