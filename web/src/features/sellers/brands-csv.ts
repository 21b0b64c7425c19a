/*
 * Builds the brands export as CSV text from a title line, a header line and one line per brand.
 * One column list drives both headers and values, so the two cannot drift apart.
 */
import { formatCsvLine } from "#core/api/csv.ts";
import type { BrandRow } from "#core/api/records/brands.ts";

/**
 * The order here is the column order of the export. A field missing from a partial row still takes
 * its place as undefined, which keeps later values under their headers.
 */
const BRAND_CSV_COLUMNS: [field: keyof BrandRow, header: string][] = [
  ["brand", "Brand"],
  ["main_category", "Main category"],
  ["primary_subcategory", "Primary subcategory"],
  ["products", "Known ASINs"],
  ["priced_products", "Priced ASINs"],
  ["avg_price", "Avg price"],
  ["min_price", "Min price"],
  ["max_price", "Max price"],
  ["avg_offers", "Avg offers"],
  ["fba_pct", "FBA %"],
  ["amazon_pct", "Amazon on listing %"],
  ["median_bsr", "Median sales rank"],
  ["price_stability_pct", "Price variation % (90d)"],
  ["eligible_pct", "Your eligibility %"],
  ["opportunity", "Opportunity (0-10)"],
  ["last_observed_at", "Last observed"],
];

/** Returns a title, the column headers, and the values as the service sent them. */
export const buildBrandsCsv = (rows: readonly Partial<BrandRow>[], title: string): string =>
  [
    [title],
    BRAND_CSV_COLUMNS.map(([, header]) => header),
    ...rows.map((row) => BRAND_CSV_COLUMNS.map(([field]) => row[field])),
  ]
    .map(formatCsvLine)
    .join("\n");
