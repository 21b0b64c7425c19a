import type { AlertEvaluationAnswer } from "#core/api/records/alerts.ts";
import { countOf } from "#shared/format.ts";

const NAMES_SHOWN = 3;

interface AlertEvaluationSummary {
  title: string;
  issues: string[];
  ok: boolean;
}

export function summarizeAlertEvaluation(result: AlertEvaluationAnswer): AlertEvaluationSummary {
  const count = (name: keyof AlertEvaluationAnswer) => (typeof result[name] === "number" ? result[name] : 0);
  const errors: { name?: string }[] = Array.isArray(result.errors) ? result.errors : [];
  const names = errors.slice(0, NAMES_SHOWN).map(({ name }) => name || "a rule");
  if (errors.length > NAMES_SHOWN) names.push("…");
  const issue = (number: number, noun: string, words: string) =>
    number ? [`${countOf(number, noun)} ${words}`] : [];
  const issues = [
    issue(errors.length, "rule", `couldn't be checked (${names.join(", ")})`),
    issue(count("unauthorized"), "rule", "waiting for you to resume Amazon checks"),
    issue(count("no_value"), "rule", "had no value to compare (see each rule)"),
    issue(count("needs_product"), "rule", "without a product (edit to pick one)"),
    issue(count("delivery_errors"), "alert", "not delivered to Discord"),
  ].flat();
  const title = `Checked ${countOf(count("evaluated"), "rule")}: ${count("fired")} fired`;
  return { title, issues, ok: issues.length === 0 };
}
