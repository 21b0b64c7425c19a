/** Which product a SKU belongs to. */
import { asin, wholeAsin } from "#service/kernel/fields.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "./account.ts";

/** Why a file's row, with this in its ASIN column, can't be about this SKU. Only a listing tells what a SKU is. */
export function rowConflict(workspace: Workspace, sku: string, cell = ""): string | null {
  const owner = accountOf(workspace).sku(sku);
  const named = asin.safeParse(wholeAsin(cell)).data;
  if (!owner?.offer || !owner.asin || !named || named === owner.asin) return null;
  return `Your “${sku}” is ${owner.asin}, not ${named}.`;
}

/** A SKU that is no longer listed still belongs to its product and marketplace, and so do its sales. */
export function ownerConflict(workspace: Workspace, sku: string, asin: string | null): string | null {
  const owner = accountOf(workspace).sku(sku);
  if (owner?.asin && owner.asin !== asin) return `${sku} already belongs to ${owner.asin}.`;
  if (!owner || owner.marketplace.id === workspace.marketplace.id) return null;
  return `${sku} belongs to your listing at ${owner.marketplace.name}.`;
}
