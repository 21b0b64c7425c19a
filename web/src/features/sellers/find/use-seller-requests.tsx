import { useState } from "react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SellerLookupResult, SellerSearchPage, SellerSearchRequest } from "#core/api/records/sellers.ts";
import { useResultsInSight } from "#ui/page/use-results-in-sight.ts";
import { useKeepaRequest } from "../use-keepa-request.ts";
import { hasSellerCriteria } from "./finder-form.ts";

/** A page of results, with the search that returned it. */
export interface FoundSellers {
  page: SellerSearchPage;
  body: SellerSearchRequest;
}

export type SellerRequests = ReturnType<typeof useSellerRequests>;

/** Searches and lookups share a place on the page, so only the latest request shows its results. */
export function useSellerRequests() {
  const [shown, show] = useState<{ found?: FoundSellers; lookup?: SellerLookupResult }>({});
  const search = useKeepaRequest(
    {
      key: ["sellers", "search"],
      send: (body: SellerSearchRequest, confirm) => endpoints.searchSellers({ ...body, confirm }),
      refreshes: [qk.sellerDirectory()],
    },
    (page, body) => show({ found: { page, body } }),
  );
  const lookup = useKeepaRequest(
    { key: ["sellers", "lookup"], send: endpoints.lookupSellers, refreshes: [qk.sellerDirectory()] },
    (lookup) => show({ lookup }),
  );

  const { area, expect } = useResultsInSight<HTMLDivElement>(shown);

  return {
    shown,
    /** The ref for the element around the results. */
    area,
    pending: search.pending || lookup.pending,
    dialogs: (
      <>
        {search.dialog}
        {lookup.dialog}
      </>
    ),
    search(body: SellerSearchRequest): void {
      if (!hasSellerCriteria(body)) return void toast.info("Enter a name or choose at least one filter.");
      expect(true);
      lookup.reset();
      void search.run(body);
    },
    lookUp(entries: string[]): void {
      expect(true);
      search.reset();
      void lookup.run(entries);
    },
  };
}
