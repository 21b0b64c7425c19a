/*
 * Counts the questions that a member asks each UTC day and refuses more once the limit is reached.
 * The chat route calls countQuestion before it answers, and the status route reports the same
 * counter. Both go through getUsageToday, which resets the stored counter when the day has
 * changed, so no scheduled reset is needed.
 */
import type { AiUsageStatus } from "#core/api/records/assistant.ts";
import { toUtcDay } from "#service/kernel/clock.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { defineMemberState } from "#service/kernel/state.ts";

const MAX_DAILY_QUESTIONS = 200;
const MONTHLY_BUDGET = "25.00";

/**
 * Day 0 is long past, so the first use resets the counter like any other new day.
 */
const getStoredUsage = defineMemberState("assistant.questions", () => ({ day: 0, count: 0 }));

function getUsageToday(context: Context) {
  const day = toUtcDay(context.now);
  const usage = getStoredUsage(context);
  // Changes the stored object instead of replacing it, so that the caller's increment reaches the
  // stored count.
  return usage.day === day ? usage : Object.assign(usage, { day, count: 0 });
}

export function countQuestion(context: Context): void {
  const usage = getUsageToday(context);
  // The check comes before the increment: the 200th question passes with a count of 199, and the
  // next one is refused without being counted.
  if (usage.count >= MAX_DAILY_QUESTIONS)
    rejectRequest(429, "You've used today's requests. Ask again tomorrow.");
  usage.count++;
}

/** The sample service answers with built-in rules, which cost nothing. */
export const getUsageStatus = (context: Context): AiUsageStatus => ({
  enabled: false,
  model_id: null,
  fast_model_id: null,
  user_requests_today: getUsageToday(context).count,
  user_daily_limit: MAX_DAILY_QUESTIONS,
  org_spend_month_usd: "0.00",
  org_monthly_budget_usd: MONTHLY_BUDGET,
  budget_remaining_usd: MONTHLY_BUDGET,
  allow_spapi_data: false,
  allow_keepa_data: false,
  notes: ["Your requests are counted from 00:00 UTC.", "Answers from the built-in rules cost nothing."],
});
