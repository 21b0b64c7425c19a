import { useQuery } from "@tanstack/react-query";
import { Star } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { brandWatchlistQuery, discoverStatusQuery } from "#core/api/queries.ts";
import { isOutage } from "#core/page/recovery.ts";
import { usePathname, useSearchParams } from "#core/page/router-hooks.ts";
import { EntityHeaderContext } from "#features/sellers/entity-parts.tsx";
import { Button } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { unlessForbidden } from "#ui/status/failure-toasts.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { normalizeBrandKey } from "../brand-key.ts";
import { KeepaBrandView } from "../keepa-view/keepa-brand-view.tsx";
import { ObservedBrandView } from "../observed/observed-brand-view.tsx";
import { WATCH_FAILED, watchHint } from "../parts/brand-actions.ts";

type BrandPageSource = "auto" | "keepa" | "observed";

const BACK = { href: "/brands", label: "Brands" };

function decodeBrandParam(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

function sourceOf(name: string | null): BrandPageSource {
  if (name === "keepa") return "keepa";
  return name === "amazon" || name === "observed" ? "observed" : "auto";
}

export function BrandRoute() {
  // Read the name from the path. The router has already decoded its own parameter, and decoding a name with "%" twice
  // would be wrong.
  const brand = decodeBrandParam(usePathname().split("/")[2] ?? "");
  const query = useSearchParams();
  const source = sourceOf(query.get("source"));
  return (
    <EntityHeaderContext
      key={`${source} ${brand}`}
      value={{ back: BACK, actions: <BrandWatchButton brand={brand} /> }}
    >
      <BrandPage brand={brand} source={source} initialTab={query.get("tab")} />
    </EntityHeaderContext>
  );
}

function BrandPage({
  source,
  ...view
}: {
  brand: string;
  source: BrandPageSource;
  initialTab: string | null;
}) {
  const status = useQuery({ ...discoverStatusQuery, enabled: source === "auto" });
  if (source === "auto" && !status.data) {
    const waiting = <TableSkeleton rows={6} />;
    if (!status.isFetchedAfterMount) return waiting;
    // If the status couldn't be loaded, don't say that the brand was never observed, because Keepa may still know it.
    const failure = isOutage(status.error) && (
      <ErrorState thing="this brand" error={status.error} onRetry={status.refetch} />
    );
    return <ObservedBrandView {...view} initialTab={null} ifUnobserved={status.error ? failure : waiting} />;
  }
  const isKeepa = source === "auto" ? status.data?.keepa.available : source === "keepa";
  return isKeepa ? <KeepaBrandView {...view} /> : <ObservedBrandView {...view} />;
}

function BrandWatchButton({ brand }: { brand: string }) {
  const { data: watchlist } = useQuery(brandWatchlistQuery);
  const isWatched = watchlist?.some(({ brand_key }) => brand_key === normalizeBrandKey(brand)) ?? false;
  const watch = useWrite({
    send: (on: boolean) => (on ? endpoints.watchBrand(brand) : endpoints.unwatchBrand(brand)),
    refreshes: [qk.brandWatchlist],
    waitsForRefresh: true,
    says: (_answer, on) => (on ? "Added to your Brand Watchlist" : "Removed from your Brand Watchlist"),
    fails: unlessForbidden(WATCH_FAILED),
  });
  return (
    <Button
      aria-pressed={isWatched}
      title={watchHint(isWatched)}
      disabled={!watchlist || watch.pending}
      onClick={() => watch.run(!isWatched)}
    >
      <Star aria-hidden="true" className={isWatched ? "fill-current" : undefined} />
      {isWatched ? "Watching" : "Watch"}
    </Button>
  );
}
