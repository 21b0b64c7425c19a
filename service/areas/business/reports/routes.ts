/*
 * Serves reports in two ways: one route starts a job that returns the report as data, and the
 * other builds it within the request and returns a CSV file or workbook. Both read the request
 * with parseRequest and pass it to planReport, which picks the planner for the report type. A
 * planner checks the options first and returns a function that builds the body later, so bad input
 * is refused before the costly work. createReport then adds the fields that don't depend on the
 * report type.
 */
import { z } from "zod";
import type { Report } from "#core/api/records/business.ts";
import { isReportType, type ReportType } from "#features/business/report-definition.ts";
import { getFigureContext } from "#service/areas/sourcing/leads/figures.ts";
import { SECOND, toIsoString } from "#service/kernel/clock.ts";
import { getWorkspaceSlug } from "#service/kernel/files.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { parseOrReject, rejectField, rejectRequest } from "#service/kernel/refusal.ts";
import { type Context, post } from "#service/kernel/route.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { formatDay, getCalendar } from "#service/shop/days.ts";
import { formatSpanForFilename, periodSchema, resolveSpan } from "../periods.ts";
import { createReportCsv, createReportWorkbook } from "./files.ts";
import { createLeadsReport } from "./leads.ts";
import {
  createBrandReport,
  createCategoryReport,
  createComparisonReport,
  createCompetitionReport,
  createPriceHistoryReport,
} from "./market.ts";
import { createProductReport, createSellerPerformanceReport } from "./money.ts";
import type { ReportBody } from "./sections.ts";
import { createInventoryReport } from "./stock.ts";

/**
 * Runs of white space become one space, and blank text becomes undefined, so it counts as not
 * given. "  Acme   Tools " turns into "Acme Tools", and "   " into undefined.
 */
const nameField = z
  .string()
  .nullish()
  .transform((text) => text?.replace(/\s+/g, " ").trim() || undefined);

/**
 * One schema serves all report types, and each planner reads just the options it needs. A missing
 * `asins` becomes an empty list, so planAsinReport can answer with its own message. Trimming and
 * upper-casing happen here, before the ASIN pattern is tested.
 */
const optionsSchema = periodSchema.extend({
  brand: nameField,
  category: nameField,
  subcategory: nameField,
  asins: z.array(z.string().trim().toUpperCase()).default([]),
});

/**
 * Both a route's context and a job's member are passed as this type, so planners can rely on
 * nothing beyond these two fields.
 */
type Member = { workspace: Workspace; user: User };
/** Validates the options, and returns a function that builds the report. */
type ReportPlanner = (member: Member, input: z.output<typeof optionsSchema>) => () => ReportBody;

const planPeriodReport =
  (build: typeof createSellerPerformanceReport): ReportPlanner =>
  ({ workspace }, input) => {
    // "Today" follows the workspace's own clock and calendar, so the same moment can be a
    // different day in another workspace.
    const today = getCalendar(workspace).getDayAt(workspace.clock.now());
    const maxPeriod = { days: 730, label: "two years" };
    // Resolved here and not in the returned function, so that a bad period is refused while
    // planning.
    const span = resolveSpan(input, today, { source: "body", maxPeriod });
    return () => build(workspace, span);
  };

const planAsinReport =
  (build: typeof createCompetitionReport): ReportPlanner =>
  ({ workspace }, input) => {
    // Duplicates go before the count: 60 entries with 15 repeats leave 45, which is within the
    // limit. The order of first mention is kept.
    const asins = [...new Set(input.asins)];
    // Finds the first bad entry, but an empty or overlong list is reported before it.
    const invalidAsin = asins.find((asin) => !/^[A-Z0-9]{10}$/.test(asin));
    if (asins.length === 0) rejectField("body", "asins", "Add at least one ASIN.");
    if (asins.length > 50) rejectField("body", "asins", "A report can have up to 50 ASINs.");
    if (invalidAsin !== undefined)
      rejectField("body", "asins", `“${invalidAsin}” isn't an ASIN. An ASIN is 10 letters and digits.`);
    return () => build(workspace, asins);
  };

/**
 * Ignores case and returns the stored spelling, which the builders need for their lookup: "acme"
 * gives "Acme". If names differ just in case, the first one wins.
 */
const findMatchingName = (names: Iterable<string>, text: string) =>
  [...names].find((name) => name.toLowerCase() === text.toLowerCase());

/**
 * The Record type makes a new report type fail to compile until it has a planner here.
 */
