/*
 * Combines the eligibility routes into one list and answers the inventory request itself, by
 * joining each product's stored check with its approval record.
 */
import type { InventoryEligibilityList } from "#core/api/records/eligibility.ts";
import { get } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { approvalRoutes, getProductApprovals } from "./approvals.ts";
import { batchRoutes } from "./batches.ts";
import { createEligibilityChecker } from "./eligibility.ts";
import { liveCheckRoutes } from "./live-checks.ts";

function getInventoryEligibility(workspace: Workspace): InventoryEligibilityList {
  const { getStoredResult, isConnected } = createEligibilityChecker(workspace);
  const approvalByAsin = getProductApprovals(workspace);
  // Several SKUs can share an ASIN, and SKUs without one can't be looked up. The set leaves one
  // item per product.
  const asins = new Set(
    getAccount(workspace)
      .skus.map(({ asin }) => asin)
      .filter((asin) => asin !== null),
  );
  // This only reads stored results, so opening the inventory never starts a check. Products
  // without an approval record get null in both fields.
  return {
    amazon_connected: isConnected,
    items: Array.from(asins, (asin) => ({
      ...getStoredResult(asin),
      approval_record_id: approvalByAsin.get(asin)?.id ?? null,
      approval_state: approvalByAsin.get(asin)?.state ?? null,
    })),
  };
}

export const eligibilityRoutes = [
  get("/ungating/inventory", "ungating.see", ({ workspace }) => getInventoryEligibility(workspace)),
  ...liveCheckRoutes,
  ...batchRoutes,
  ...approvalRoutes,
];
