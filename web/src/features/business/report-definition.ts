import { filterStrings } from "#core/api/api-error.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { collapseSpaces } from "#ui/controls/typed-text.ts";
import { hashText } from "#ui/digest.ts";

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
export const hasReportOption = (type: string, option: ReportOption): boolean =>
  isReportType(type) && REPORT_TYPE_FIELDS[type].some((supportedOption) => supportedOption === option);

export const REPORT_PERIODS = [
  { value: "today", label: "Today" },
  { value: "yesterday", label: "Yesterday" },
  { value: "7d", label: "Last 7 days" },
  { value: "30d", label: "Last 30 days" },
  { value: "90d", label: "Last 90 days" },
  { value: "ytd", label: "Year to date" },
  { value: "custom", label: "Custom range" },
] as const;

const findPeriod = (value: unknown) => REPORT_PERIODS.find((period) => period.value === value);

export const parseReportPeriod = (value: unknown) => findPeriod(value)?.value ?? "30d";

export const reportPeriodLabel = (value: string): string => findPeriod(value)?.label ?? value;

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
type UncheckedOptions = { [Name in keyof ReportOptions]?: unknown };

const toTextOrNull = (value: unknown) => (typeof value === "string" && value) || null;
const toNameOrNull = (value: unknown) => (typeof value === "string" && collapseSpaces(value)) || null;

/** Normalizes the options, so that options that create the same report are equal. */
export function canonicalReportParams(type: string, params: UncheckedOptions): ReportParams {
  const period = parseReportPeriod(params.period);
  const asins = filterStrings(params.asins).map((asin) => asin.trim().toUpperCase());
  return {
    type,
    ...(hasReportOption(type, "period") && {
      period,
      ...(period === "custom" && { start: toTextOrNull(params.start), end: toTextOrNull(params.end) }),
    }),
    ...(hasReportOption(type, "brand") && { brand: toNameOrNull(params.brand) }),
    ...(hasReportOption(type, "category") && {
      category: toNameOrNull(params.category),
      subcategory: toNameOrNull(params.subcategory),
    }),
    ...(hasReportOption(type, "asins") && { asins: [...new Set(asins)].filter(Boolean).sort() }),
  };
}

const canonicalJson = (record: object) =>
  JSON.stringify(Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1))));

const getReportIdentity = (type: string, params: UncheckedOptions) =>
  canonicalJson(canonicalReportParams(type, params));

export const sameReport = (a: { type: string; params: UncheckedOptions }, b: typeof a): boolean =>
  getReportIdentity(a.type, a.params) === getReportIdentity(b.type, b.params);

export const reportSavedKey = (type: string, params: UncheckedOptions) =>
  `v2:${type}:${hashText(getReportIdentity(type, params))}`;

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
export function reportUrl(type: string, params: UncheckedOptions): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(canonicalReportParams(type, params))) {
    if (typeof value === "string") query.set(name, value);
  }
  const asins = hasReportOption(type, "asins") ? filterStrings(params.asins) : [];
  if (asins.length > 0) query.set("asins", asins.join());
  return `/reports?${query}`;
}

export interface ReportPrefill extends ReportOptions {
  type?: ReportType;
}

export function reportParamsFromUrl(query: Pick<URLSearchParams, "get">): ReportPrefill {
  const getText = (name: string) => query.get(name) ?? undefined;
  const getDate = (name: string) => getText(name)?.match(/^\d{4}-\d{2}-\d{2}$/)?.[0];
  const type = getText("type") ?? "";
  return {
    type: isReportType(type) ? type : undefined,
    period: findPeriod(getText("period"))?.value,
    start: getDate("start"),
    end: getDate("end"),
    brand: getText("brand"),
    category: getText("category"),
    subcategory: getText("subcategory"),
    asins: (getText("asins") ?? "")
      .split(",")
      .map((asin) => asin.trim())
      .filter(Boolean),
  };
}
