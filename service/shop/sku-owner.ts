/** Finds conflicts between a SKU and the product that it belongs to. */
import { asin, wholeAsin } from "#service/kernel/fields.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "./account.ts";

/**
 * Returns an error if a row of a file gives this SKU another product's ASIN. A SKU without a listing can belong to any
 * product.
 */
export function rowConflict(workspace: Workspace, sku: string, cell = ""): string | null {
  const owner = accountOf(workspace).sku(sku);
  const named = asin.safeParse(wholeAsin(cell)).data;
  if (!owner?.offer || !owner.asin || !named || named === owner.asin) return null;
  return `Your SKU “${sku}” belongs to ${owner.asin}, not to ${named}.`;
}

/**
 * Returns an error if the SKU belongs to another product or marketplace. A SKU still belongs to them after its listing
 * has ended, because of its past sales.
 */
export function ownerConflict(workspace: Workspace, sku: string, asin: string | null): string | null {
  const owner = accountOf(workspace).sku(sku);
  if (owner?.asin && owner.asin !== asin) return `${sku} already belongs to ${owner.asin}.`;
  if (!owner || owner.marketplace.id === workspace.marketplace.id) return null;
  return `${sku} belongs to your listing on ${owner.marketplace.name}.`;
}
