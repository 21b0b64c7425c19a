/** The suppliers named in buy costs. */
import type { Supplier } from "#core/api/records/eligibility.ts";
import { createUuid } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";

export const createSupplierId = (name: string) => createUuid(`supplier ${name}`);

export function getSuppliers(workspace: Workspace): Supplier[] {
  const names = getAccount(workspace).skus.flatMap(({ lots }) => lots.flatMap((lot) => lot.supplier ?? []));
  return [...new Set(names)]
    .sort((a, b) => a.localeCompare(b))
    .map((name) => ({ id: createSupplierId(name), name }));
}
