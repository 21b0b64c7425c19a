/*
 * Reports on a workspace's Keepa tokens through three read-only routes for members. The status
 * route combines today's counters with the fixed limits, and adds the live balance on request. The
 * usage route joins simulated uses from before the first recorded day with the recorded ones, then
 * totals them by several fields. The third route maps user IDs to display names, which can label
 * the user IDs in the usage figures.
 */
import { z } from "zod";
import type { KeepaTokenStatus, KeepaUsage } from "#core/api/records/keepa.ts";
import { hasPermission, NO_KEEPA } from "#service/kernel/access.ts";
import { toUtcDay } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { createRandom } from "#service/kernel/random.ts";
import { type Context, get } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import {
  CONFIRM_ABOVE_TOKENS,
  DAILY_LIMITS,
  getTokensLeft,
  getTokensUsedToday,
  getTokenUses,
  REFILL_PER_MINUTE,
  TOKEN_COSTS,
  type TokenUse,
} from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sumBy } from "#shared/arithmetic.ts";

export const MAX_PER_PAGE = 1000;
export const MAX_BULK_ASINS = 100;
const GLOBAL_LIMIT = 250_000;

function getTokenStatus(context: Context): KeepaTokenStatus {
  const { service, workspace, now, parseQuery } = context;
  const { live } = parseQuery(z.object({ live: flag }));
  const usedTokens = getTokensUsedToday(context);
  // Adds up the organization figure of each workspace on the service. That figure is read without
  // a user, so `user` is null.
  const globalTokens = sumBy(
    [...service.workspaces.values()],
    (other) => getTokensUsedToday({ workspace: other, user: null, now }).organization,
  );
  // Without this permission the spreads below add nothing, so the `global` keys are absent rather
  // than null.
  const canSeeGlobal = hasPermission(context, "manage");
  // Reaching the budget exactly already counts as paused.
  const isPaused = usedTokens.scheduled >= DAILY_LIMITS.scheduled;
  // The balance is rounded down, so 12.9 tokens show as 12 and a caller isn't promised a token
  // that isn't there yet.
  const bucket = {
    tokens_left: Math.floor(getTokensLeft(context)),
    refill_rate_per_minute: REFILL_PER_MINUTE,
  };
  return {
    available: workspace.hasKeepa,
    reason: workspace.hasKeepa ? null : NO_KEEPA.reason,
    sample: workspace.mode === "demo",
    confirm_above_tokens: CONFIRM_ABOVE_TOKENS,
    max_per_page: MAX_PER_PAGE,
    max_bulk_asins: MAX_BULK_ASINS,
    usage_today: { ...usedTokens, ...(canSeeGlobal && { global: globalTokens }) },
    limits: { ...DAILY_LIMITS, ...(canSeeGlobal && { global: GLOBAL_LIMIT }) },
    scheduled: {
      paused: isPaused,
      workspace_used_today: usedTokens.scheduled,
      note: isPaused
        ? "They resume at 00:00 UTC."
        : "They pause for the rest of the day when the budget is used up.",
    },
    ...(live && { tokens: workspace.hasKeepa ? bucket : { error: NO_KEEPA.reason } }),
    token_costs: TOKEN_COSTS,
  };
}

/**
 * Each entry holds the endpoint, the purpose and the upper bound for calls in one use. `as const`
 * keeps the endpoints as literal types, which `createUse` needs to look up their cost.
 */
const SIMULATED_USES = [
  ["product_with_buy_box", "product_analysis", 40],
  ["product_finder", "product_finder", 8],
  ["offers_page", "competition", 6],
  ["seller", "seller_research", 30],
  ["best_sellers", "best_sellers", 2],
] as const;

/** Simulated usage for the 90 days before the first recorded use. */
const getSimulatedUses = defineState("keepa.past-uses", (workspace: Workspace): TokenUse[] => {
  // Simulated history is limited to sample workspaces that have Keepa and run in live mode. Others
  // get an empty list, so their usage consists of recorded uses alone.
  if (!workspace.sample || !workspace.hasKeepa || workspace.mode !== "live") return [];
  const rng = createRandom(`${workspace.id} token uses`);
  // Takes the first recorded use as the oldest. If it is on day 20000, the simulated days run from
  // 19999 back to 19910, so the two sets don't share a day.
  const firstRecordedDay = getTokenUses(workspace)[0]?.day ?? toUtcDay(workspace.clock.now());
  return Array.from({ length: 90 }, (_, i) => firstRecordedDay - 1 - i).flatMap((day) => {
    const createUse = (
      endpoint: keyof typeof TOKEN_COSTS,
      purpose: string,
      user: string | null,
      calls: number,
    ): TokenUse => {
      // Uses without a user are never cached, and they skip the random draw. A cached use keeps
      // its calls but costs 0 tokens.
      const outcome = user && rng.chance(0.2) ? "cached" : "ok";
      return {
        day,
        endpoint,
        user,
        purpose,
        outcome,
        calls,
        tokens: outcome === "ok" ? calls * TOKEN_COSTS[endpoint] : 0,
      };
    };
    return [
      createUse("storefront", "seller_tracking", null, rng.int(20, 60)),
      ...rng
        .sample(SIMULATED_USES, rng.int(1, 4))
        .map(([endpoint, purpose, maxCalls]) =>
          createUse(endpoint, purpose, rng.pick([...workspace.members.keys()]), rng.int(1, maxCalls)),
        ),
    ];
  });
});

function getUsage({ workspace, now, parseQuery }: Context): KeepaUsage {
  const { days } = parseQuery(z.object({ days: z.coerce.number().int().min(1).max(90).default(7) }));
  // The window includes today. On day 20000 with 7 days, it keeps days 19994 to 20000.
  const uses = [...getSimulatedUses(workspace), ...getTokenUses(workspace)].filter(
    ({ day }) => day > toUtcDay(now) - days,
  );
  const sumUses = (group: TokenUse[], figure: "tokens" | "calls") => sumBy(group, (it) => it[figure]);
  // Uses without a user are grouped under "None". Each use falls into exactly one group, so the
  // tokens of each breakdown add up to `total_tokens`.
  const summarizeBy = (field: "endpoint" | "user" | "purpose" | "outcome") =>
    Array.from(
      Map.groupBy(uses, (it) => it[field] ?? "None"),
      ([key, groupUses]) => ({
        key,
        tokens: sumUses(groupUses, "tokens"),
        calls: sumUses(groupUses, "calls"),
      }),
    );
  return {
    total_tokens: sumUses(uses, "tokens"),
    by_endpoint: summarizeBy("endpoint"),
    by_user: summarizeBy("user"),
    by_purpose: summarizeBy("purpose"),
    by_outcome: summarizeBy("outcome"),
  };
}

/**
 * The names route expects each member to have an entry in `users`, and throws if one lacks it. The
 * email stands in when the name is null or undefined.
 */
export const tokenRoutes = [
  get("/keepa/status", "member", getTokenStatus),
  get("/keepa/usage", "member", getUsage),
  get("/keepa/usage/users", "member", ({ workspace: { members, users } }) =>
    Object.fromEntries([...members.keys()].map((id) => [id, users.get(id)!.name ?? users.get(id)!.email])),
  ),
];
