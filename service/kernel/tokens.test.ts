/*
 * Checks what `spendTokens` charges, caches and refuses, with exact balances and times. The
 * `spend` helper turns a refusal into a [status, detail] pair, so both outcomes can be compared as
 * values. Time moves only through `control`, and the figures need each test to start without
 * earlier payments or use.
 */
import { expect, test } from "vitest";
import { testService } from "../testing.ts";
import { HOUR, SECOND, toIsoString } from "./clock.ts";
import { HttpError } from "./refusal.ts";
import { DAILY_LIMITS, spendTokens } from "./tokens.ts";
import type { SampleName } from "./workspace.ts";

const { fetchBody, control, getWorkspace } = testService();

function spend(keys: string[], tokens: number, isConfirmed = false, name: SampleName = "live") {
  const ownWorkspace = getWorkspace(name);
  try {
    // Without a user, the reads count towards the `scheduled` budget.
    const reader = { workspace: ownWorkspace, user: null, now: ownWorkspace.clock.now() };
    return spendTokens(reader, {
      isConfirmed,
      reads: [{ kind: "product", keys, tokens, purpose: "test" }],
    });
  } catch (error) {
    if (error instanceof HttpError) return [error.status, error.detail];
    throw error;
  }
}

test("an expensive read needs confirmation, and cached keys are free until they expire", () => {
  control.setTokens(1000);
  expect(spend(["a", "b"], 30)).toMatchObject([409, { code: "confirm_tokens", estimate: 60 }]);
  expect(spend(["a", "b"], 30, true)).toEqual({ cached: false, tokens_consumed: 60, tokens_left: 940 });
  // "b" was just paid for and the second "c" is a duplicate, so one key is charged: 940 - 30 =
  // 910.
  expect(spend(["b", "c", "c"], 30)).toEqual({ cached: false, tokens_consumed: 30, tokens_left: 910 });

  const paidAt = toIsoString(getWorkspace().clock.now());
  control.advance(HOUR - 1);
  control.restart();
  expect(spend(["a", "b"], 30)).toMatchObject({ cached: true, cached_at: paidAt, tokens_consumed: 0 });
  // A payment counts as cached while its age is below an hour; at exactly `HOUR` the key costs
  // tokens again.
  control.advance(1);
  expect(spend(["a", "b"], 30)).toMatchObject([409, { estimate: 60 }]);
});

test("with an empty balance, a read works after the wait that the error names", () => {
  control.setTokens(0);
  // One token comes back per second (60 per minute), so 30 missing tokens take 30 seconds.
  expect(spend(["a"], 30)).toEqual([429, { reason: "Not enough Keepa tokens", retry_after_seconds: 30 }]);
  control.advance(30 * SECOND);
  expect(spend(["a"], 30)).toMatchObject({ tokens_consumed: 30, tokens_left: 0 });
});

test("the daily budget starts over at midnight, and the status and usage pages show what was spent", async () => {
  const tokens = DAILY_LIMITS.scheduled;
  // 20,000 tokens exceed a full balance of 3,600, yet the read runs because the balance is full.
  spend(["a"], tokens, true);
  // The budget is checked before the balance, so the wait lasts until midnight UTC, which is 12
  // hours away here.
  expect(spend(["b"], 1)).toMatchObject([429, { retry_after_seconds: 12 * 3600 }]);
  expect(await fetchBody("GET /keepa/status")).toMatchObject({
    usage_today: { user: 0, organization: tokens },
    scheduled: { paused: true },
  });
  // The refused read counts as a call with 0 tokens, hence 2 calls.
  expect(await fetchBody("GET /keepa/usage?days=1")).toMatchObject({
    total_tokens: tokens,
    by_user: [{ key: "None", tokens, calls: 2 }],
  });
  control.advance(12 * HOUR);
  expect(spend(["b"], 1)).toMatchObject({ tokens_consumed: 1 });
});

test("sample data is free, and reads are refused without Keepa", () => {
  // The estimate is 0 in demo mode, so 500 tokens need no confirmation.
  expect(spend(["a"], 500, false, "demo")).toMatchObject({ cached: false, tokens_consumed: 0 });
  expect(spend(["a"], 1, false, "quiet")).toMatchObject([424, { code: "keepa_unavailable" }]);
});
