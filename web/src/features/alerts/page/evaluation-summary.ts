/*
 * Condenses the response of a rule check into a toast title, a list of issues and a flag that is
 * true when there are no issues.
 */
import type { AlertEvaluationResponse } from "#core/api/records/alerts.ts";
import { formatCount } from "#shared/format.ts";

const MAX_NAMES = 3;

interface AlertEvaluationSummary {
  title: string;
  issues: string[];
  ok: boolean;
}

export function summarizeAlertEvaluation(result: AlertEvaluationResponse): AlertEvaluationSummary {
  // A field that is missing or isn't a number counts as 0, so it adds no issue.
  const getCount = (field: keyof AlertEvaluationResponse) =>
    typeof result[field] === "number" ? result[field] : 0;
  const errors: { name?: string }[] = Array.isArray(result.errors) ? result.errors : [];
  // With five errors, the text lists three names and "…", while the count in front still says
  // five. An error without a name reads "a rule".
  const names = errors.slice(0, MAX_NAMES).map(({ name }) => name || "a rule");
  if (errors.length > MAX_NAMES) names.push("…");

  const issues: string[] = [];
  function addIssue(count: number, noun: string, problem: string): void {
    if (count > 0) issues.push(`${formatCount(count, noun)} ${problem}`);
  }
  addIssue(errors.length, "rule", `couldn't be checked (${names.join(", ")})`);
  addIssue(getCount("unauthorized"), "rule", "waiting for you to resume Amazon checks");
  addIssue(getCount("no_value"), "rule", "had no value to compare (see each rule)");
  addIssue(getCount("needs_product"), "rule", "without a product (edit to pick one)");
  addIssue(getCount("delivery_errors"), "alert", "not delivered to Discord");

  const title = `Checked ${formatCount(getCount("evaluated"), "rule")}: ${getCount("fired")} fired`;
  return { title, issues, ok: issues.length === 0 };
}
