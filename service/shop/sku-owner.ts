/** Finds conflicts between a SKU and the product that it belongs to. */
import { asin, wholeAsin } from "#service/kernel/fields.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "./account.ts";

/**
 * Explains why a row of a file can't be about this SKU, given the row's ASIN. Only a SKU with a listing can cause a
 * conflict.
 */
export function rowConflict(workspace: Workspace, sku: string, cell = ""): string | null {
  const owner = accountOf(workspace).sku(sku);
  const named = asin.safeParse(wholeAsin(cell)).data;
  if (!owner?.offer || !owner.asin || !named || named === owner.asin) return null;
  return `Your SKU “${sku}” belongs to ${owner.asin}, not to ${named}.`;
}

/**
 * Explains why a SKU can't be used for this product. Even after its listing has ended, a SKU still belongs to its
 * product and marketplace, and so do its sales.
 */
export function ownerConflict(workspace: Workspace, sku: string, asin: string | null): string | null {
  const owner = accountOf(workspace).sku(sku);
  if (owner?.asin && owner.asin !== asin) return `${sku} already belongs to ${owner.asin}.`;
  if (!owner || owner.marketplace.id === workspace.marketplace.id) return null;
  return `${sku} belongs to your listing on ${owner.marketplace.name}.`;
}
