/** Whose a SKU is: which product's, and which of the person's workspaces'. */
import { settle } from "#service/kernel/due.ts";
import { asin, wholeAsin } from "#service/kernel/fields.ts";
import type { Context } from "#service/kernel/route.ts";
import { workspacesOf } from "#service/kernel/service.ts";
import type { TableRecord } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "./account.ts";

/** Not what is known from buy costs alone: after one wrong import the next would pass. */
export const listedIn = (workspace: Workspace) =>
  new Set(accountOf(workspace).skus.flatMap(({ sku, offer }) => (offer ? sku : [])));

/** The person's other workspace that a file's SKUs are from. `atHome`: what sells abroad may go on sale here too. */
export function otherSeller(
  { service, user, workspace }: Pick<Context, "service" | "user" | "workspace">,
  records: readonly TableRecord<"sku">[],
  { atHome = false } = {},
) {
  const skus = new Set(records.map(({ written }) => written.sku ?? ""));
  const own = listedIn(workspace);
  const unlisted = [...skus].filter((sku) => !own.has(sku));
  // Of those that are listed anywhere, and not just a few of many new ones. With half, another seller's file passes if
  // half of it is new goods.
  const isMost = (some: readonly string[]) =>
    some.length > Math.max(skus.size - unlisted.length, skus.size / 5);
  if (!isMost(unlisted)) return;
  return workspacesOf(service, user).find((other) => {
    settle(other);
    const theirs = listedIn(other);
    // Abroad one may well sell the same under the same SKUs.
    const isAbroad = other.marketplace.id !== workspace.marketplace.id;
    if (isAbroad && (atHome || own.size === 0 || [...own].some((sku) => theirs.has(sku)))) return false;
    return isMost(unlisted.filter((sku) => theirs.has(sku)));
  });
}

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
