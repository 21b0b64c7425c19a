/*
 * Tells whether a brand's star is on and switches it. A click becomes a pending write, then a
 * saved change with a time stamp, and finally part of the refetched watchlist; isWatched looks at
 * these three in that order.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { brandWatchlistQuery } from "#core/api/queries.ts";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { messageUnlessForbidden } from "#ui/status/failure-toasts.ts";
import { WATCH_ERROR_MESSAGE } from "../parts/brand-actions.ts";

interface WatchChange {
  brand: string;
  key: string;
  shouldWatch: boolean;
}

/** After a click, a star shows the new state until the watchlist has been refetched. Then it follows the watchlist. */
export function useBrandWatchToggle() {
  const { data: watchlist, dataUpdatedAt: loadedAt } = useQuery(brandWatchlistQuery);
  // Entries stay in the list after a refetch; isWatched ignores those saved before the watchlist
  // was last loaded.
  const [savedChanges, setSavedChanges] = useState<(WatchChange & { savedAt: number })[]>([]);
  const write = useWrite({
    send: ({ brand, shouldWatch }: WatchChange) =>
      shouldWatch ? endpoints.watchBrand(brand) : endpoints.unwatchBrand(brand),
    invalidates: [qk.brandWatchlist],
    awaitsRefetch: true,
    onSuccess: (_, change) =>
      setSavedChanges((previous) => [...previous, { ...change, savedAt: Date.now() }]),
    errorMessage: messageUnlessForbidden(WATCH_ERROR_MESSAGE),
  });

  function isWatched({ brand_key, watched }: BrandSearchHit): boolean {
    const isSameBrand = ({ key }: WatchChange) => key === brand_key;
    // The last match wins, so repeated clicks on one star show the newest. A change saved at 1000
    // beats a watchlist loaded at 900, but after a refetch at 1200 the watchlist decides.
    const change =
      write.pendingInputs.findLast(isSameBrand) ??
      savedChanges.filter(({ savedAt }) => savedAt >= loadedAt).findLast(isSameBrand);
    if (change) return change.shouldWatch;
    // Until the watchlist has loaded, the flag on the hit itself is used.
    return watchlist ? watchlist.some((brand) => brand.brand_key === brand_key) : watched === true;
  }
  const toggleWatch = (hit: BrandSearchHit) =>
    write.run({ brand: hit.brand, key: hit.brand_key, shouldWatch: !isWatched(hit) });
  return { isWatched, toggleWatch };
}
