import type { ProfitAnswer } from "#core/api/records/business-analytics.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { refuseField } from "#service/kernel/refusal.ts";
import { get } from "#service/kernel/route.ts";
import { derivedOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { breakdownOf, comparisonOf } from "./breakdown.ts";
import { dashboardOf, trendOf } from "./dashboard.ts";
import { exportOf, isProfitTable } from "./exports.ts";
import { type Question, questionOf } from "./question.ts";
import { salesOf } from "./sales.ts";

const KEPT_FOR = 2 * MINUTE;

const recent = derivedOf(
  (_: Workspace) => new Map<string, { at: number; version: number; answer: ProfitAnswer }>(),
);

const view = (name: string, answerOf: (question: Question) => ProfitAnswer) =>
  get(`/analytics/profit/${name}`, "analytics.profitability", (context): ProfitAnswer => {
    const { workspace, search, now } = context;
    const question = questionOf(context);
    const { version } = question.account;
    const answers = recent(workspace);
    for (const [key, kept] of answers) {
      if (kept.version !== version || now - kept.at > KEPT_FOR) answers.delete(key);
    }
    const key = `${name}?${search}`;
    const kept = answers.get(key)?.answer;
    if (kept) return { ...kept, provenance: { ...kept.provenance, cached: true } };
    const answer = answerOf(question);
    answers.set(key, { at: now, version, answer });
    return answer;
  });

export const analyticsRoutes = [
  view("dashboard", dashboardOf),
  view("trend", trendOf),
  view("breakdown", breakdownOf),
  view("compare", comparisonOf),
  view("sales", salesOf),
  get(
    "/analytics/profit/export.csv",
    { right: "analytics.profitability", audit: "profit.export" },
    (context) => {
      const table = context.search.get("table") ?? "";
      if (!isProfitTable(table)) refuseField("query", "table", "There is no such table.");
      const question = questionOf(context);
      context.note({ target: table, details: { period: question.span.label } });
      return exportOf(context.workspace, table, question);
    },
  ),
];
