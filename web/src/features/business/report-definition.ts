import { textsIn } from "#core/api/api-error.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { singleSpaced } from "#ui/controls/typed-text.ts";
import { digestOf } from "#ui/digest.ts";

type ReportOption = "period" | "brand" | "category" | "asins";

/** The options of each report. "category" includes the subcategory. */
export const REPORT_TYPE_FIELDS = {
  seller_performance: ["period"],
  product_profitability: ["period"],
  inventory: [],
  brand: ["brand"],
  category: ["category"],
  competition: ["asins"],
  sourcing: [],
  price_history: ["asins"],
  comparison: ["asins"],
} satisfies Record<string, ReportOption[]>;

export type ReportType = keyof typeof REPORT_TYPE_FIELDS;

export const isReportType = (value: string): value is ReportType => Object.hasOwn(REPORT_TYPE_FIELDS, value);

/** Returns false if the type is unknown, which can happen with a saved report. */
export const reportTakes = (type: string, option: ReportOption): boolean =>
  isReportType(type) && REPORT_TYPE_FIELDS[type].some((taken) => taken === option);

export const REPORT_PERIODS = [
  { value: "today", label: "Today" },
  { value: "yesterday", label: "Yesterday" },
  { value: "7d", label: "Last 7 days" },
  { value: "30d", label: "Last 30 days" },
  { value: "90d", label: "Last 90 days" },
  { value: "ytd", label: "Year to date" },
  { value: "custom", label: "Custom range" },
] as const;

const knownPeriod = (value: unknown) => REPORT_PERIODS.find((period) => period.value === value);

export const reportPeriodOr30d = (value: unknown) => knownPeriod(value)?.value ?? "30d";

export const reportPeriodLabel = (value: string): string => knownPeriod(value)?.label ?? value;

/** Only contains the options of the report's type. */
export interface ReportOptions {
  period?: string;
  start?: string | null;
  end?: string | null;
  brand?: string | null;
  category?: string | null;
  subcategory?: string | null;
  asins?: string[];
}

export interface ReportParams extends ReportOptions {
  type: string;
}

/** Options from a saved report or a link, which may be invalid. */
type Unchecked = { [Name in keyof ReportOptions]?: unknown };

const dayOf = (value: unknown) => (typeof value === "string" && value) || null;
const nameOf = (value: unknown) => (typeof value === "string" && singleSpaced(value)) || null;

/** Normalizes the options, so that options that create the same report are equal. */
export function canonicalReportParams(type: string, params: Unchecked): ReportParams {
  const period = reportPeriodOr30d(params.period);
  const asins = textsIn(params.asins).map((asin) => asin.trim().toUpperCase());
  return {
    type,
    ...(reportTakes(type, "period") && {
      period,
      ...(period === "custom" && { start: dayOf(params.start), end: dayOf(params.end) }),
    }),
    ...(reportTakes(type, "brand") && { brand: nameOf(params.brand) }),
    ...(reportTakes(type, "category") && {
      category: nameOf(params.category),
      subcategory: nameOf(params.subcategory),
    }),
    ...(reportTakes(type, "asins") && { asins: [...new Set(asins)].filter(Boolean).sort() }),
  };
}

const canonicalJson = (record: object) =>
  JSON.stringify(Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1))));

const identityOf = (type: string, params: Unchecked) => canonicalJson(canonicalReportParams(type, params));

export const sameReport = (a: { type: string; params: Unchecked }, b: typeof a): boolean =>
  identityOf(a.type, a.params) === identityOf(b.type, b.params);

export const reportSavedKey = (type: string, params: Unchecked) =>
  `v2:${type}:${digestOf(identityOf(type, params))}`;

/** The data that the Saved Research page needs to open a report again. */
export interface SavedReportItem extends SavedItemInput {
  entity_type: "report";
  data: { type: ReportType; params: ReportOptions; version: 2 };
}

/** Only used to recognize reports that were saved under an older key. */
export function legacyReportSavedKey(type: string, params: ReportOptions): string | null {
  const key = `${type}:${JSON.stringify(params)}`;
  return key.length > 300 ? null : key;
}

/**
 * Returns a link that opens the report again. The ASINs keep their order, because a comparison shows the products in
 * that order.
 */
export function reportUrl(type: string, params: Unchecked): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(canonicalReportParams(type, params))) {
    if (typeof value === "string") query.set(name, value);
  }
  const asins = reportTakes(type, "asins") ? textsIn(params.asins) : [];
  if (asins.length > 0) query.set("asins", asins.join());
  return `/reports?${query}`;
}

export interface ReportPrefill extends ReportOptions {
  type?: ReportType;
}

export function reportParamsFromUrl(query: Pick<URLSearchParams, "get">): ReportPrefill {
  const text = (name: string) => query.get(name) ?? undefined;
  const day = (name: string) => text(name)?.match(/^\d{4}-\d{2}-\d{2}$/)?.[0];
  const type = text("type") ?? "";
  return {
    type: isReportType(type) ? type : undefined,
    period: knownPeriod(text("period"))?.value,
    start: day("start"),
    end: day("end"),
    brand: text("brand"),
    category: text("category"),
    subcategory: text("subcategory"),
    asins: (text("asins") ?? "")
      .split(",")
      .map((asin) => asin.trim())
      .filter(Boolean),
  };
}
