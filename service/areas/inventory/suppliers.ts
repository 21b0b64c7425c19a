/** The suppliers named in buy costs. */
import type { Supplier } from "#core/api/records/eligibility.ts";
import { uuidOf } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";

export const supplierId = (name: string) => uuidOf(`supplier ${name}`);

export function suppliersOf(workspace: Workspace): Supplier[] {
  const names = accountOf(workspace).skus.flatMap(({ lots }) => lots.flatMap((lot) => lot.supplier ?? []));
  return [...new Set(names)]
    .sort((a, b) => a.localeCompare(b))
    .map((name) => ({ id: supplierId(name), name }));
}
