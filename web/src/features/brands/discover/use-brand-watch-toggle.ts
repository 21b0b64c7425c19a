import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { brandWatchlistQuery } from "#core/api/queries.ts";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { unlessForbidden } from "#ui/status/failure-toasts.ts";
import { WATCH_FAILED } from "../parts/brand-actions.ts";

interface Press {
  brand: string;
  key: string;
  on: boolean;
}

/** After a click, a star shows the new state until the watchlist has been refetched. Then it follows the watchlist. */
export function useBrandWatchToggle() {
  const { data: watchlist, dataUpdatedAt: readAt } = useQuery(brandWatchlistQuery);
  const [stored, setStored] = useState<(Press & { at: number })[]>([]);
  const write = useWrite({
    send: ({ brand, on }: Press) => (on ? endpoints.watchBrand(brand) : endpoints.unwatchBrand(brand)),
    refreshes: [qk.brandWatchlist],
    waitsForRefresh: true,
    onSuccess: (_, press) => setStored((earlier) => [...earlier, { ...press, at: Date.now() }]),
    fails: unlessForbidden(WATCH_FAILED),
  });

  function isWatched({ brand_key, watched }: BrandSearchHit): boolean {
    const isIt = ({ key }: Press) => key === brand_key;
    const press = write.running.findLast(isIt) ?? stored.filter(({ at }) => at >= readAt).findLast(isIt);
    if (press) return press.on;
    return watchlist ? watchlist.some((brand) => brand.brand_key === brand_key) : watched === true;
  }
  const toggle = (hit: BrandSearchHit) =>
    write.run({ brand: hit.brand, key: hit.brand_key, on: !isWatched(hit) });
  return { isWatched, toggle };
}
