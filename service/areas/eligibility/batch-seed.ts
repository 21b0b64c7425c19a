import type { BulkCheckItem, EligibilityBatch } from "#core/api/records/eligibility.ts";
import { iso } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { SUPPLIERS } from "#service/shop/habits.ts";
import { countOf } from "#shared/format.ts";
import { BULK_CHECK, type Check, isOfInventory, pastChecks, ROUNDS, roundSource, roundTime } from "./past.ts";
import { originOf } from "./restrictions.ts";

export interface Batch extends Omit<EligibilityBatch, "total" | "checked" | "counts"> {
  /** The products, with their results from this check. */
  items: (BulkCheckItem & { check?: Check })[];
}

/** The rounds whose bulk check was stopped halfway. */
const STOPPED = [1, 8, 22];
const UNNAMED = 4;

/** Generates the bulk checks that appear in the products' histories, newest first. */
export function seedBatches(workspace: Workspace): Batch[] {
  if (!originOf(workspace).hasPast) return [];
  const dice = random(`${workspace.id} batches`);
  const account = accountOf(workspace);
  const rounds = Array.from({ length: ROUNDS }, (): Batch["items"] => []);
  const neverChecked: string[] = [];
  for (const { asin } of workspace.world.products) {
    const checks = pastChecks(workspace, asin);
    if (checks.length === 0) neverChecked.push(asin);
    for (const { round, ...check } of checks.filter(({ source }) => source === BULK_CHECK)) {
      const seller_sku = isOfInventory(roundSource(round)) ? (account.skusOf(asin)[0]?.sku ?? null) : null;
      rounds[round]?.push({ asin, seller_sku, check });
    }
  }

  return rounds.flatMap((answered, round) => {
    const rest = STOPPED.includes(round) ? dice.sample(neverChecked, answered.length + 30) : [];
    const items = [...answered, ...rest.map((asin) => ({ asin, seller_sku: null }))];
    const source = roundSource(round);
    const created_at = iso(roundTime(workspace, round));
    const supplier = dice.pick(SUPPLIERS).name;
    const label = {
      csv: `${supplier.split(" ")[0]?.toLowerCase()}-prices-${created_at.slice(0, 10)}.csv`,
      paste: round % 2 ? `${supplier} offer` : `Pasted list (${countOf(items.length, "ASIN")})`,
      inventory: `Check selling eligibility (${countOf(items.length, "product")})`,
      recheck: `Re-check (${countOf(items.length, "product")})`,
    }[source];
    const id = dice.uuid();
    if (items.length === 0) return [];
    return {
      id,
      label: round === UNNAMED ? null : label,
      source,
      recheck: source === "recheck",
      created_at,
      items,
    };
  });
}
