/*
 * Sends pause, resume, tag, storefront and removal requests through one bulk endpoint, then
 * refreshes the affected data and reports the outcome in a message.
 */
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import type { SellerBulkRequest } from "#core/api/records/seller-tracking.ts";
import { formatCount } from "#shared/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

/** Runs one action at a time, for one or many sellers. */
export function useBulkSellerAction(onDone?: () => void) {
  const { run, runAsync, pending } = useWrite({
    // The empty tag list comes first, so tags in the request replace it.
    send: (request: SellerBulkRequest) => endpoints.bulkSellers({ tags: [], ...request }),
    invalidates: affectedBy.trackedSeller,
    successMessage: ({ updated, removed }, { action }) =>
      action === "remove"
        ? `Stopped tracking ${formatCount(removed, "seller")}`
        : `Updated ${formatCount(updated, "seller")}`,
    errorMessage: "Bulk action failed",
    onSuccess: onDone,
  });
  return {
    pending,
    run(request: SellerBulkRequest) {
      // A call during a running action is dropped, not queued.
      if (!pending) run(request);
    },
    // Returns the promise, which the confirmation dialog's callback type requires.
    remove: (ids: string[]) => runAsync({ ids, action: "remove" }),
  };
}
