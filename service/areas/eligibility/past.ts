/** Generates the past checks of a sample workspace. They aren't stored, because they always come out the same. */
import type { BulkCheckSource } from "#core/api/records/eligibility.ts";
import { DAY, MINUTE } from "#service/kernel/clock.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getOrigin, getSeededRandom, getVerdict, type Verdict, wasSelling } from "./restrictions.ts";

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
const ROUND_SOURCES: BulkCheckSource[] = ["csv", "paste", "inventory", "csv", "paste", "recheck", "csv"];

export const getRoundSource = (round: number) => ROUND_SOURCES[round % ROUND_SOURCES.length]!;

export const isInventorySource = (source: BulkCheckSource) => source === "inventory" || source === "recheck";

export const getRoundTime = (workspace: Workspace, round: number) =>
  getOrigin(workspace).at -
  40 * MINUTE -
  Math.floor(round * (2.5 * DAY + getSeededRandom(workspace, `round ${round}`) * 30 * MINUTE));

/** Returns the past checks of a product, oldest first. About a third of the products have none. */
export function getPastChecks(workspace: Workspace, asin: string): (Check & { round: number })[] {
  if (!getOrigin(workspace).hasPast || !workspace.world.findProduct(asin)) return [];
  const count = Math.floor(getSeededRandom(workspace, `checks ${asin}`) * 3.3);
  const rounds = Array.from({ length: count }, (_, n) =>
    Math.floor(getSeededRandom(workspace, `check ${n} ${asin}`) * ROUNDS),
  );
  return [...new Set(rounds)]
    .sort((a, b) => b - a)
    .map((round) => {
      const at = getRoundTime(workspace, round);
      const listedShare = 0.15 + getSeededRandom(workspace, `size ${round}`);
      const isInBulkCheck = isInventorySource(getRoundSource(round))
        ? wasSelling(workspace, asin)
        : getSeededRandom(workspace, `list ${round} ${asin}`) < listedShare;
      return {
        round,
        at,
        verdict: getVerdict(workspace, asin, at),
        source: isInBulkCheck ? BULK_CHECK : "Single check",
      };
    });
}
