/** Generates the past checks of a sample workspace. They aren't stored, because they always come out the same. */
import type { BulkCheckSource } from "#core/api/records/eligibility.ts";
import { DAY, MINUTE } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { luck, originOf, type Verdict, verdictOf, wasSelling } from "./restrictions.ts";

export interface Check {
  verdict: Verdict;
  at: number;
  /** What started the check, as shown to users. For example, "Product analysis". */
  source: string;
}

export const BULK_CHECK = "Bulk check";
export const PRODUCT_ANALYSIS = "Product analysis";

/**
 * Past checks are grouped into rounds, and round 0 is the latest. Each round consists of a bulk check and some single
 * checks on the same day.
 */
export const ROUNDS = 64;
const SOURCES: BulkCheckSource[] = ["csv", "paste", "inventory", "csv", "paste", "recheck", "csv"];

export const roundSource = (round: number) => SOURCES[round % SOURCES.length]!;

export const isOfInventory = (source: BulkCheckSource) => source === "inventory" || source === "recheck";

export const roundTime = (workspace: Workspace, round: number) =>
  originOf(workspace).at -
  40 * MINUTE -
  Math.floor(round * (2.5 * DAY + luck(workspace, `round ${round}`) * 30 * MINUTE));

/** Returns the past checks of a product, oldest first. About a third of the products have none. */
export function pastChecks(workspace: Workspace, asin: string): (Check & { round: number })[] {
  if (!originOf(workspace).hasPast || !workspace.world.product(asin)) return [];
  const count = Math.floor(luck(workspace, `checks ${asin}`) * 3.3);
  const rounds = Array.from({ length: count }, (_, n) =>
    Math.floor(luck(workspace, `check ${n} ${asin}`) * ROUNDS),
  );
  return [...new Set(rounds)]
    .sort((a, b) => b - a)
    .map((round) => {
      const at = roundTime(workspace, round);
      const isListed = isOfInventory(roundSource(round))
        ? wasSelling(workspace, asin)
        : luck(workspace, `list ${round} ${asin}`) < 0.15 + luck(workspace, `size ${round}`);
      return {
        round,
        at,
        verdict: verdictOf(workspace, asin, at),
        source: isListed ? BULK_CHECK : "Single check",
      };
    });
}
