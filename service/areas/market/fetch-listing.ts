import { setTimeout as sleep } from "node:timers/promises";
import { requireProduct } from "#service/areas/research/catalog.ts";
import { getSimulatedFault } from "#service/areas/research/simulated-faults.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** Returns a listing after a delay that simulates Amazon's response time. There is no delay in tests. */
export async function fetchListing(workspace: Workspace, asin: string, minDelayMs: number) {
  const product = requireProduct(workspace, asin.toUpperCase());
  if (workspace.world.size === "large") await sleep(minDelayMs + (product.seed % SECOND));
  if (getSimulatedFault(product) === "fails") rejectRequest(502, "Amazon didn't answer for this listing.");
  return product;
}
