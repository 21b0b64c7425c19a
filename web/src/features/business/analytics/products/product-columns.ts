import type { ProductProfitRow } from "#core/api/records/business.ts";
import type { FigureKind } from "../profit-format.ts";

export const PRODUCT_PROFIT_COLUMNS = [
  { key: "units", label: "Units", kind: "count" },
  { key: "revenue", label: "Revenue", kind: "money" },
  { key: "net_profit", label: "Net profit", kind: "money" },
  { key: "margin_pct", label: "Margin", kind: "pct" },
  { key: "roi_pct", label: "ROI", kind: "pct" },
  { key: "return_rate_pct", label: "Return rate", kind: "pct" },
  { key: "price", label: "Price", kind: "money" },
  { key: "available", label: "Available", kind: "count" },
] as const satisfies { key: keyof ProductProfitRow; label: string; kind: FigureKind }[];

export type ProductColumn = (typeof PRODUCT_PROFIT_COLUMNS)[number];
