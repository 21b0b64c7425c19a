/*
 * Holds the logic behind the sampled product table that needs no React: the next sort order, the
 * sorting itself, date display and the CSV text with its file name. Sorting and CSV both take a
 * lookup function for eligibility, since the product rows don't carry it. Each function works from
 * its arguments and leaves the rows it is given unchanged or passes them on.
 */
import { formatCsvLine } from "#core/api/csv.ts";
import type { KeepaBrandProduct, KeepaBrandProfile } from "#core/api/records/brands.ts";
import {
  type EligibilityCellInfo,
  eligibilityCellSortKey,
  eligibilityCsvPair,
} from "#features/eligibility/cell-status.ts";
import { toNumberOrNull } from "#shared/format.ts";
import type { TableSort } from "#ui/table/model.ts";
import { sortMissingLast } from "#ui/table/sort-missing-last.ts";

type GetEligibilityCell = (asin: string) => EligibilityCellInfo;

/**
 * A first click on these columns sorts ascending, such as A to Z or best rank first. Other columns
 * start descending, with the largest figure on top.
 */
const ASCENDING_BY_DEFAULT = ["title", "eligibility", "bsr", "listed_since"];

/**
 * The same column flips and a different one starts at its default. For "bsr", null leads to asc,
 * then desc, then asc again.
 */
export function getNextSort(current: TableSort | null, id: string): TableSort {
  const isAscending = current?.id === id ? current.dir === "desc" : ASCENDING_BY_DEFAULT.includes(id);
  return { id, dir: isAscending ? "asc" : "desc" };
}

/** Without a sort order, keeps the service's order, which is best-ranked first. */
export function sortKeepaBrandProducts(
  rows: KeepaBrandProduct[],
  sort: TableSort | null,
  getCell: GetEligibilityCell,
) {
  // Returns the caller's own array and not a copy, so the result must not be changed in place.
  if (!sort) return rows;
  const { id, dir } = sort;
  function getSortValue(row: KeepaBrandProduct) {
    // Lower case keeps capitals from affecting the order, and the ASIN fallback matches the name
    // shown in the table.
    if (id === "title") return (row.title || row.asin).toLowerCase();
    if (id === "eligibility") return eligibilityCellSortKey(getCell(row.asin));
    // `Date.parse("")` is NaN, so a missing date reaches `toNumberOrNull` as NaN. Other ids are
    // taken as field names.
    return toNumberOrNull(id === "listed_since" ? Date.parse(row.listed_since ?? "") : Reflect.get(row, id));
  }
  return sortMissingLast(rows, getSortValue, dir, (a, b) => a.localeCompare(b));
}

const DAY_FORMAT = new Intl.DateTimeFormat(undefined, { timeZone: "UTC" });

/**
 * Formats the day in UTC. A date without a time is parsed as midnight UTC, which is still the previous day in America.
 */
export function formatListedDate(day: string | null): string | null {
  // A null day becomes an empty string, which parses to an invalid date. Missing and unreadable
  // dates therefore both return null, and the table shows its unknown text for them.
  const date = new Date(day ?? "");
  return Number.isNaN(date.getTime()) ? null : DAY_FORMAT.format(date);
}

/**
 * Headers and cells are both mapped from these pairs, so reordering them moves both together.
 */
const KEEPA_BRAND_PRODUCT_CSV_COLUMNS: [field: keyof KeepaBrandProduct, header: string][] = [
  ["asin", "ASIN"],
  ["title", "Title"],
  ["category", "Category"],
  ["buy_box", "Buy Box ($)"],
  ["bsr", "Sales rank"],
  ["offers", "New offers"],
  ["rating", "Rating"],
  ["reviews", "Reviews"],
  ["monthly_sold", "Bought in past month (Amazon, bracketed)"],
  ["amazon_presence_90d_pct", "Amazon presence 90d (%)"],
  ["listed_since", "Listed since"],
  ["buy_box_seller", "Buy Box seller"],
];

/**
 * Writes a one-cell note line, then the headers, then a line per product. The 12 listed fields
 * plus two eligibility columns make 14, so `eligibilityCsvPair` must supply its two values in
 * header order.
 */
export const buildKeepaBrandProductsCsv = (
  { brand, products, sample_note }: KeepaBrandProfile,
  getCell: GetEligibilityCell,
) =>
  [
    [`${brand}: Keepa research. ${sample_note}`],
    [
      ...KEEPA_BRAND_PRODUCT_CSV_COLUMNS.map(([, header]) => header),
      "Eligible to sell (your Amazon account)",
      "Eligibility note",
    ],
    ...products.map((row) => [
      ...KEEPA_BRAND_PRODUCT_CSV_COLUMNS.map(([field]) => row[field]),
      ...eligibilityCsvPair(getCell(row.asin)),
    ]),
  ]
    .map(formatCsvLine)
    .join("\n");

/**
 * A run of characters other than ASCII letters, digits and underscores becomes one hyphen: "acme &
 * co" gives "acme-co".
 */
export const getCsvFileName = ({ brand_key }: KeepaBrandProfile) =>
  `zanquill-${brand_key.replace(/\W+/g, "-")}-keepa-products.csv`;
