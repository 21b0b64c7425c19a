import { z } from "zod";
import type { ProductIdType, ProductSearchResult } from "#core/api/records/research.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getCheckDigit, removeLeadingZeros } from "#service/world/products.ts";
import type { Product, World } from "#service/world/world.ts";
import { MAX_FOUND_PRODUCTS } from "#ui/product/found-products.ts";
import { createProvenance, toCatalogItem } from "./catalog.ts";
import { getEverydayNames } from "./everyday-names.ts";

const searchFields = z.object({
  q: z.string().trim().min(2).max(200),
  id_type: z.enum(["AUTO", "ASIN", "UPC", "EAN", "ISBN", "KEYWORD"]).default("AUTO"),
});
type Search = z.output<typeof searchFields>;

/**
 * The format of each identifier, and its full length. The formats allow missing leading zeros, because spreadsheets
 * drop them.
 */
const IDENTIFIER_FORMATS: { type: ProductIdType; pattern: RegExp; rule: string; length: number }[] = [
  { type: "ASIN", pattern: /^[A-Z0-9]{10}$/, rule: "An ASIN has 10 letters and digits.", length: 10 },
  {
    type: "ISBN",
    pattern: /^(97[89]\d{10}|\d{8,9}[\dX])$/,
    rule: "An ISBN has 10 or 13 digits.",
    length: 10,
  },
  { type: "UPC", pattern: /^\d{9,12}$/, rule: "A UPC has 12 digits.", length: 12 },
  { type: "EAN", pattern: /^\d{8,13}$/, rule: "An EAN has 13 or 8 digits.", length: 13 },
];

type Interpretation = Pick<ProductSearchResult, "normalized" | "detected_type">;

/** Returns the possible interpretations of the search text, most likely first. */
function interpretSearch({ q, id_type }: Search): Interpretation[] {
  // Remove the spaces and hyphens that printed barcodes contain.
  const code = (/^[\d\s-]+x?$/i.test(q) ? q.replace(/[\s-]/g, "") : q).toUpperCase();
  const formats = IDENTIFIER_FORMATS.filter(({ type, pattern }) => {
    if (id_type !== "AUTO") return type === id_type;
    // Any word with 10 letters could be an ASIN, so only detect those that start with B0.
    return pattern.test(code) && (type !== "ASIN" || code.startsWith("B0"));
  });
  if (formats.length === 0) return [{ normalized: q, detected_type: "KEYWORD" }];
  return formats.map(({ type, pattern, rule, length }) => {
    if (!pattern.test(code)) rejectRequest(422, rule);
    const isShortEan = code.length === 8;
    const fullCode = isShortEan ? code : code.padStart(length, "0");
    const isShortIsbn = type === "ISBN" && fullCode.length === 10;
    return { normalized: isShortIsbn ? toIsbn13(fullCode) : fullCode, detected_type: type };
  });
}

function toIsbn13(isbn: string): string {
  const digits = `978${isbn.slice(0, 9)}`;
  return digits + getCheckDigit(digits);
}

interface SearchTexts {
  catalogText: string;
  /** Also contains other names for the product. */
  textWithEverydayNames: string;
}

const textCache = new WeakMap<Product, SearchTexts>();

/** Returns the text that a keyword search covers, with and without everyday names for the product. */
function getSearchTexts(product: Product): SearchTexts {
  const cachedTexts = textCache.get(product);
  if (cachedTexts) return cachedTexts;
  const { title, category, subcategory, asin, upc, ean } = product;
  const catalogText = [title, category.name, subcategory, asin, upc, ean].join(" ").toLowerCase();
  const newTexts = {
    catalogText,
    textWithEverydayNames: `${catalogText} ${getEverydayNames(product)}`,
  };
  textCache.set(product, newTexts);
  return newTexts;
}

/** Plural endings, and a pattern for the singular endings they replace. */
const PLURALS: [RegExp, string][] = [
  [/ies$/, "(y|ie)"],
  [/ves$/, "(f|v)e?"],
  [/(?<=s|x|z|ch|sh)es$/, ""],
  [/(?<![sui])s$/, ""],
];
const FILLER_WORD = /^(a|an|and|for|in|of|the|to|with|&)$/;

