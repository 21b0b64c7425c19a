/** The suppliers named in buy costs. */
import type { Supplier } from "#core/api/records/eligibility.ts";
import { createUuid } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";

/**
 * The name is the only input, so anyone who has a supplier's name can ask for its id.
 */
export const createSupplierId = (name: string) => createUuid(`supplier ${name}`);

export function getSuppliers(workspace: Workspace): Supplier[] {
  const lots = getAccount(workspace).skus.flatMap((sku) => sku.lots);
  // Lots without a named supplier hold null here and are left out.
  const names = lots.map(({ supplier }) => supplier).filter((name) => name !== null);
  // The set merges only identical strings, so names that differ in case or spacing stay separate
  // suppliers.
  return [...new Set(names)]
    .sort((a, b) => a.localeCompare(b))
    .map((name) => ({ id: createSupplierId(name), name }));
}
