import { z } from "zod";
import type { KeepaTokenStatus, KeepaUsage } from "#core/api/records/keepa.ts";
import { may, NO_KEEPA } from "#service/kernel/access.ts";
import { dayOf } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { random } from "#service/kernel/random.ts";
import { type Context, get } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import {
  CONFIRM_ABOVE_TOKENS,
  DAILY_LIMITS,
  REFILL_PER_MINUTE,
  TOKEN_COSTS,
  type TokenUse,
  tokensLeft,
  tokenUses,
  usedToday,
} from "#service/kernel/tokens.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { sumOf } from "#shared/arithmetic.ts";

export const MAX_PER_PAGE = 1000;
export const MAX_BULK_ASINS = 100;
const GLOBAL_LIMIT = 250_000;

function statusOf(member: Context): KeepaTokenStatus {
  const { service, workspace, now, query } = member;
  const { live } = query(z.object({ live: flag }));
  const used = usedToday(member);
  const global = sumOf(
    [...service.workspaces.values()],
    (other) => usedToday({ workspace: other, user: null, now }).organization,
  );
  const seesAll = may(member, "manage");
  const paused = used.scheduled >= DAILY_LIMITS.scheduled;
  const bucket = { tokens_left: Math.floor(tokensLeft(member)), refill_rate_per_minute: REFILL_PER_MINUTE };
  return {
    available: workspace.hasKeepa,
    reason: workspace.hasKeepa ? null : NO_KEEPA.reason,
    sample: workspace.mode === "demo",
    confirm_above_tokens: CONFIRM_ABOVE_TOKENS,
    max_per_page: MAX_PER_PAGE,
    max_bulk_asins: MAX_BULK_ASINS,
    usage_today: { ...used, ...(seesAll && { global }) },
    limits: { ...DAILY_LIMITS, ...(seesAll && { global: GLOBAL_LIMIT }) },
    scheduled: {
      paused,
      workspace_used_today: used.scheduled,
      note: paused
        ? "They resume at 00:00 UTC."
        : "They pause for the rest of the day when the budget is used up.",
    },
    ...(live && { tokens: workspace.hasKeepa ? bucket : { error: NO_KEEPA.reason } }),
    token_costs: TOKEN_COSTS,
  };
}

const HABITS = [
  ["product_with_buy_box", "product_analysis", 40],
  ["product_finder", "product_finder", 8],
  ["offers_page", "competition", 6],
  ["seller", "seller_research", 30],
  ["best_sellers", "best_sellers", 2],
] as const;

/** Simulated usage for the 90 days before the first recorded use. */
const pastUses = stateOf("keepa.past-uses", (workspace: Workspace): TokenUse[] => {
  if (!workspace.sample || !workspace.hasKeepa || workspace.mode !== "live") return [];
  const dice = random(`${workspace.id} token uses`);
  const first = tokenUses(workspace)[0]?.day ?? dayOf(workspace.clock.now());
  return Array.from({ length: 90 }, (_, i) => first - 1 - i).flatMap((day) => {
    const use = (
      endpoint: keyof typeof TOKEN_COSTS,
      purpose: string,
      user: string | null,
      calls: number,
    ): TokenUse => {
      const outcome = user && dice.chance(0.2) ? "cached" : "ok";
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
      use("storefront", "seller_tracking", null, dice.int(20, 60)),
      ...dice
        .sample(HABITS, dice.int(1, 4))
        .map(([endpoint, purpose, most]) =>
          use(endpoint, purpose, dice.pick([...workspace.members.keys()]), dice.int(1, most)),
        ),
    ];
  });
});

function usageOf({ workspace, now, query }: Context): KeepaUsage {
  const { days } = query(z.object({ days: z.coerce.number().int().min(1).max(90).default(7) }));
  const uses = [...pastUses(workspace), ...tokenUses(workspace)].filter(({ day }) => day > dayOf(now) - days);
  const sum = (of: TokenUse[], figure: "tokens" | "calls") => sumOf(of, (it) => it[figure]);
  const by = (field: "endpoint" | "user" | "purpose" | "outcome") =>
    Array.from(
      Map.groupBy(uses, (it) => it[field] ?? "None"),
      ([key, own]) => ({ key, tokens: sum(own, "tokens"), calls: sum(own, "calls") }),
    );
  return {
    total_tokens: sum(uses, "tokens"),
    by_endpoint: by("endpoint"),
    by_user: by("user"),
    by_purpose: by("purpose"),
    by_outcome: by("outcome"),
  };
}

export const tokenRoutes = [
  get("/keepa/status", "member", statusOf),
  get("/keepa/usage", "member", usageOf),
  get("/keepa/usage/users", "member", ({ workspace: { members, users } }) =>
    Object.fromEntries([...members.keys()].map((id) => [id, users.get(id)!.name ?? users.get(id)!.email])),
  ),
];
