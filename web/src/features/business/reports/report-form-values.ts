/*
 * Converts between the text in the report form, the body of a request and the messages shown at
 * the fields. A link or saved options become form text, the text becomes a request body, and
 * validation inspects that body instead of the raw text. As a result, values left over from
 * another report type are neither sent nor checked.
 */
import type { FieldError } from "#core/api/api-error.ts";
import { DAY_MS } from "#shared/durations.ts";
import { formatDate } from "#shared/format.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import { blankToNull, splitAndTrim } from "#ui/controls/typed-text.ts";
import {
  hasReportOption,
  parseReportPeriod,
  type ReportOptions,
  type ReportType,
  reportPeriodLabel,
} from "../report-definition.ts";

/** All report types share these values, so they are kept when the user chooses another type. */
export type ReportFormValues = Record<keyof ReportOptions, string>;

/**
 * Keeps order and duplicates: "b2;B1,b2" becomes B2, B1, B2.
 */
export const splitReportAsins = (text: string): string[] => splitAndTrim(text.toUpperCase(), /[\s,;]+/);

export function reportFormDefaults(prefill?: ReportOptions | null): ReportFormValues {
  const period = parseReportPeriod(prefill?.period);
  // Dates that come with a relative or unknown period are ignored, so the date fields start empty.
  const customRange = period === "custom" ? prefill : undefined;
  return {
    period,
    start: customRange?.start ?? "",
    end: customRange?.end ?? "",
    brand: prefill?.brand ?? "",
    category: prefill?.category ?? "",
    subcategory: prefill?.subcategory ?? "",
    asins: prefill?.asins?.join("\n") ?? "",
  };
}

/** Returns the request body. Don't change the order of its keys, because older saved reports depend on it. */
export const reportRequestParams = (type: ReportType, values: ReportFormValues): ReportOptions => ({
  ...(hasReportOption(type, "period") && {
    period: values.period,
    ...(values.period === "custom" && { start: values.start || null, end: values.end || null }),
  }),
  ...(hasReportOption(type, "brand") && { brand: blankToNull(values.brand) }),
  ...(hasReportOption(type, "category") && {
    category: blankToNull(values.category),
    subcategory: blankToNull(values.subcategory),
  }),
  ...(hasReportOption(type, "asins") && { asins: splitReportAsins(values.asins) }),
});

/**
 * An error about any other field, such as the period, can't be shown at a field and is skipped.
 */
const ISSUE_FIELDS = ["start", "end", "brand", "asins", "category"] as const;

export interface ReportFieldIssue {
  field: (typeof ISSUE_FIELDS)[number];
  message: string;
}

const MAX_PERIOD_DAYS = 730;

export function validateReportForm(type: ReportType, values: ReportFormValues): ReportFieldIssue | null {
  // An option that the type doesn't have is undefined here, while one left blank is null or an
  // empty list. The checks below rely on that difference.
  const { period, start, end, brand, asins } = reportRequestParams(type, values);
  if (period === "custom") {
    if (!start) return { field: "start", message: "Choose a start date." };
    if (!end) return { field: "end", message: "Choose an end date." };
    // Dates in the form YYYY-MM-DD sort correctly as text.
    if (start > end) return { field: "end", message: "The end date is before the start date." };
    // Dates without a time are parsed as UTC, so daylight saving can't add or remove an hour.
    // Exactly 730 days passes.
    if (Date.parse(end) - Date.parse(start) > MAX_PERIOD_DAYS * DAY_MS) {
      return { field: "end", message: "A custom period can be at most two years." };
    }
  }
  if (brand === null) return { field: "brand", message: "Choose a brand." };
  if (asins?.length === 0) return { field: "asins", message: "Add at least one ASIN." };
  return null;
}

/** Returns the first error from the service that belongs to a field of the form. */
export function serverReportFieldIssue(fieldErrors: readonly FieldError[] = []): ReportFieldIssue | null {
  for (const { loc, msg } of fieldErrors) {
    // The field is the first part after "body": ["body", "asins", 3] gives "asins", whichever
    // entry was wrong.
    const fieldName = loc.find((part) => part !== "body");
    const field = findKnownValue(ISSUE_FIELDS, fieldName);
    if (field) return { field, message: msg };
  }
  return null;
}

export function restoredPeriodText({ period, start, end }: ReportOptions): string | null {
  // A link without a period has nothing to restore, although the form then uses "30d".
  if (!period) return null;
  return period === "custom"
    ? `Restored period: ${formatDate(start) ?? "?"} to ${formatDate(end) ?? "?"}. A custom range keeps these dates every time you generate it.`
    : `Restored period: ${reportPeriodLabel(period)}. Relative periods roll forward to the day you generate the report; a custom range keeps its dates.`;
}
