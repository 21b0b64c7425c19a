/*
 * Fills in product details that are missing from the feed, in two ways. On display, it quietly
 * requests whatever costs no tokens. The rest waits for the button, which sends the same request
 * with `confirm: true`. Both refresh the competitor queries after an update, and the notice
 * disappears once no item is stale.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontFeedItem } from "#core/api/records/seller-tracking.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { refetchQueries, useWrite } from "#ui/hooks/use-write.ts";
import { Callout } from "#ui/status/callout.tsx";

/** Requests each product's missing details once, but only those that don't cost tokens. */
function useAutoFeedDetails(staleAsins: readonly string[]) {
  const queryClient = useQueryClient();
  // Remembers ASINs for as long as the component is mounted. It is a ref because changing it
  // mustn't cause a render.
  const requestedAsins = useRef(new Set<string>());
  const { run } = useWrite({
    send: (asins: string[]) => endpoints.storefrontDetails(asins, { confirm: false }),
    // Skips the refetch if nothing was updated, as the feed would come back the same.
    onSuccess: ({ updated }) => updated !== 0 && refetchQueries(queryClient, [qk.competitorsAll]),
    errorMessage: false,
  });
  // `staleAsins` is a new array on each render, so this effect runs often, and the set is what
  // prevents repeated requests. After [A, B, A] it sends A and B; if C is added later, it sends
  // only C. ASINs are marked before the request, so a failed one isn't tried again until the
  // component mounts anew.
  useEffect(() => {
    const newAsins = [...new Set(staleAsins)].filter((asin) => !requestedAsins.current.has(asin));
    for (const asin of newAsins) requestedAsins.current.add(asin);
    if (newAsins.length > 0) run(newAsins);
  }, [staleAsins, run]);
}

const useFetchFeedDetails = () =>
  useWrite({
    // The key prevents a second fetch if the user leaves the page and returns.
    key: ["competitors", "feed-details"],
    send: (asins: string[]) => endpoints.storefrontDetails(asins, { confirm: true }),
    invalidates: [qk.competitorsAll],
    successMessage: ({ updated }) => `Details updated for ${formatCount(updated, "product")}`,
    errorMessage: "Couldn't fetch details",
  });

/** Fetches missing product details. Shows a message while some are still missing. */
export function MissingDetailsNotice({ items = [] }: { items: readonly StorefrontFeedItem[] | undefined }) {
  // An undefined `items`, as while the feed loads, is treated as an empty list, so no request is
  // sent and no notice shown. The hooks below have to run before the early return, because React
  // needs the same hooks on every render.
  const staleAsins = items.filter(({ details_stale }) => details_stale).map(({ asin }) => asin);
  const canEdit = useCanEdit();
  useAutoFeedDetails(staleAsins);
  const fetchDetails = useFetchFeedDetails();

  if (staleAsins.length === 0) return null;
  return (
    <Callout role="status" className="flex items-center justify-between gap-4 py-2 text-ink-2">
      <p>
        {formatCount(staleAsins.length, "product")} on this page {staleAsins.length === 1 ? "is" : "are"}{" "}
        waiting for details. Each check fills in more on its own, or fetch them now (about 1 Keepa token
        each).
      </p>
      <Button
        size="sm"
        loading={fetchDetails.pending}
        disabled={!canEdit || fetchDetails.pending}
        onClick={() => fetchDetails.run(staleAsins)}
      >
        Fetch details
      </Button>
    </Callout>
  );
}
