import { createContext, use } from "react";
import { toast } from "sonner";
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import type { SellerImportResult } from "#core/api/records/seller-tracking.ts";
import { pluralize } from "#shared/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";

interface TrackSellersInput {
  ids: string[];
  storefront: boolean;
}

/** The IDs of tracking records, by seller ID. Null if the response didn't include one. */
export type TrackedSellers = ReadonlyMap<string, string | null>;

/**
 * Sellers that were tracked since the page was opened. The search results aren't refetched, because they cost tokens.
 */
export const TrackedSellersContext = createContext<{
  sellers: TrackedSellers;
  add(newSellers: TrackedSellers): void;
}>({
  sellers: new Map(),
  add() {},
});

const wasAlreadyTracked = ({ status }: { status: string }) => status === "already_tracked";

function getTrackedSellers({ skipped, competitor_ids }: SellerImportResult, ids: string[]): TrackedSellers {
  // `competitor_ids` has the IDs of the new tracking records, in the order of the request.
  const createdIds = ids.filter((id) => !skipped.some(({ input }) => input === id));
  return new Map([
    ...createdIds.map((id, index) => [id, competitor_ids?.[index] ?? null] as const),
    ...skipped
      .filter(wasAlreadyTracked)
      .map(({ input, competitor_id }) => [input, competitor_id ?? null] as const),
  ]);
}

function showImportToasts({ created, skipped }: SellerImportResult): void {
  const alreadyTracked = skipped.filter(wasAlreadyTracked);
  const rejected = skipped.filter((entry) => !wasAlreadyTracked(entry));
  if (created > 0) toast.success(`${created} ${pluralize(created, "seller")} added to Seller Tracking`);
  if (alreadyTracked.length > 0) toast.info(`${alreadyTracked.length} already tracked`);
  if (rejected.length > 0)
    toast.error(rejected.map(({ input, reason, status }) => `${input}: ${reason ?? status}`).join("; "));
}

export function useTrackSellers() {
  const trackedSellers = use(TrackedSellersContext);
  return useWrite({
    send: ({ ids, storefront }: TrackSellersInput) =>
      endpoints.importSellers({
        rows: ids.map((input) => ({ input })),
        known_asin: false,
        storefront,
        tags: [],
        update_existing: false,
      }),
    invalidates: affectedBy.trackedSeller,
    errorMessage: "Couldn't track these sellers",
    onSuccess(result, { ids }) {
      trackedSellers.add(getTrackedSellers(result, ids));
      showImportToasts(result);
    },
  });
}
