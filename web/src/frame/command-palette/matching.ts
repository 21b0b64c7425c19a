/*
 * Decides what a typed query could mean: a page, a product or a question for the assistant. Pages
 * get a score from fixed tiers, and ranking drops those with 0 and sorts the rest, while the
 * product and question checks mainly look at the text itself. Queries and page texts go through
 * the same normalization, so case and accents don't affect page matches.
 */
import { isAsin } from "#shared/format.ts";
import type { CatalogPage } from "../navigation/catalog.ts";

type Searchable = Pick<CatalogPage, "href" | "label" | "description" | "keywords" | "area">;

/** Additional search terms for pages. Users can also search for the name of a page's group. */
const PAGE_AREA_WORDS: Readonly<Record<string, string>> = {
  "/": "overview",
  "/notifications": "overview",
  "/alerts": "overview",
  "/assistant": "overview",
  "/keepa": "discover",
  "/brands": "discover",
  "/sellers": "discover",
  "/competitors": "discover",
  "/subcategories": "discover",
  "/leads": "library",
  "/watchlists": "library",
  "/saved": "library",
  "/reports": "library",
  "/integrations": "workspace",
  "/settings": "workspace",
};

/** Converts to lower case and removes accents. */
export const normalizeSearchText = (text: string): string =>
  text
    .toLowerCase()
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .trim();

export const searchWords = (text: string): string[] =>
  normalizeSearchText(text)
    .split(/[^a-z0-9]+/)
    .filter(Boolean);

/** Returns how well a page matches a query, or 0 if it doesn't. */
export function pageMatchScore(page: Searchable, query: string): number {
  const normalizedQuery = normalizeSearchText(query);
  // An empty string would otherwise count as the start of every label.
  if (!normalizedQuery) return 0;
  const words = searchWords(query);
  const label = normalizeSearchText(page.label);
  const labelWords = searchWords(page.label);
  const keywords = page.keywords.map(normalizeSearchText);
  const area = normalizeSearchText(`${page.area ?? ""} ${PAGE_AREA_WORDS[page.href] ?? ""}`);
  const searchableText = [label, ...keywords, normalizeSearchText(page.description), area].join(" ");

  // Each word must occur somewhere, but the words may come from different fields. The checks below
  // run from the strongest match to the weakest, and the first that holds sets the score.
  if (!words.every((word) => searchableText.includes(word))) return 0;
  if (label === normalizedQuery) return 1000;
  // The cap keeps these matches between 700 and 799, above the next tier, and shorter labels score
  // higher. "set" and "Settings" give 800 - 5 = 795.
  if (label.startsWith(normalizedQuery)) return 800 - Math.min(label.length - normalizedQuery.length, 100);
  if (words.every((word) => labelWords.some((labelWord) => labelWord.startsWith(word)))) return 600;
  if (keywords.includes(normalizedQuery)) return 500;
  if (keywords.some((keyword) => keyword.startsWith(normalizedQuery))) return 400;
  if (words.every((word) => [label, ...keywords].some((text) => text.includes(word)))) return 300;
  // The rest, such as words found just in the description, scores 100.
  return area.includes(normalizedQuery) ? 200 : 100;
}

/** Returns the pages that match a query, best match first. */
export const rankPages = <T extends Searchable>(pages: readonly T[], query: string): T[] =>
  pages
    .map((page) => ({ page, score: pageMatchScore(page, query) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ page }) => page);

/** Whether the text could be an ASIN, a barcode or an ISBN. */
export function looksLikeProductId(text: string): boolean {
  const id = text.trim();
  // The last pattern is needed for ISBNs that end in X: nine digits and a check character, with
  // 978 or 979 in front in the long form.
  return isAsin(id) || /^\d{8,14}$/.test(id) || /^(97[89])?\d{9}[\dx]$/i.test(id);
}

export const shouldOfferProductSearch = (query: string, pageMatchCount: number): boolean =>
  looksLikeProductId(query) || (pageMatchCount === 0 && query.trim().length >= 3);

const QUESTION_OPENERS = [
  ...["what", "whats", "what's", "which", "who", "why", "how", "when", "where"],
  ...["is", "are", "am", "can", "could", "do", "does", "did", "should", "would", "will"],
  ...["show me", "list", "compare", "tell me", "find me", "give me"],
];
/**
 * The lookahead makes sure that the opener ends there, so "is it" matches and "island" doesn't. A
 * plain \b would take an accented letter for the end of a word.
 */
const QUESTION_START = new RegExp(`^(?:${QUESTION_OPENERS.join("|")})(?![\\p{L}\\p{N}_])`, "iu");

export function looksLikeQuestion(text: string): boolean {
  const question = text.trim();
  if (question.length < 3) return false;
  return question.endsWith("?") || QUESTION_START.test(question) || searchWords(question).length >= 5;
}
