import { z } from "zod";
import type { ProductIdType, ProductSearchResult } from "#core/api/records/research.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { bareCode, checkDigit } from "#service/world/products.ts";
import type { Product, World } from "#service/world/world.ts";
import { MOST_FOUND } from "#ui/product/found-products.ts";
import { catalogItem, provenanceOf } from "./catalog.ts";
import { everydayNames } from "./everyday-names.ts";

const search = z.object({
  q: z.string().trim().min(2).max(200),
  id_type: z.enum(["AUTO", "ASIN", "UPC", "EAN", "ISBN", "KEYWORD"]).default("AUTO"),
});
type Search = z.output<typeof search>;

/**
 * The format of each identifier, and its full length. The formats allow missing leading zeros, because spreadsheets
 * drop them.
 */
const FORMS: [type: ProductIdType, form: RegExp, rule: string, length?: number][] = [
  ["ASIN", /^[A-Z0-9]{10}$/, "An ASIN has 10 letters and digits."],
  ["ISBN", /^(97[89]\d{10}|\d{8,9}[\dX])$/, "An ISBN has 10 or 13 digits.", 10],
  ["UPC", /^\d{9,12}$/, "A UPC has 12 digits.", 12],
  ["EAN", /^\d{8,13}$/, "An EAN has 13 or 8 digits.", 13],
];

type Identified = Pick<ProductSearchResult, "normalized" | "detected_type">;

/** Returns the possible interpretations of the search text, most likely first. */
function readingsOf({ q, id_type }: Search): Identified[] {
  // Remove the spaces and hyphens that printed barcodes contain.
  const code = (/^[\d\s-]+x?$/i.test(q) ? q.replace(/[\s-]/g, "") : q).toUpperCase();
  const forms = FORMS.filter(([type, form]) =>
    id_type === "AUTO" ? form.test(code) && (type !== "ASIN" || code.startsWith("B0")) : type === id_type,
  );
  if (forms.length === 0) return [{ normalized: q, detected_type: "KEYWORD" }];
  return forms.map(([type, form, rule, length = 0]) => {
    if (!form.test(code)) refuse(422, rule);
    const whole = code.length === 8 ? code : code.padStart(length, "0");
    const isShortIsbn = type === "ISBN" && whole.length === 10;
    return { normalized: isShortIsbn ? longIsbn(whole) : whole, detected_type: type };
  });
}

function longIsbn(isbn: string): string {
  const digits = `978${isbn.slice(0, 9)}`;
  return digits + checkDigit(digits);
}

interface Texts {
  own: string;
  /** Includes other names for the product. */
  everyday: string;
}

const texts = new WeakMap<Product, Texts>();

/** Returns the text that a keyword search covers, with and without everyday names for the product. */
function textsOf(product: Product): Texts {
  const known = texts.get(product);
  if (known) return known;
  const { title, category, subcategory, asin, upc, ean } = product;
  const own = [title, category.name, subcategory, asin, upc, ean].join(" ").toLowerCase();
  const made = { own, everyday: `${own} ${everydayNames(product)}` };
  texts.set(product, made);
  return made;
}

/** Plural endings, and a pattern for the singular endings they replace. */
const PLURALS: [RegExp, string][] = [
  [/ies$/, "(y|ie)"],
  [/ves$/, "(f|v)e?"],
  [/(?<=s|x|z|ch|sh)es$/, ""],
  [/(?<![sui])s$/, ""],
];
const FILLERS = /^(a|an|and|for|in|of|the|to|with|&)$/;

const escaped = (word: string) => word.replace(/\W/g, "\\$&");

/** "lamp" matches "Lamps" but not "Clamps". "lamps" also matches "Lamp". */
function formOf(word: string, isWhole: boolean): RegExp {
  const [ending, singular] = PLURALS.find(([plural]) => word.length > 3 && plural.test(word)) ?? [];
  const one = ending ? `|${escaped(word.replace(ending, ""))}${singular}(?![a-z])` : "";
  return new RegExp(`(?<![a-z\\d])(${escaped(word)}${isWhole ? "(e?s)?(?![a-z])" : ""}${one})`);
}

/**
 * Finds the products that contain every word. If there are none, this looks for the words in everyday product names,
 * and then for longer words that start with them.
 */
function keywordSearch(world: World, words: readonly string[]): Product[] {
  const [whole, begun] = [true, false].map((isWhole) => words.map((word) => formOf(word, isWhole)));
  const holding = (forms: RegExp[] = [], name: keyof Texts) =>
    world.products.filter((product) => forms.every((form) => form.test(textsOf(product)[name])));
  const own = holding(whole, "own");
  if (own.length > 0) return own;
  const called = holding(whole, "everyday");
  return called.length > 0 ? called : holding(begun, "own");
}

function wordsOf(text: string): string[] {
  const words = text.toLowerCase().split(/\s+/);
  const telling = words.map((word) => word.replace(/['’]s?$/, "")).filter((word) => !FILLERS.test(word));
  return telling.length > 0 ? telling : words;
}

function find(world: World, { normalized, detected_type }: Identified): Product[] {
  if (detected_type === "KEYWORD") return keywordSearch(world, wordsOf(normalized));
  const code = bareCode(normalized);
  const isWhole = ({ asin, upc, ean }: Product) => [asin, upc, ean].some((it) => bareCode(it) === code);
  return world.search(code).filter(isWhole);
}

function lookUp(workspace: Workspace, request: Search): ProductSearchResult {
  const { world } = workspace;
  const readings = readingsOf(request).map((reading) => ({ ...reading, found: find(world, reading) }));
  const { normalized, detected_type, found } = readings.find((it) => it.found.length > 0) ?? readings[0]!;
  const products = found
    .map((product) => ({ product, rank: world.market(product).rank }))
    .sort((a, b) => (a.rank ?? Number.POSITIVE_INFINITY) - (b.rank ?? Number.POSITIVE_INFINITY));
  return {
    query: request.q,
    normalized,
    detected_type,
    source: provenanceOf(workspace, workspace.clock.now()).source,
    // Amazon's catalog only returns the first page of results.
    items: products
      .slice(0, MOST_FOUND)
      .map(({ product }) => catalogItem(workspace, product, workspace.clock.now())),
  };
}

const results = stateOf("research.searches", (_: Workspace) => new Map<string, ProductSearchResult>());
const keyOf = ({ q, id_type }: Search) => `${id_type} ${q}`;

export const searchRoutes = [
  get(
    "/products/search",
    "member",
    ({ workspace, query }) =>
      results(workspace).get(keyOf(query(search))) ??
      refuse(404, { code: "not_run", reason: "This search hasn't been run." }),
  ),
  post("/products/search", { right: "member", needs: ["amazon"], audit: false }, ({ workspace, body }) => {
    const request = body(search);
    const result = lookUp(workspace, request);
    results(workspace).set(keyOf(request), result);
    return result;
  }),
];
