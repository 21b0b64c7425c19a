import type { AlertEvaluationResponse } from "#core/api/records/alerts.ts";
import { formatCount } from "#shared/format.ts";

const MAX_NAMES = 3;

interface AlertEvaluationSummary {
  title: string;
  issues: string[];
  ok: boolean;
}

export function summarizeAlertEvaluation(result: AlertEvaluationResponse): AlertEvaluationSummary {
  const getCount = (field: keyof AlertEvaluationResponse) =>
    typeof result[field] === "number" ? result[field] : 0;
  const errors: { name?: string }[] = Array.isArray(result.errors) ? result.errors : [];
  const names = errors.slice(0, MAX_NAMES).map(({ name }) => name || "a rule");
  if (errors.length > MAX_NAMES) names.push("…");
  const describeIssue = (number: number, noun: string, problem: string) =>
    number ? [`${formatCount(number, noun)} ${problem}`] : [];
  const issues = [
    describeIssue(errors.length, "rule", `couldn't be checked (${names.join(", ")})`),
    describeIssue(getCount("unauthorized"), "rule", "waiting for you to resume Amazon checks"),
    describeIssue(getCount("no_value"), "rule", "had no value to compare (see each rule)"),
    describeIssue(getCount("needs_product"), "rule", "without a product (edit to pick one)"),
    describeIssue(getCount("delivery_errors"), "alert", "not delivered to Discord"),
  ].flat();
  const title = `Checked ${formatCount(getCount("evaluated"), "rule")}: ${getCount("fired")} fired`;
  return { title, issues, ok: issues.length === 0 };
}
