/** Finds conflicts between a SKU and the product that it belongs to. */
import { asin, restoreAsin } from "#service/kernel/fields.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "./account.ts";

/**
 * Returns an error if a row of a file gives this SKU another product's ASIN. A SKU without a listing can belong to any
 * product.
 */
export function findRowConflict(workspace: Workspace, sku: string, asinCell = ""): string | null {
  const existingSku = getAccount(workspace).findSku(sku);
  const rowAsin = asin.safeParse(restoreAsin(asinCell)).data;
  if (!existingSku?.offer || !existingSku.asin || !rowAsin || rowAsin === existingSku.asin) return null;
  return `Your SKU “${sku}” belongs to ${existingSku.asin}, not to ${rowAsin}.`;
}

/**
 * Returns an error if the SKU belongs to another product or marketplace. A SKU still belongs to them after its listing
 * has ended, because of its past sales.
 */
export function findOwnerConflict(workspace: Workspace, sku: string, asin: string | null): string | null {
  const existingSku = getAccount(workspace).findSku(sku);
  if (existingSku?.asin && existingSku.asin !== asin) return `${sku} already belongs to ${existingSku.asin}.`;
  if (!existingSku || existingSku.marketplace.id === workspace.marketplace.id) return null;
  return `${sku} belongs to your listing on ${existingSku.marketplace.name}.`;
}
