import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { brandWatchlistQuery } from "#core/api/queries.ts";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { unlessForbidden } from "#ui/status/failure-toasts.ts";
import { WATCH_FAILED } from "../parts/brand-actions.ts";

/** A star shows its press at once, and from then on what the watchlist says, wherever that was changed. */
export function useBrandWatchToggle() {
  const { data: watchlist } = useQuery(brandWatchlistQuery);
  const write = useWrite({
    send: ({ brand, on }: { brand: string; key: string; on: boolean }) =>
      on ? endpoints.watchBrand(brand) : endpoints.unwatchBrand(brand),
    queued: (earlier, { key }) => earlier.key === key,
    refreshes: [qk.brandWatchlist],
    waitsForRefresh: true,
    fails: unlessForbidden(WATCH_FAILED),
  });

  function isWatched({ brand_key, watched }: BrandSearchHit): boolean {
    const press = write.running.findLast(({ key }) => key === brand_key);
    if (press) return press.on;
    return watchlist ? watchlist.some((brand) => brand.brand_key === brand_key) : watched === true;
  }
  const toggle = (hit: BrandSearchHit) =>
    write.run({ brand: hit.brand, key: hit.brand_key, on: !isWatched(hit) });
  return { isWatched, toggle };
}
