import { detectSeparator, parseCsvRows } from "#core/api/read-csv.ts";
import type { BulkCheckItem } from "#core/api/records/eligibility.ts";
import { ASIN_PATTERN } from "#features/listings/offer-terms.ts";
import { BULK_CHECK_MAX } from "../vocabulary.ts";

export interface AsinCheckList {
  items: BulkCheckItem[];
  /** UPC and EAN codes, which can't be checked. */
  identifiers: string[];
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
  for (const [originalToken, seller_sku] of parseTokens(text.replace(/^\uFEFF/, ""))) {
    const token = originalToken.toUpperCase();
    if (ASIN_PATTERN.test(token)) {
      if (!asins.has(token) && items.length < maxItems) items.push({ asin: token, seller_sku });
      asins.add(token);
    } else if (BARCODE_PATTERN.test(token)) identifiers.add(token);
    else if (token !== "" && token !== "ASIN") invalid.add(originalToken);
  }
  return { items, identifiers: [...identifiers], invalid: [...invalid], overflow: asins.size - items.length };
}

const normalizeHeading = (heading: string) => heading.toLowerCase().replace(/\([^()]*\)|[^a-z]/g, "");

function parseTokens(text: string): [token: string, sku: string | null][] {
  const separator = detectSeparator(text, (heading) =>
    /^(asin|(seller)?sku)$/.test(normalizeHeading(heading)),
  );
  const [headerCells = [], ...lines] = parseCsvRows(text, separator, ASIN_REGEX_SOURCE);
  const headings = headerCells.map(normalizeHeading);
  const asinColumn = headings.indexOf("asin");
  if (asinColumn < 0) return text.split(/[\s,;|]+/).map((piece) => [piece.replace(/^"|"$/g, ""), null]);

  const skuColumn = ["sellersku", "sku"].map((name) => headings.indexOf(name)).find((index) => index >= 0);
  return lines.map((cells) => [cells[asinColumn] ?? "", cells[skuColumn ?? -1] || null]);
}
