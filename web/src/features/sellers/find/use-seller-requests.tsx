import { useState } from "react";
import { toast } from "sonner";
import { endpoints } from "#core/api/endpoints.ts";
import type { SellerLookupResult, SellerSearchPage, SellerSearchRequest } from "#core/api/records/sellers.ts";
import { useKeepaRequest } from "../use-keepa-request.ts";
import { hasSellerCriteria } from "./finder-form.ts";

export type SellerRequests = ReturnType<typeof useSellerRequests>;

/** Searches and lookups share one place on the page: only the one that was asked for last answers. */
export function useSellerRequests() {
  const [shown, show] = useState<{ page?: SellerSearchPage; lookup?: SellerLookupResult }>({});
  const [lastBody, setLastBody] = useState<SellerSearchRequest>();
  const search = useKeepaRequest(
    (body: SellerSearchRequest, confirm) => endpoints.searchSellers({ ...body, confirm }),
    (page) => show({ page }),
  );
  const lookup = useKeepaRequest(endpoints.lookupSellers, (lookup) => show({ lookup }));

  return {
    shown,
    lastBody,
    pending: search.pending || lookup.pending,
    dialogs: (
      <>
        {search.dialog}
        {lookup.dialog}
      </>
    ),
    search(body: SellerSearchRequest): void {
      if (!hasSellerCriteria(body)) return void toast.info("Enter a name or choose at least one filter.");
      setLastBody(body);
      lookup.reset();
      void search.run(body);
    },
    lookUp(entries: string[]): void {
      search.reset();
      void lookup.run(entries);
    },
  };
}