const escapeWord = (word: string) => word.replace(/\W/g, "\\$&");

/** Returns a pattern for the singular of a plural word. Returns null for other words. */
function createSingularPattern(word: string): string | null {
  const plural = PLURALS.find(([ending]) => word.length > 3 && ending.test(word));
  if (!plural) return null;
  const [ending, singularEnding] = plural;
  return `${escapeWord(word.replace(ending, ""))}${singularEnding}(?![a-z])`;
}

/** "lamp" matches "Lamps" but not "Clamps". "lamps" also matches "Lamp". */
function createWordPattern(word: string, { isWhole }: { isWhole: boolean }): RegExp {
  const wordPattern = isWhole ? `${escapeWord(word)}(e?s)?(?![a-z])` : escapeWord(word);
  const singularPattern = createSingularPattern(word);
  const pattern = singularPattern ? `${wordPattern}|${singularPattern}` : wordPattern;
  return new RegExp(`(?<![a-z\\d])(${pattern})`);
}

/**
 * Finds the products that contain every word. If there are none, this looks for the words in everyday product names,
 * and then for longer words that start with them.
 */
function searchByKeywords(world: World, words: readonly string[]): Product[] {
  const filterProducts = (patterns: RegExp[], textKey: keyof SearchTexts) =>
    world.products.filter((product) =>
      patterns.every((pattern) => pattern.test(getSearchTexts(product)[textKey])),
    );
  const wholeWords = words.map((word) => createWordPattern(word, { isWhole: true }));
  const matches = filterProducts(wholeWords, "catalogText");
  if (matches.length > 0) return matches;
  const everydayMatches = filterProducts(wholeWords, "textWithEverydayNames");
  if (everydayMatches.length > 0) return everydayMatches;
  const wordStarts = words.map((word) => createWordPattern(word, { isWhole: false }));
  return filterProducts(wordStarts, "catalogText");
}

function getKeywords(text: string): string[] {
  const words = text.toLowerCase().split(/\s+/);
  const keywords = words.map((word) => word.replace(/['’]s?$/, "")).filter((word) => !FILLER_WORD.test(word));
  return keywords.length > 0 ? keywords : words;
}

function findProducts(world: World, { normalized, detected_type }: Interpretation): Product[] {
  if (detected_type === "KEYWORD") return searchByKeywords(world, getKeywords(normalized));
  const code = removeLeadingZeros(normalized);
  const hasCode = ({ asin, upc, ean }: Product) =>
    [asin, upc, ean].some((it) => removeLeadingZeros(it) === code);
  return world.searchProducts(code).filter(hasCode);
}

function searchCatalog(workspace: Workspace, request: Search): ProductSearchResult {
  const { world } = workspace;
  const interpretations = interpretSearch(request).map((interpretation) => ({
    ...interpretation,
    matchingProducts: findProducts(world, interpretation),
  }));
  const { normalized, detected_type, matchingProducts } =
    interpretations.find((it) => it.matchingProducts.length > 0) ?? interpretations[0]!;
  const rankedProducts = sortBy(matchingProducts, (product) => world.getMarket(product).rank);
  return {
    query: request.q,
    normalized,
    detected_type,
    source: createProvenance(workspace, workspace.clock.now()).source,
    // Amazon's catalog only returns the first page of results.
    items: rankedProducts
      .slice(0, MAX_FOUND_PRODUCTS)
      .map((product) => toCatalogItem(workspace, product, workspace.clock.now())),
  };
}

const getResults = defineState("research.searches", (_: Workspace) => new Map<string, ProductSearchResult>());
const getSearchKey = ({ q, id_type }: Search) => `${id_type} ${q}`;

export const searchRoutes = [
  get(
    "/products/search",
    "member",
    ({ workspace, parseQuery }) =>
      getResults(workspace).get(getSearchKey(parseQuery(searchFields))) ??
      rejectRequest(404, { code: "not_run", reason: "This search hasn't been run." }),
  ),
  post(
    "/products/search",
    { permission: "member", requirements: ["amazon"], audit: false },
    ({ workspace, parseBody }) => {
      const request = parseBody(searchFields);
      const result = searchCatalog(workspace, request);
      getResults(workspace).set(getSearchKey(request), result);
      return result;
    },
  ),
];
