import { after, endpoints } from "#core/api/endpoints.ts";
import type { SellerBulkRequest } from "#core/api/records/seller-tracking.ts";
import { countOf } from "#shared/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

/** Runs one action at a time, for one or many sellers. */
export function useBulkSellerAction(onDone?: () => void) {
  const { run, runAsync, pending } = useWrite({
    send: (request: SellerBulkRequest) => endpoints.bulkSellers({ tags: [], ...request }),
    refreshes: after.trackedSeller,
    says: ({ updated, removed }, { action }) =>
      action === "remove"
        ? `Stopped tracking ${countOf(removed, "seller")}`
        : `Updated ${countOf(updated, "seller")}`,
    fails: "Bulk action failed",
    onSuccess: onDone,
  });
  return {
    pending,
    run(request: SellerBulkRequest) {
      if (!pending) run(request);
    },
    remove: (ids: string[]) => runAsync({ ids, action: "remove" }),
  };
}
