import type { FieldError } from "#core/api/api-error.ts";
import { DAY_MS } from "#shared/durations.ts";
import { formatDate } from "#shared/format.ts";
import { oneOf } from "#ui/controls/choices.ts";
import { blankToNull, piecesOf } from "#ui/controls/typed-text.ts";
import {
  type ReportOptions,
  type ReportType,
  reportPeriodLabel,
  reportPeriodOr30d,
  reportTakes,
} from "../report-definition.ts";

/** All report types share these values, so they are kept when the user chooses another type. */
export type ReportFormValues = Record<keyof ReportOptions, string>;

export const splitReportAsins = (text: string): string[] => piecesOf(text.toUpperCase(), /[\s,;]+/);

export function reportFormDefaults(prefill?: ReportOptions | null): ReportFormValues {
  const period = reportPeriodOr30d(prefill?.period);
  const days = period === "custom" ? prefill : undefined;
  return {
    period,
    start: days?.start ?? "",
    end: days?.end ?? "",
    brand: prefill?.brand ?? "",
    category: prefill?.category ?? "",
    subcategory: prefill?.subcategory ?? "",
    asins: prefill?.asins?.join("\n") ?? "",
  };
}

/** Returns the request body. Don't change the order of its keys, because older saved reports depend on it. */
export const reportRequestParams = (type: ReportType, values: ReportFormValues): ReportOptions => ({
  ...(reportTakes(type, "period") && {
    period: values.period,
    ...(values.period === "custom" && { start: values.start || null, end: values.end || null }),
  }),
  ...(reportTakes(type, "brand") && { brand: blankToNull(values.brand) }),
  ...(reportTakes(type, "category") && {
    category: blankToNull(values.category),
    subcategory: blankToNull(values.subcategory),
  }),
  ...(reportTakes(type, "asins") && { asins: splitReportAsins(values.asins) }),
});

const ISSUE_FIELDS = ["start", "end", "brand", "asins", "category"] as const;

export interface ReportFieldIssue {
  field: (typeof ISSUE_FIELDS)[number];
  message: string;
}

const LONGEST_PERIOD_DAYS = 730;

export function validateReportForm(type: ReportType, values: ReportFormValues): ReportFieldIssue | null {
  const { period, start, end, brand, asins } = reportRequestParams(type, values);
  if (period === "custom") {
    if (!start) return { field: "start", message: "Choose a start date." };
    if (!end) return { field: "end", message: "Choose an end date." };
    if (start > end) return { field: "end", message: "The end date is before the start date." };
    if (Date.parse(end) - Date.parse(start) > LONGEST_PERIOD_DAYS * DAY_MS) {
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
    const named = loc.find((part) => part !== "body");
    const field = oneOf(ISSUE_FIELDS, named);
    if (field) return { field, message: msg };
  }
  return null;
}

export function restoredPeriodText({ period, start, end }: ReportOptions): string | null {
  if (!period) return null;
  return period === "custom"
    ? `Restored period: ${formatDate(start) ?? "?"} to ${formatDate(end) ?? "?"}. A custom range keeps these dates every time you generate it.`
    : `Restored period: ${reportPeriodLabel(period)}. Relative periods roll forward to the day you generate the report; a custom range keeps its dates.`;
}