const REPORT_PLANNERS: Record<ReportType, ReportPlanner> = {
  seller_performance: planPeriodReport(createSellerPerformanceReport),
  product_profitability: planPeriodReport(createProductReport),
  inventory:
    ({ workspace }) =>
    () =>
      createInventoryReport(workspace),
  // The default value is evaluated only if `brand` is undefined, so the rejection runs just for a
  // missing name.
  brand({ workspace }, { brand = rejectField("body", "brand", "Choose a brand.") }) {
    const brandName = findMatchingName(workspace.world.productsByBrand.keys(), brand);
    if (!brandName) rejectField("body", "brand", `No brand named “${brand}” was found. Check the spelling.`);
    return () => createBrandReport(workspace, brandName);
  },
  // The category is optional. Without one, the builder gets undefined; a name that matches nothing
  // is refused with the list of valid names.
  category({ workspace }, { category, subcategory }) {
    const names = workspace.world.categories.map((it) => it.name);
    const categoryName = category && findMatchingName(names, category);
    if (category && !categoryName) rejectField("body", "category", `Choose one of: ${names.join("; ")}.`);
    return () => createCategoryReport(workspace, categoryName, subcategory);
  },
  competition: planAsinReport(createCompetitionReport),
  // Reading the figures waits until the build, so planning this report stays cheap.
  sourcing: (member) => () => createLeadsReport(getFigureContext(member)),
  price_history: planAsinReport(createPriceHistoryReport),
  comparison: planAsinReport(createComparisonReport),
};

/**
 * The options stay unchecked here, because planReport parses them each time it runs.
 */
interface ReportRequest {
  type: ReportType;
  options: unknown;
}

const planReport = (member: Member, { type, options }: ReportRequest) =>
  REPORT_PLANNERS[type](member, parseOrReject(optionsSchema, options, "body"));

function createReport(workspace: Workspace, { title, subtitle, sections }: ReportBody, now: number): Report {
  // Notes sections have no source and are skipped. The Set then merges repeats: the five sections
  // with figures in a seller performance report yield one data source.
  const sources = sections.map(({ source }) => source).filter((source) => source !== undefined);
  return {
    title,
    subtitle: subtitle ? `${workspace.name} · ${subtitle}` : workspace.name,
    sections,
    generated_at: toIsoString(now),
    timezone: getCalendar(workspace).timeZone,
    data_sources: [...new Set(sources)],
    is_sample: workspace.mode === "demo",
    disclaimer:
      "Built from the data this workspace held when the report was generated. It isn't tax or accounting advice, or a sales forecast.",
  };
}

function parseRequest({
  params: { type },
  parseBody,
}: Context & { params: { type: string } }): ReportRequest {
  // An unknown type is refused before the body is read. A missing body becomes an empty object, so
  // the schema can apply its defaults.
  if (!isReportType(type)) rejectRequest(404, "There is no such report.");
  return { type, options: parseBody(z.unknown()) ?? {} };
}

/**
 * The job receives the request and not the planned function, so it plans again before it builds.
 */
const startReport = defineJob("business.report", 2 * SECOND, (member, request: ReportRequest) => {
  const buildReport = planReport(member, request);
  return createReport(member.workspace, buildReport(), member.now);
});

export const reportRoutes = [
  post("/reports/:type", { permission: "analytics.see", audit: false }, (context) => {
    const request = parseRequest(context);
    // Reject invalid options immediately, instead of in the job.
    planReport(context, request);
    return startReport(context, request);
  }),
  post("/reports/:type/export", { permission: "analytics.see", audit: "report.export" }, (context) => {
    const { format } = context.parseQuery(z.object({ format: z.enum(["csv", "xlsx"]).default("csv") }));
    const request = parseRequest(context);
    const buildReport = planReport(context, request);
    // The body is kept next to the report because createReport doesn't copy `postedSpan`, which
    // the file name needs.
    const body = buildReport();
    const report = createReport(context.workspace, body, context.now);
    context.addAuditDetails({ target: report.title, details: { format } });
    // A price_history report from a demo workspace gives "sample-price-history".
    const subject = `${report.is_sample ? "sample-" : ""}${request.type.replaceAll("_", "-")}`;
    // Reports without a posted span, such as the inventory, are named after the current day in the
    // workspace's calendar.
    const dateRange = body.postedSpan
      ? formatSpanForFilename(body.postedSpan)
      : formatDay(getCalendar(context.workspace).getDayAt(context.now));
    const fileName = `zanquill-${subject}-${getWorkspaceSlug(context.workspace)}-${dateRange}.${format}`;
    return format === "csv" ? createReportCsv(fileName, report) : createReportWorkbook(fileName, report);
  }),
];
