import { setTimeout as sleep } from "node:timers/promises";
import { catalogProduct } from "#service/areas/research/catalog.ts";
import { quirkOf } from "#service/areas/research/quirks.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { refuse } from "#service/kernel/refusal.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** Returns a listing after a delay that simulates Amazon's response time. There is no delay in tests. */
export async function askAmazonFor(workspace: Workspace, asin: string, leastMs: number) {
  const product = catalogProduct(workspace, asin.toUpperCase());
  if (workspace.world.size === "large") await sleep(leastMs + (product.chance % SECOND));
  if (quirkOf(product) === "fails") refuse(502, "Amazon didn't answer for this listing.");
  return product;
}
