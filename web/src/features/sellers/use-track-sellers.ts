import { createContext, use } from "react";
import { toast } from "sonner";
import { after, endpoints } from "#core/api/endpoints.ts";
import type { SellerImportResult } from "#core/api/records/seller-tracking.ts";
import { plural } from "#shared/format.ts";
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
export const TrackedHere = createContext<{ sellers: TrackedSellers; add(more: TrackedSellers): void }>({
  sellers: new Map(),
  add() {},
});

const wasTracked = ({ status }: { status: string }) => status === "already_tracked";

function trackedBy({ skipped, competitor_ids }: SellerImportResult, ids: string[]): TrackedSellers {
  const created = ids.filter((id) => !skipped.some(({ input }) => input === id));
  return new Map([
    ...created.map((id, place) => [id, competitor_ids?.[place] ?? null] as const),
    ...skipped.filter(wasTracked).map(({ input, competitor_id }) => [input, competitor_id ?? null] as const),
  ]);
}

function tellOutcome({ created, skipped }: SellerImportResult): void {
  const before = skipped.filter(wasTracked);
  const refused = skipped.filter((entry) => !wasTracked(entry));
  if (created > 0) toast.success(`${created} ${plural(created, "seller")} added to Seller Tracking`);
  if (before.length > 0) toast.info(`${before.length} already tracked`);
  if (refused.length > 0)
    toast.error(refused.map(({ input, reason, status }) => `${input}: ${reason ?? status}`).join("; "));
}

export function useTrackSellers() {
  const here = use(TrackedHere);
  return useWrite({
    send: ({ ids, storefront }: TrackSellersInput) =>
      endpoints.importSellers({
        rows: ids.map((input) => ({ input })),
        known_asin: false,
        storefront,
        tags: [],
        update_existing: false,
      }),
    refreshes: after.trackedSeller,
    fails: "Couldn't track these sellers",
    onSuccess(outcome, { ids }) {
      here.add(trackedBy(outcome, ids));
      tellOutcome(outcome);
    },
  });
}
