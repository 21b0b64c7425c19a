/*
 * Defines the figure columns of the product table in display order; the header and the rows both
 * read this list, so they can't drift apart.
 */
import type { ProductProfitRow } from "#core/api/records/business.ts";
import type { FigureKind } from "../profit-format.ts";

export interface ProductColumn {
  /**
   * Both the row field to read and the value the table sorts by.
   */
  key: keyof ProductProfitRow;
  label: string;
  kind: FigureKind;
  priority?: "medium";
}

export const PRODUCT_PROFIT_COLUMNS: readonly ProductColumn[] = [
  { key: "units", label: "Units", kind: "count" },
  { key: "revenue", label: "Revenue", kind: "money" },
  { key: "net_profit", label: "Net profit", kind: "money" },
  { key: "margin_pct", label: "Margin", kind: "pct" },
  { key: "roi_pct", label: "ROI", kind: "pct" },
  { key: "return_rate_pct", label: "Return rate", kind: "pct" },
  { key: "price", label: "Price", kind: "money", priority: "medium" },
  { key: "available", label: "Available", kind: "count", priority: "medium" },
];
