import type { InventoryEligibilityList } from "#core/api/records/eligibility.ts";
import { get } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { approvalRoutes, productApprovals } from "./approvals.ts";
import { batchRoutes } from "./batches.ts";
import { eligibilityOf } from "./eligibility.ts";
import { liveCheckRoutes } from "./live-checks.ts";

function inventoryOf(workspace: Workspace): InventoryEligibilityList {
  const { stored, isConnected } = eligibilityOf(workspace);
  const records = productApprovals(workspace);
  const asins = new Set(accountOf(workspace).skus.flatMap(({ asin }) => asin ?? []));
  return {
    amazon_connected: isConnected,
    items: Array.from(asins, (asin) => ({
      ...stored(asin),
      approval_record_id: records.get(asin)?.id ?? null,
      approval_state: records.get(asin)?.state ?? null,
    })),
  };
}

export const eligibilityRoutes = [
  get("/ungating/inventory", "ungating.see", ({ workspace }) => inventoryOf(workspace)),
  ...liveCheckRoutes,
  ...batchRoutes,
  ...approvalRoutes,
];
