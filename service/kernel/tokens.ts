import { sumBy } from "#shared/arithmetic.ts";
import { assertRequirements } from "./access.ts";
import { DAY, HOUR, MINUTE, SECOND, toIsoString, toUtcDay } from "./clock.ts";
import { rejectRequest } from "./refusal.ts";
import { defineState } from "./state.ts";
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
const FULL_BALANCE = 60 * REFILL_PER_MINUTE;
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

const getBalance = defineState("kernel.tokens", (_: Workspace) => ({ left: FULL_BALANCE, at: 0 }));
/** The time of the last payment for each key, oldest first. */
const getPaymentTimes = defineState("kernel.keepa-cache", (_: Workspace) => new Map<string, number>());
const MAX_CACHED_KEYS = 20_000;
export const getTokenUses = defineState("kernel.token-uses", (_: Workspace): TokenUse[] => []);

export function getTokensLeft({ workspace, now }: Omit<Reader, "user">): number {
  const { left, at } = getBalance(workspace);
  return Math.min(FULL_BALANCE, left + (Math.max(0, now - at) / MINUTE) * REFILL_PER_MINUTE);
}

export function setTokens(workspace: Workspace, left: number, now = workspace.clock.now()): void {
  Object.assign(getBalance(workspace), { left, at: Math.max(now, getBalance(workspace).at) });
}

export function getTokensUsedToday({ workspace, user, now }: Reader): typeof DAILY_LIMITS {
  const today = getTokenUses(workspace).filter(({ day }) => day === toUtcDay(now));
  const sumTokens = (uses: TokenUse[]) => sumBy(uses, ({ tokens }) => tokens);
  return {
    user: sumTokens(today.filter((it) => it.user === user?.id)),
    organization: sumTokens(today),
    scheduled: sumTokens(today.filter((it) => it.user === null)),
  };
}

export function findUncachedKeys(
  { workspace, now }: Reader,
  { kind, keys, cacheMs = HOUR }: KeepaRead,
): string[] {
  const paymentTimes = getPaymentTimes(workspace);
  return [...new Set(keys)].filter(
    (key) => now - (paymentTimes.get(`${kind} ${key}`) ?? -Infinity) >= cacheMs,
  );
}

/** The tokens that the reads would cost now. Sample data is free. */
export function estimateTokens(reader: Reader, ...reads: KeepaRead[]): number {
  if (reader.workspace.mode === "demo") return 0;
  const getCost = (read: KeepaRead) =>
    findUncachedKeys(reader, read).length * (read.tokens ?? TOKEN_COSTS[read.kind]);
  return sumBy(reads, (read) => Math.ceil(getCost(read)));
}

interface Purchase {
  /** Whether the user has agreed to an expensive read. */
  isConfirmed: boolean;
  reads: KeepaRead[];
}

/**
 * Pays for all reads of a response, or none, and returns the response's `meta`. Refuses with 424 without Keepa, with
 * 409 if the reads are expensive and nobody has confirmed them, and with 429 if the balance or the daily budget is too
 * low.
 */
export function spendTokens(reader: Reader, { isConfirmed, reads }: Purchase) {
  const { workspace, now } = reader;
  assertRequirements(workspace, "keepa");
  const estimate = estimateTokens(reader, ...reads);
  if (estimate > CONFIRM_ABOVE_TOKENS && !isConfirmed) {
    rejectRequest(409, {
      code: "confirm_tokens",
      estimate,
      reason: `This uses about ${estimate} Keepa tokens.`,
    });
  }
  const shortage = estimate > 0 && findShortage(reader, estimate);
  if (shortage) {
    for (const read of reads) recordUse(reader, read, "refused", 0);
    rejectRequest(429, shortage, { "retry-after": String(shortage.retry_after_seconds) });
  }

  const isCached = reads.every((read) => findUncachedKeys(reader, read).length === 0);
  for (const read of reads) chargeRead(reader, read);
  dropOldestPaymentTimes(workspace);

  const left = Math.max(0, getTokensLeft(reader) - estimate);
  if (estimate > 0) setTokens(workspace, left, now);
  return {
    cached: isCached,
    ...(isCached && { cached_at: toIsoString(getOldestPaymentTime(reader, reads)) }),
    tokens_consumed: estimate,
    tokens_left: Math.floor(left),
  };
}

function findShortage(reader: Reader, estimate: number) {
  const createShortage = (reason: string, ms: number) => ({
    reason,
    retry_after_seconds: Math.ceil(ms / SECOND),
  });
  const tokensUsed = getTokensUsedToday(reader);
  const budgets = ["organization", reader.user ? "user" : "scheduled"] as const;
  if (budgets.some((budget) => tokensUsed[budget] + estimate > DAILY_LIMITS[budget])) {
    return createShortage("Today's Keepa token budget is used up", DAY - (reader.now % DAY));
  }
  // A read that costs more than a full balance can run once the balance is full.
  const missingTokens = Math.min(estimate, FULL_BALANCE) - getTokensLeft(reader);
  return (
    missingTokens > 0 &&
    createShortage("Not enough Keepa tokens", (missingTokens / REFILL_PER_MINUTE) * MINUTE)
  );
}

/** Records the use of a read, and the payment for each of its keys that wasn't cached. */
function chargeRead(reader: Reader, read: KeepaRead) {
  const paymentTimes = getPaymentTimes(reader.workspace);
  const uncachedKeys = findUncachedKeys(reader, read);
  recordUse(reader, read, uncachedKeys.length > 0 ? "ok" : "cached", estimateTokens(reader, read));
  for (const key of uncachedKeys) {
    // Deleting the key first moves it to the end, which keeps the oldest payments in front.
    paymentTimes.delete(`${read.kind} ${key}`);
    paymentTimes.set(`${read.kind} ${key}`, reader.now);
  }
}

function dropOldestPaymentTimes(workspace: Workspace) {
  const paymentTimes = getPaymentTimes(workspace);
  for (const key of paymentTimes.keys()) {
    if (paymentTimes.size <= MAX_CACHED_KEYS) return;
    paymentTimes.delete(key);
  }
}

function getOldestPaymentTime({ workspace, now }: Reader, reads: KeepaRead[]): number {
  const paymentTimes = getPaymentTimes(workspace);
  const times = reads.flatMap(({ kind, keys }) =>
    keys.map((key) => paymentTimes.get(`${kind} ${key}`) ?? now),
  );
  return Math.min(now, ...times);
}

function recordUse(
  { workspace, user, now }: Reader,
  read: KeepaRead,
  outcome: TokenUse["outcome"],
  tokens: number,
) {
  const use = {
    day: toUtcDay(now),
    endpoint: read.kind,
    user: user?.id ?? null,
    purpose: read.purpose,
    outcome,
  };
  const uses = getTokenUses(workspace);
  const sameUse = uses.findLast(
    (it) =>
      it.day === use.day &&
      it.endpoint === use.endpoint &&
      it.user === use.user &&
      it.purpose === use.purpose &&
      it.outcome === outcome,
  );
  if (sameUse) Object.assign(sameUse, { tokens: sameUse.tokens + tokens, calls: sameUse.calls + 1 });
  else uses.push({ ...use, tokens, calls: 1 });
}
