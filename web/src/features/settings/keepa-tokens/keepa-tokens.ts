/*
 * Turns the Keepa status and usage records into the lines and rows that the page shows, and holds
 * the choices for grouping and period. The functions are pure.
 */
import type { KeepaTokenStatus, KeepaUsage } from "#core/api/records/keepa.ts";

/**
 * The order here is the order of the meters.
 */
const KEEPA_BUDGET_SCOPES = [
  ["user", "You"],
  ["organization", "This workspace"],
  ["global", "All of Zanquill"],
  ["scheduled", "Scheduled jobs (alerts)"],
] as const;

/**
 * Each value is also the name of a list in `KeepaUsage`, which lets `keepaUsageRows` use it as an
 * index.
 */
export const KEEPA_USAGE_GROUPS = [
  { value: "by_endpoint", label: "Feature" },
  { value: "by_user", label: "Person" },
  { value: "by_purpose", label: "Purpose" },
  { value: "by_outcome", label: "Outcome" },
] as const;
export type KeepaUsageGroup = (typeof KEEPA_USAGE_GROUPS)[number]["value"];

export const KEEPA_USAGE_PERIODS = [1, 7, 30, 90];

export interface KeepaBudgetLine {
  label: string;
  used: number;
  limit: number;
}

/**
 * A scope needs both a usage and a limit entry. One that is left out gets no meter instead of "0
 * of 0".
 */
export const keepaBudgetLines = ({
  usage_today,
  limits,
}: Pick<KeepaTokenStatus, "usage_today" | "limits">): KeepaBudgetLine[] =>
  KEEPA_BUDGET_SCOPES.filter(([scope]) => scope in usage_today && scope in limits).map(([scope, label]) => ({
    label,
    used: usage_today[scope] ?? 0,
    limit: limits[scope] ?? 0,
  }));

export const formatKey = (key: string) => key.replaceAll("_", " ");

export type KeepaUsageRow = KeepaUsage[KeepaUsageGroup][number] & {
  label: string;
  /** The percentage of the period's total. */
  share: number | null;
};

/** Sorted by tokens, highest first. */
export function keepaUsageRows(
  usage: KeepaUsage,
  group: KeepaUsageGroup,
  userNames?: Record<string, string> | null,
): KeepaUsageRow[] {
  // Scheduled jobs have the key "None", because no user started them.
  const getPersonName = (key: string) => userNames?.[key] || (key === "None" ? "Scheduled" : "Member");
  // `map` creates a new array, so sorting doesn't reorder the cached usage. 50 of 200 tokens give
  // a share of 25, and a total of 0 gives null instead of a division by zero.
  return usage[group]
    .map((entry) => ({
      ...entry,
      label: group === "by_user" ? getPersonName(entry.key) : formatKey(entry.key),
      share: usage.total_tokens > 0 ? (entry.tokens / usage.total_tokens) * 100 : null,
    }))
    .sort((a, b) => b.tokens - a.tokens);
}
