import type { AiUsageStatus } from "#core/api/records/assistant.ts";
import { dayOf } from "#service/kernel/clock.ts";
import { refuse } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { memberStateOf } from "#service/kernel/state.ts";

const QUESTIONS_A_DAY = 200;
const MONTHLY_BUDGET = "25.00";

const counted = memberStateOf("assistant.questions", () => ({ day: 0, count: 0 }));

function askedToday(member: Context) {
  const day = dayOf(member.now);
  const asked = counted(member);
  return asked.day === day ? asked : Object.assign(asked, { day, count: 0 });
}

export function countQuestion(member: Context): void {
  const asked = askedToday(member);
  if (asked.count >= QUESTIONS_A_DAY) refuse(429, "You've used today's requests. Ask again tomorrow.");
  asked.count++;
}

/** The sample service answers with built-in rules, which cost nothing. */
export const usageOf = (member: Context): AiUsageStatus => ({
  enabled: false,
  model_id: null,
  fast_model_id: null,
  user_requests_today: askedToday(member).count,
  user_daily_limit: QUESTIONS_A_DAY,
  org_spend_month_usd: "0.00",
  org_monthly_budget_usd: MONTHLY_BUDGET,
  budget_remaining_usd: MONTHLY_BUDGET,
  allow_spapi_data: false,
  allow_keepa_data: false,
  notes: ["Your requests are counted from 00:00 UTC.", "Answers from the built-in rules cost nothing."],
});
