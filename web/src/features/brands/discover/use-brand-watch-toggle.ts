import { useRef, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { unlessForbidden } from "#ui/status/failure-toasts.ts";
import { WATCH_FAILED } from "../parts/brand-actions.ts";

interface Press {
  hit: BrandSearchHit;
  on: boolean;
}

/** A star shows at once. When its last press fails, it goes back to what the service last agreed to. */
export function useBrandWatchToggle() {
  const [presses, setPresses] = useState<ReadonlyMap<string, Press>>(new Map());
  const agreed = useRef(new Map<string, boolean>());
  const write = useWrite({
    send: ({ hit, on }: Press) => (on ? endpoints.watchBrand(hit.brand) : endpoints.unwatchBrand(hit.brand)),
    queued: (earlier, { hit }) => earlier.hit.brand_key === hit.brand_key,
    refreshes: [qk.brandWatchlist],
    fails: unlessForbidden(WATCH_FAILED),
    onSuccess: (_answer, { hit, on }) => agreed.current.set(hit.brand_key, on),
    onError(_error, press) {
      const { hit } = press;
      const before = { hit, on: agreed.current.get(hit.brand_key) ?? hit.watched === true };
      setPresses((now) => (now.get(hit.brand_key) === press ? new Map(now).set(hit.brand_key, before) : now));
    },
  });

  const isWatched = (hit: BrandSearchHit) => presses.get(hit.brand_key)?.on ?? hit.watched === true;
  function toggle(hit: BrandSearchHit): void {
    const press = { hit, on: !isWatched(hit) };
    setPresses((now) => new Map(now).set(hit.brand_key, press));
    write.run(press);
  }
  return { isWatched, toggle };
}
