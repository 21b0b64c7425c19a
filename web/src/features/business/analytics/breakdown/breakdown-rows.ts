/*
 * Defines what a profit breakdown can be split by, which figures it shows and how its rows are
 * read and ordered. The table and the tab build their controls and columns from these lists, so a
 * new entry shows up there without further markup. The sort reads values through getFigure, as the
 * table cells do, so the order matches the displayed numbers.
 */
import type {
  BreakdownDimension,
  ProfitBreakdownRow,
  ProfitFigures,
} from "#core/api/records/business-analytics.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { sortMissingLast } from "#ui/table/sort-missing-last.ts";
import type { RowSort } from "../../parts/row-order.ts";
import type { FigureKind } from "../profit-format.ts";

export interface Dimension {
  value: BreakdownDimension;
  label: string;
  /** The plural noun for this dimension's rows. */
  noun: string;
}

export const BREAKDOWN_DIMENSIONS: readonly Dimension[] = [
  { value: "sku", label: "SKU", noun: "SKUs" },
  { value: "asin", label: "ASIN", noun: "ASINs" },
  { value: "category", label: "Category", noun: "categories" },
  { value: "brand", label: "Brand", noun: "brands" },
  { value: "channel", label: "Channel", noun: "channels" },
  { value: "marketplace", label: "Marketplace", noun: "marketplaces" },
];

export const isProductDimension = ({ value }: Dimension) => value === "sku" || value === "asin";

/**
 * Keeps abbreviations of two or more capitals: "SKU" stays as it is, while "Category" becomes
 * "category".
 */
export const dimensionInSentence = (label: string) =>
  /^[A-Z]{2,}$/.test(label) ? label : label.toLowerCase();

/**
 * The table stops offering further rows at this number, and the tab quotes it in its count.
 */
export const MAX_COMPARE_ROWS = 4;

export interface BreakdownFigure {
  key: keyof ProfitFigures;
  label: string;
  kind: FigureKind;
  priority?: "medium";
  lowerIsBetter?: true;
}

export const BREAKDOWN_FIGURES: readonly BreakdownFigure[] = [
  { key: "revenue", label: "Revenue", kind: "money" },
  { key: "units", label: "Units", kind: "count" },
  { key: "net_profit", label: "Profit", kind: "money" },
  { key: "margin_pct", label: "Margin", kind: "pct" },
  { key: "roi_pct", label: "ROI", kind: "pct" },
  { key: "profit_per_unit", label: "Profit / unit", kind: "money", priority: "medium" },
  { key: "refund_rate_pct", label: "Refund rate", kind: "pct", lowerIsBetter: true, priority: "medium" },
  { key: "cogs_coverage_pct", label: "Cost coverage", kind: "pct" },
];

/**
 * Fees are an object rather than an amount, so their total stands in for them.
 */
export const getFigure = (figures: ProfitFigures | null, key: keyof ProfitFigures) =>
  toNumberOrNull(key === "fees" ? figures?.fees.total : figures?.[key]);

export type BreakdownSort = RowSort<"label" | keyof ProfitFigures>;

/** Account-level amounts always come last, regardless of the sort order. */
export function sortBreakdownRows(rows: readonly ProfitBreakdownRow[], { key, order }: BreakdownSort) {
  // Taken out before sorting, so that neither the order nor a missing value can move an
  // account-level row up.
  const attributedRows = rows.filter(({ kind }) => kind !== "unattributed");
  return [
    ...sortMissingLast(
      attributedRows,
      (row) => (key === "label" ? row.label.toLocaleLowerCase() : getFigure(row, key)),
      order,
    ),
    ...rows.filter(({ kind }) => kind === "unattributed"),
  ];
}

const IMAGE_HOSTS = ["m.media-amazon.com", "images-na.ssl-images-amazon.com"];

export function allowedProductImageUrl(address: string | null): string | null {
  // URL.parse returns null instead of throwing, for example for the relative address "a.jpg".
  const url = URL.parse(address ?? "");
  // The whole host must match, including a port other than the default one. The result is the
  // normalized address, not the input text.
  return url?.protocol === "https:" && IMAGE_HOSTS.includes(url.host) ? url.href : null;
}
