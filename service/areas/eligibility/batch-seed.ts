/*
 * Rebuilds a workspace's past bulk checks from the histories of its products, so that both tell
 * the same story. It first sorts each product's bulk results into the rounds they belong to, then
 * turns every round that has items into a batch with a label, source and time. Rounds that were
 * stopped halfway also get products that were never checked.
 */
import type { BulkCheckItem, EligibilityBatch } from "#core/api/records/eligibility.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { SUPPLIERS } from "#service/shop/habits.ts";
import { formatCount } from "#shared/format.ts";
import {
  BULK_CHECK,
  type Check,
  getPastChecks,
  getRoundSource,
  getRoundTime,
  isInventorySource,
  ROUNDS,
} from "./past.ts";
import { getOrigin } from "./restrictions.ts";

/**
 * The totals are left out because they are counted from the items when a batch is returned, so
 * they can't get out of step with the results.
 */
export interface Batch extends Omit<EligibilityBatch, "total" | "checked" | "counts"> {
  /** The products, with their results from this check. */
  items: (BulkCheckItem & { check?: Check })[];
}

/** The rounds whose bulk check was stopped halfway. */
const STOPPED_ROUNDS = [1, 8, 22];
const UNNAMED_ROUND = 4;

function createLabel(round: number, supplier: string, createdAt: string, itemCount: number): string {
  switch (getRoundSource(round)) {
    case "csv":
      return `${supplier.split(" ")[0]?.toLowerCase()}-prices-${createdAt.slice(0, 10)}.csv`;
    case "paste":
      return round % 2 ? `${supplier} offer` : `Pasted list (${formatCount(itemCount, "ASIN")})`;
    case "inventory":
      return `Check selling eligibility (${formatCount(itemCount, "product")})`;
    case "recheck":
      return `Re-check (${formatCount(itemCount, "product")})`;
  }
}

/** Generates the bulk checks that appear in the products' histories, newest first. */
export function createSampleBatches(workspace: Workspace): Batch[] {
  if (!getOrigin(workspace).hasPast) return [];
  const rng = createRandom(`${workspace.id} batches`);
  const account = getAccount(workspace);
  const rounds = Array.from({ length: ROUNDS }, (): Batch["items"] => []);
  const neverChecked: string[] = [];
  for (const { asin } of workspace.world.products) {
    const checks = getPastChecks(workspace, asin);
    if (checks.length === 0) neverChecked.push(asin);
    for (const { round, ...check } of checks.filter(({ source }) => source === BULK_CHECK)) {
      // Only rounds that started from the inventory know a SKU. A product with several SKUs gets
      // its first one.
      const seller_sku = isInventorySource(getRoundSource(round))
        ? (account.getSkusByAsin(asin)[0]?.name ?? null)
        : null;
      rounds[round]?.push({ asin, seller_sku, check });
    }
  }

  return rounds.flatMap((checkedItems, round) => {
    // Products without a check make the batch look unfinished. A round with 40 results asks for 70
    // more products, so at most 40 of 110 count as checked.
    const uncheckedAsins = STOPPED_ROUNDS.includes(round)
      ? rng.sample(neverChecked, checkedItems.length + 30)
      : [];
    const items = [...checkedItems, ...uncheckedAsins.map((asin) => ({ asin, seller_sku: null }))];
    const source = getRoundSource(round);
    const created_at = toIsoString(getRoundTime(workspace, round));
    // Drawn before empty rounds are skipped, so that a round uses these two draws whether or not
    // it has items.
    const supplier = rng.pick(SUPPLIERS).name;
    const id = rng.uuid();
    if (items.length === 0) return [];
    return {
      id,
      label: round === UNNAMED_ROUND ? null : createLabel(round, supplier, created_at, items.length),
      source,
      recheck: source === "recheck",
      created_at,
      items,
    };
  });
}
