import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontFeedItem } from "#core/api/records/seller-tracking.ts";
import { countOf } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { refresh, useWrite } from "#ui/hooks/use-write.ts";
import { Callout } from "#ui/status/callout.tsx";

/** Requests each product's missing details once, but only those that don't cost tokens. */
function useAutoFeedDetails(stale: readonly string[]) {
  const cache = useQueryClient();
  const sent = useRef(new Set<string>());
  const { run } = useWrite({
    send: (asins: string[]) => endpoints.storefrontDetails(asins, false),
    onSuccess: ({ updated }) => updated !== 0 && refresh(cache, [qk.competitorsAll]),
    fails: false,
  });
  useEffect(() => {
    const unsent = [...new Set(stale)].filter((asin) => !sent.current.has(asin));
    for (const asin of unsent) sent.current.add(asin);
    if (unsent.length > 0) run(unsent);
  }, [stale, run]);
}

const useFetchFeedDetails = () =>
  useWrite({
    // The key prevents a second fetch if the user leaves the page and returns.
    key: ["competitors", "feed-details"],
    send: (asins: string[]) => endpoints.storefrontDetails(asins, true),
    refreshes: [qk.competitorsAll],
    says: ({ updated }) => `Details updated for ${countOf(updated, "product")}`,
    fails: "Couldn't fetch details",
  });

/** Fetches missing product details. Shows a message while some are still missing. */
export function FeedDetails({ items = [] }: { items: readonly StorefrontFeedItem[] | undefined }) {
  const stale = items.filter(({ details_stale }) => details_stale).map(({ asin }) => asin);
  const canEdit = useCanEdit();
  useAutoFeedDetails(stale);
  const fetching = useFetchFeedDetails();

  if (stale.length === 0) return null;
  return (
    <Callout role="status" className="flex items-center justify-between gap-4 py-2 text-ink-2">
      <p>
        {countOf(stale.length, "product")} on this page {stale.length === 1 ? "is" : "are"} waiting for
        details. Each check fills in more on its own, or fetch them now (about 1 Keepa token each).
      </p>
      <Button
        size="sm"
        loading={fetching.pending}
        disabled={!canEdit || fetching.pending}
        onClick={() => fetching.run(stale)}
      >
        Fetch details
      </Button>
    </Callout>
  );
}
