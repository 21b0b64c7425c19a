import { z } from "zod";
import type { ProductIdType, ProductSearchResult } from "#core/api/records/research.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { checkDigit } from "#service/world/products.ts";
import type { Product, World } from "#service/world/world.ts";
import { catalogItem, provenanceOf } from "./catalog.ts";
import { everydayNames, missedNames } from "./everyday-names.ts";

const search = z.object({
  q: z.string().trim().min(2).max(200),
  id_type: z.enum(["AUTO", "ASIN", "UPC", "EAN", "ISBN", "KEYWORD"]).default("AUTO"),
});
type Search = z.output<typeof search>;

/** What each kind of identifier looks like. */
const FORMS: [type: ProductIdType, form: RegExp, rule: string][] = [
  ["ASIN", /^[A-Z0-9]{10}$/, "An ASIN has 10 letters and digits."],
  ["ISBN", /^(97[89]\d{10}|\d{9}[\dX])$/, "An ISBN has 10 or 13 digits."],
  ["UPC", /^\d{12}$/, "A UPC has 12 digits."],
  ["EAN", /^(\d{13}|\d{8})$/, "An EAN has 13 or 8 digits."],
];

function identify({ q, id_type }: Search): Pick<ProductSearchResult, "normalized" | "detected_type"> {
  // Printed barcodes have spaces and hyphens.
  const code = (/^[\d\s-]+x?$/i.test(q) ? q.replace(/[\s-]/g, "") : q).toUpperCase();
  const found = FORMS.find(([type, form]) =>
    id_type === "AUTO" ? form.test(code) && (type !== "ASIN" || code.startsWith("B0")) : type === id_type,
  );
  if (!found) return { normalized: q, detected_type: "KEYWORD" };
  const [type, form, rule] = found;
  if (!form.test(code)) refuse(422, rule);
  const isShortIsbn = type === "ISBN" && code.length === 10;
  return { normalized: isShortIsbn ? longIsbn(code) : code, detected_type: type };
}

function longIsbn(isbn: string): string {
  const digits = `978${isbn.slice(0, 9)}`;
  return digits + checkDigit(digits);
}

/** A catalog search ends after its first page. */
const MOST_ITEMS = 20;

const texts = new WeakMap<Product, string>();

/** All that a keyword may stand in. */
function textOf(product: Product): string {
  const { title, category, subcategory, asin, upc, ean } = product;
  const text =
    texts.get(product) ??
    [title, category.name, subcategory, asin, upc, ean, everydayNames(product)].join(" ").toLowerCase();
  texts.set(product, text);
  return text;
}

/** The endings of a plural, and those that its singular may have. */
const PLURALS: [RegExp, string][] = [
  [/ies$/, "(y|ie)"],
  [/ves$/, "(f|v)e?"],
  [/(?<=s|x|z|ch|sh)es$/, ""],
  [/(?<![sui])s$/, ""],
];
const FILLERS = /^(a|an|and|for|in|of|the|to|with|&)$/;

const escaped = (word: string) => word.replace(/\W/g, "\\$&");

/** "lamp" finds "Lamps", but no "Clamps"; "lamps" finds "Lamp" too. */
function formOf(word: string): RegExp {
  const [ending, singular] = PLURALS.find(([plural]) => word.length > 3 && plural.test(word)) ?? [];
  const one = ending ? `|${escaped(word.replace(ending, ""))}${singular}(?![a-z])` : "";
  return new RegExp(`(?<![a-z])(${escaped(word)}${one})`);
}

function keywordSearch({ products }: World, text: string): Product[] {
  const words = text.toLowerCase().split(/\s+/);
  const telling = words.filter((word) => !FILLERS.test(word));
  const forms = (telling.length > 0 ? telling : words).map(formOf);
  const holding = (textIn: (product: Product) => string) =>
    products.filter((product) => forms.every((form) => form.test(textIn(product))));
  const found = holding(textOf);
  return found.length > 0 ? found : holding((product) => `${textOf(product)} ${missedNames(product)}`);
}

function lookUp(workspace: Workspace, request: Search): ProductSearchResult {
  const { normalized, detected_type } = identify(request);
  const { world } = workspace;
  const isWhole = ({ asin, upc, ean }: Product) => [asin, upc, ean].includes(normalized);
  const found =
    detected_type === "KEYWORD" ? keywordSearch(world, normalized) : world.search(normalized).filter(isWhole);
  const products = found
    .map((product) => ({ product, rank: world.market(product).rank }))
    .sort((a, b) => (a.rank ?? Number.POSITIVE_INFINITY) - (b.rank ?? Number.POSITIVE_INFINITY));
  return {
    query: request.q,
    normalized,
    detected_type,
    source: provenanceOf(workspace, workspace.clock.now()).source,
    items: products
      .slice(0, MOST_ITEMS)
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
      refuse(404, { code: "not_run", reason: "This search was never made." }),
  ),
  post("/products/search", { right: "member", needs: ["amazon"], audit: false }, ({ workspace, body }) => {
    const request = body(search);
    const result = lookUp(workspace, request);
    results(workspace).set(keyOf(request), result);
    return result;
  }),
];
