import { z } from "zod";
import type { Report } from "#core/api/records/business.ts";
import { isReportType, type ReportType } from "#features/business/report-definition.ts";
import { readerOf } from "#service/areas/sourcing/leads/figures.ts";
import { iso, SECOND } from "#service/kernel/clock.ts";
import { sellerInName } from "#service/kernel/files.ts";
import { job } from "#service/kernel/jobs.ts";
import { parse, refuse, refuseField } from "#service/kernel/refusal.ts";
import { type Context, post } from "#service/kernel/route.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { calendarOf, dayText } from "#service/shop/days.ts";
import { periodFields, spanInName, spanOf } from "../periods.ts";
import { reportCsv, reportWorkbook } from "./files.ts";
import { leadsReport } from "./leads.ts";
import {
  brandReport,
  categoryReport,
  comparisonReport,
  competitionReport,
  priceHistoryReport,
} from "./market.ts";
import { productProfitability, sellerPerformance } from "./money.ts";
import type { ReportBody } from "./sections.ts";
import { inventoryReport } from "./stock.ts";

const name = z
  .string()
  .nullish()
  .transform((text) => text?.replace(/\s+/g, " ").trim() || undefined);

const options = periodFields.extend({
  brand: name,
  category: name,
  subcategory: name,
  asins: z.array(z.string().trim().toUpperCase()).default([]),
});

type Member = { workspace: Workspace; user: User };
/** Validates the options, and returns a function that builds the report. */
type Plan = (member: Member, given: z.output<typeof options>) => () => ReportBody;

const overPeriod =
  (build: typeof sellerPerformance): Plan =>
  ({ workspace }, given) => {
    const span = spanOf(given, calendarOf(workspace).dayAt(workspace.clock.now()), "body", {
      days: 730,
      words: "two years",
    });
    return () => build(workspace, span);
  };

const overAsins =
  (build: typeof competitionReport): Plan =>
  ({ workspace }, given) => {
    const asins = [...new Set(given.asins)];
    const wrong = asins.find((asin) => !/^[A-Z0-9]{10}$/.test(asin));
    if (asins.length === 0) refuseField("body", "asins", "Add at least one ASIN.");
    if (asins.length > 50) refuseField("body", "asins", "A report can have up to 50 ASINs.");
    if (wrong !== undefined)
      refuseField("body", "asins", `“${wrong}” isn't an ASIN. An ASIN is 10 letters and digits.`);
    return () => build(workspace, asins);
  };

const spelling = (names: Iterable<string>, typed: string) =>
  [...names].find((known) => known.toLowerCase() === typed.toLowerCase());

const PLANS: Record<ReportType, Plan> = {
  seller_performance: overPeriod(sellerPerformance),
  product_profitability: overPeriod(productProfitability),
  inventory:
    ({ workspace }) =>
    () =>
      inventoryReport(workspace),
  brand({ workspace }, { brand = refuseField("body", "brand", "Choose a brand.") }) {
    const known = spelling(workspace.world.brands.keys(), brand);
    if (!known) refuseField("body", "brand", `No brand named “${brand}” was found. Check the spelling.`);
    return () => brandReport(workspace, known);
  },
  category({ workspace }, { category, subcategory }) {
    const names = workspace.world.categories.map((it) => it.name);
    const known = category && spelling(names, category);
    if (category && !known) refuseField("body", "category", `Choose one of: ${names.join("; ")}.`);
    return () => categoryReport(workspace, known, subcategory);
  },
  competition: overAsins(competitionReport),
  sourcing: (member) => () => leadsReport(readerOf(member)),
  price_history: overAsins(priceHistoryReport),
  comparison: overAsins(comparisonReport),
};

interface Order {
  type: ReportType;
  sent: unknown;
}

const planOf = (member: Member, { type, sent }: Order) => PLANS[type](member, parse(options, sent, "body"));

function reportOf(workspace: Workspace, { title, subtitle, sections }: ReportBody, now: number): Report {
  return {
    title,
    subtitle: subtitle ? `${workspace.name} · ${subtitle}` : workspace.name,
    sections,
    generated_at: iso(now),
    timezone: calendarOf(workspace).timeZone,
    data_sources: [...new Set(sections.flatMap(({ source }) => source ?? []))],
    is_sample: workspace.mode === "demo",
    disclaimer:
      "Built from the data this workspace held when the report was generated. It isn't tax or accounting advice, or a sales forecast.",
  };
}

function orderOf({ params: { type }, body }: Context & { params: { type: string } }): Order {
  if (!isReportType(type)) refuse(404, "There is no such report.");
  return { type, sent: body(z.unknown()) ?? {} };
}

const build = job("business.report", 2 * SECOND, (member, order: Order) =>
  reportOf(member.workspace, planOf(member, order)(), member.now),
);

export const reportRoutes = [
  post("/reports/:type", { right: "analytics.see", audit: false }, (context) => {
    const order = orderOf(context);
    // Reject invalid options immediately, instead of in the job.
    planOf(context, order);
    return build(context, order);
  }),
  post("/reports/:type/export", { right: "analytics.see", audit: "report.export" }, (context) => {
    const { format } = context.query(z.object({ format: z.enum(["csv", "xlsx"]).default("csv") }));
    const order = orderOf(context);
    const body = planOf(context, order)();
    const report = reportOf(context.workspace, body, context.now);
    context.note({ target: report.title, details: { format } });
    const subject = `${report.is_sample ? "sample-" : ""}${order.type.replaceAll("_", "-")}`;
    const days = body.days
      ? spanInName(body.days)
      : dayText(calendarOf(context.workspace).dayAt(context.now));
    const file = `zanquill-${subject}-${sellerInName(context.workspace)}-${days}.${format}`;
    return format === "csv" ? reportCsv(file, report) : reportWorkbook(file, report);
  }),
];
