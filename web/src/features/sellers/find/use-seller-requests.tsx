/*
 * Runs seller searches and ID lookups and keeps the latest result of the two. Each goes through
 * its own Keepa request, and a success replaces the shared results, which in turn feeds the scroll
 * hook. The caller has to render `dialogs` and attach `resultsRef`, since this hook only creates
 * them.
 */
import { useState } from "react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SellerLookupResult, SellerSearchPage, SellerSearchRequest } from "#core/api/records/sellers.ts";
import { useScrollToResults } from "#ui/page/use-scroll-to-results.ts";
import { useKeepaRequest } from "../use-keepa-request.ts";
import { hasSellerCriteria } from "./finder-form.ts";

/** A page of results, with the search that returned it. */
export interface CompletedSearch {
  page: SellerSearchPage;
  body: SellerSearchRequest;
}

export type SellerRequests = ReturnType<typeof useSellerRequests>;

/** Searches and lookups share a place on the page, so only the latest request shows its results. */
export function useSellerRequests() {
  // At most one of the two keys is set, because each success stores a new object instead of
  // merging into the old one.
  const [results, setResults] = useState<{ search?: CompletedSearch; lookup?: SellerLookupResult }>({});
  const searchRequest = useKeepaRequest(
    {
      key: ["sellers", "search"],
      // `confirm` goes only into the copy that is sent, so the caller's body is left unchanged.
      send: (body: SellerSearchRequest, confirm) => endpoints.searchSellers({ ...body, confirm }),
      invalidates: [qk.sellerDirectory()],
    },
    (page, body) => setResults({ search: { page, body } }),
  );
  const lookupRequest = useKeepaRequest(
    { key: ["sellers", "lookup"], send: endpoints.lookupSellers, invalidates: [qk.sellerDirectory()] },
    (result) => setResults({ lookup: result }),
  );

  const { resultsRef, expectResults } = useScrollToResults<HTMLDivElement>(results);

  return {
    results,
    /** The ref for the element around the results. */
    resultsRef: resultsRef,
    pending: searchRequest.pending || lookupRequest.pending,
    dialogs: (
      <>
        {searchRequest.dialog}
        {lookupRequest.dialog}
      </>
    ),
    // The criteria check comes first, so an empty search shows a hint and leaves a running lookup
    // and the current results alone. Past that point the lookup is reset before the search starts.
    search(body: SellerSearchRequest): void {
      if (!hasSellerCriteria(body)) return void toast.info("Enter a name or choose at least one filter.");
      expectResults({ isUserStarted: true });
      lookupRequest.reset();
      void searchRequest.run(body);
    },
    // Does no check on the entries. `useSellerFinder` calls it only after `checkLookupSize` has
    // accepted them.
    lookUp(entries: string[]): void {
      expectResults({ isUserStarted: true });
      searchRequest.reset();
      void lookupRequest.run(entries);
    },
  };
}
