import { sumOf } from "#shared/arithmetic.ts";
import { need } from "./access.ts";
import { DAY, dayOf, HOUR, iso, MINUTE, SECOND } from "./clock.ts";
import { refuse } from "./refusal.ts";
import { stateOf } from "./state.ts";
import type { User, Workspace } from "./workspace.ts";

/** How many tokens Keepa charges for each kind of read. */
export const TOKEN_COSTS = {
  product: 1,
  product_with_buy_box: 3,
  offers_page: 6,
  product_finder: 10,
  best_sellers: 50,
  deals_page: 5,
  category_search: 1,
  seller: 1,
  seller_finder: 10,
  storefront: 10,
};
export const CONFIRM_ABOVE_TOKENS = 40;
export const REFILL_PER_MINUTE = 60;
const FULL = 60 * REFILL_PER_MINUTE;
/** Tokens per day. A day starts at 00:00 UTC. */
export const DAILY_LIMITS = { user: 20_000, organization: 50_000, scheduled: 20_000 };

/** Who is reading, and when. Pass a request's context, or no user for scheduled work. */
interface Reader {
  workspace: Workspace;
  user: User | null;
  now: number;
}

export interface KeepaRead {
  kind: keyof typeof TOKEN_COSTS;
  /** What to read, such as ASINs or a search as JSON. Each key is charged and cached separately. */
  keys: readonly string[];
  /** The number of tokens per key. Defaults to the usual cost of this kind of read. */
  tokens?: number;
  /** The purpose shown in the usage table, such as "product_analysis". */
  purpose: string;
  /** The maximum age of a cached read. Defaults to an hour; 0 always refetches. */
  cacheMs?: number;
}

/** Similar calls on the same day, added up. */
export interface TokenUse {
  day: number;
  endpoint: string;
  user: string | null;
  purpose: string;
  outcome: "ok" | "cached" | "refused";
  tokens: number;
  calls: number;
}

const bucket = stateOf("kernel.tokens", (_: Workspace) => ({ left: FULL, at: 0 }));
/** The time of the last payment for each key, oldest first. */
const fetched = stateOf("kernel.keepa-cache", (_: Workspace) => new Map<string, number>());
const MOST_CACHED = 20_000;
export const tokenUses = stateOf("kernel.token-uses", (_: Workspace): TokenUse[] => []);

export function tokensLeft({ workspace, now }: Omit<Reader, "user">): number {
  const { left, at } = bucket(workspace);
  return Math.min(FULL, left + (Math.max(0, now - at) / MINUTE) * REFILL_PER_MINUTE);
}

export function setTokens(workspace: Workspace, left: number, now = workspace.clock.now()): void {
  Object.assign(bucket(workspace), { left, at: Math.max(now, bucket(workspace).at) });
}

export function usedToday({ workspace, user, now }: Reader): typeof DAILY_LIMITS {
  const today = tokenUses(workspace).filter(({ day }) => day === dayOf(now));
  const sum = (uses: TokenUse[]) => sumOf(uses, ({ tokens }) => tokens);
  return {
    user: sum(today.filter((it) => it.user === user?.id)),
    organization: sum(today),
    scheduled: sum(today.filter((it) => it.user === null)),
  };
}

export function uncachedKeys(
  { workspace, now }: Reader,
  { kind, keys, cacheMs = HOUR }: KeepaRead,
): string[] {
  const times = fetched(workspace);
  return [...new Set(keys)].filter((key) => now - (times.get(`${kind} ${key}`) ?? -Infinity) >= cacheMs);
}

/** The tokens that the reads would cost now. Sample data is free. */
export function estimateTokens(reader: Reader, ...reads: KeepaRead[]): number {
  if (reader.workspace.mode === "demo") return 0;
  const costOf = (read: KeepaRead) =>
    uncachedKeys(reader, read).length * (read.tokens ?? TOKEN_COSTS[read.kind]);
  return sumOf(reads, (read) => Math.ceil(costOf(read)));
}

/**
 * Pays for all reads of a response, or none, and returns the response's `meta`. Refuses with 424 without Keepa, with
 * 409 if the reads are expensive and nobody has confirmed them, and with 429 if the balance or the daily budget is too
 * low.
 */
export function spendTokens(reader: Reader, isConfirmed: boolean, ...reads: KeepaRead[]) {
  const { workspace, now } = reader;
  need(workspace, "keepa");
  const estimate = estimateTokens(reader, ...reads);
  if (estimate > CONFIRM_ABOVE_TOKENS && !isConfirmed) {
    refuse(409, { code: "confirm_tokens", estimate, reason: `This uses about ${estimate} Keepa tokens.` });
  }
  const shortage = estimate > 0 && shortageOf(reader, estimate);
  if (shortage) {
    for (const read of reads) count(reader, read, "refused", 0);
    refuse(429, shortage, { "retry-after": String(shortage.retry_after_seconds) });
  }

  const times = fetched(workspace);
  const cached = reads.every((read) => uncachedKeys(reader, read).length === 0);
  let oldest = now;
  for (const read of reads) {
    const fresh = uncachedKeys(reader, read).map((key) => `${read.kind} ${key}`);
    count(reader, read, fresh.length ? "ok" : "cached", estimateTokens(reader, read));
    for (const key of fresh) {
      times.delete(key);
      times.set(key, now);
    }
    for (const key of read.keys) oldest = Math.min(oldest, times.get(`${read.kind} ${key}`) ?? now);
  }
  for (const key of times.keys()) {
    if (times.size <= MOST_CACHED) break;
    times.delete(key);
  }

  const left = Math.max(0, tokensLeft(reader) - estimate);
  if (estimate > 0) setTokens(workspace, left, now);
  return {
    cached,
    ...(cached && { cached_at: iso(oldest) }),
    tokens_consumed: estimate,
    tokens_left: Math.floor(left),
  };
}

function shortageOf(reader: Reader, estimate: number) {
  const wait = (reason: string, ms: number) => ({ reason, retry_after_seconds: Math.ceil(ms / SECOND) });
  const used = usedToday(reader);
  const budgets = ["organization", reader.user ? "user" : "scheduled"] as const;
  if (budgets.some((budget) => used[budget] + estimate > DAILY_LIMITS[budget])) {
    return wait("Today's Keepa token budget is used up", DAY - (reader.now % DAY));
  }
  // A read that costs more than a full balance can run once the balance is full.
  const missing = Math.min(estimate, FULL) - tokensLeft(reader);
  return missing > 0 && wait("Not enough Keepa tokens", (missing / REFILL_PER_MINUTE) * MINUTE);
}

function count(
  { workspace, user, now }: Reader,
  read: KeepaRead,
  outcome: TokenUse["outcome"],
  tokens: number,
) {
  const like = {
    day: dayOf(now),
    endpoint: read.kind,
    user: user?.id ?? null,
    purpose: read.purpose,
    outcome,
  };
  const uses = tokenUses(workspace);
  const same = uses.findLast(
    (it) =>
      it.day === like.day &&
      it.endpoint === like.endpoint &&
      it.user === like.user &&
      it.purpose === like.purpose &&
      it.outcome === outcome,
  );
  if (same) Object.assign(same, { tokens: same.tokens + tokens, calls: same.calls + 1 });
  else uses.push({ ...like, tokens, calls: 1 });
}
