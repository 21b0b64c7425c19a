/*
 * Turns text into a list of unique ASINs plus the entries that can't be checked. The text is first
 * cut into tokens, either from the columns of a table with an ASIN heading or by splitting loose
 * text. Each token is then sorted into ASINs, barcodes or invalid entries.
 */
import { detectSeparator, parseCsvRows } from "#core/api/read-csv.ts";
import type { BulkCheckItem } from "#core/api/records/eligibility.ts";
import { ASIN_PATTERN } from "#features/listings/offer-terms.ts";
import { BULK_CHECK_MAX } from "../vocabulary.ts";

export interface AsinCheckList {
  items: BulkCheckItem[];
  /** UPC and EAN codes, which can't be checked. */
  identifiers: string[];
  /**
   * Kept as typed, so "Lamp" and "lamp" are two entries.
   */
  invalid: string[];
  /** The number of ASINs above the limit. */
  overflow: number;
}

const ASIN_REGEX_SOURCE = "[Bb]0[A-Za-z0-9]{8}|[0-9]{9}[0-9Xx]";
const BARCODE_PATTERN = /^\d{12,14}$/;

/** Parses a pasted list of ASINs, or a table with an "asin" column. */
export function parseAsinCheckList(text: string, maxItems = BULK_CHECK_MAX): AsinCheckList {
  const items: BulkCheckItem[] = [];
  const asins = new Set<string>();
  const identifiers = new Set<string>();
  const invalid = new Set<string>();
  for (const { token, sku } of parseTokens(text.replace(/^\uFEFF/, ""))) {
    const code = token.toUpperCase();
    if (ASIN_PATTERN.test(code)) {
      if (!asins.has(code) && items.length < maxItems) items.push({ asin: code, seller_sku: sku });
      // Also records ASINs above the limit, so repeats of them aren't counted again. The overflow
      // is this set's size minus the accepted items.
      asins.add(code);
    } else if (BARCODE_PATTERN.test(code)) identifiers.add(code);
    else if (code !== "" && code !== "ASIN") invalid.add(token);
  }
  return { items, identifiers: [...identifiers], invalid: [...invalid], overflow: asins.size - items.length };
}

/**
 * Drops notes in parentheses and everything but letters: "Seller SKU (yours)" becomes "sellersku".
 */
const normalizeHeading = (heading: string) => heading.toLowerCase().replace(/\([^()]*\)|[^a-z]/g, "");

/** A string in the place of an ASIN, as typed. */
interface Token {
  token: string;
  sku: string | null;
}

function parseTokens(text: string): Token[] {
  const separator = detectSeparator(text, (heading) =>
    /^(asin|(seller)?sku)$/.test(normalizeHeading(heading)),
  );
  const [headerCells = [], ...lines] = parseCsvRows(text, separator, ASIN_REGEX_SOURCE);
  const headings = headerCells.map(normalizeHeading);
  // Without an ASIN heading the whole text is split again, including its first line, which may
  // hold an ASIN.
  return headings.includes("asin") ? readTable(headings, lines) : splitList(text);
}

function readTable(headings: readonly string[], lines: readonly string[][]): Token[] {
  const asinColumn = headings.indexOf("asin");
  const skuColumn = headings.indexOf(headings.includes("sellersku") ? "sellersku" : "sku");
  // A short line gives an empty token, which the parser skips. A missing SKU column has index -1,
  // so the SKU becomes null, as it does for an empty cell.
  return lines.map((cells) => ({ token: cells[asinColumn] ?? "", sku: cells[skuColumn] || null }));
}

const splitList = (text: string): Token[] =>
  text.split(/[\s,;|]+/).map((piece) => ({ token: piece.replace(/^"|"$/g, ""), sku: null }));
