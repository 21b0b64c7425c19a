/*
 * Checks how keepRuleEdits merges my edits with a colleague's saved ones, each row applied to the
 * same starting rule.
 */
import { expect, test } from "vitest";
import { type AlertRuleFormValues, alertRuleToForm } from "../alert-rule-values.ts";
import { keepRuleEdits } from "./colleague-changes.ts";

type Changes = Partial<AlertRuleFormValues>;

const before = alertRuleToForm({
  name: "Rule",
  metric: "buy_box_price",
  threshold: 20,
  channels: ["in_app", "email"],
});
const RANK: Changes = { metric: "bsr", threshold: "5000" };

// In the second row "lt" and "gt" share a unit, so both edits survive. In the third, a price of 18
// can't join a rank, so my whole condition wins. In the last, the merge would leave no channel, so
// mine stay.
test.each<[mine: Changes, theirs: Changes, saved: Changes]>([
  [{ name: "Mine" }, RANK, { name: "Mine", ...RANK }],
  [{ threshold: "18" }, { operator: "gt" }, { operator: "gt", threshold: "18" }],
  [{ threshold: "18" }, RANK, { threshold: "18" }],
  [{ operator: "change_pct" }, { threshold: "18" }, { operator: "change_pct" }],
  [{ channels: ["in_app", "email", "discord"] }, { channels: ["email"] }, { channels: ["email", "discord"] }],
  [{ channels: ["in_app"] }, { channels: ["email"] }, { channels: ["in_app"] }],
])("%j, saved after a colleague's %j", (mine, theirs, saved) => {
  expect(keepRuleEdits({ ...before, ...mine }, before, { ...before, ...theirs })).toEqual({
    ...before,
    ...saved,
  });
});
