/*
 * Turns the brand in the path and the `source` parameter into either the Keepa view or the
 * observed view, with a watch button in the header. An explicit source picks the view at once,
 * while "auto" waits for the discover status to say whether Keepa is available. Until that status
 * is known, the page shows a skeleton or falls back to the observed view, so a failed status
 * request doesn't block data that is already there.
 */
import { useQuery } from "@tanstack/react-query";
import { Star } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { brandWatchlistQuery, discoverStatusQuery } from "#core/api/queries.ts";
import { isOutage } from "#core/page/recovery.ts";
import { usePathname, useSearchParams } from "#core/page/router-hooks.ts";
import { EntityHeaderContext } from "#features/sellers/entity-parts.tsx";
import { Button } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { messageUnlessForbidden } from "#ui/status/failure-toasts.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { normalizeBrandKey } from "../brand-key.ts";
import { KeepaBrandView } from "../keepa-view/keepa-brand-view.tsx";
import { ObservedBrandView } from "../observed/observed-brand-view.tsx";
import { getWatchHint, WATCH_ERROR_MESSAGE } from "../parts/brand-actions.ts";

type BrandPageSource = "auto" | "keepa" | "observed";

const BACK_LINK = { href: "/brands", label: "Brands" };

/**
 * A malformed escape, such as a bare "%" at the end of "100%", makes `decodeURIComponent` throw.
 * The segment is then used as it stands.
 */
function decodeBrandParam(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

/**
 * "amazon" and "observed" mean the same view. A missing or unknown value leaves the choice to the
 * service status.
 */
function parseSource(name: string | null): BrandPageSource {
  if (name === "keepa") return "keepa";
  return name === "amazon" || name === "observed" ? "observed" : "auto";
}

/**
 * For "/brands/Acme", splitting gives an empty string, "brands" and "Acme", so the name is at
 * index 2.
 */
export function BrandRoute() {
  // Read the name from the path. The router has already decoded its own parameter, and decoding a name with "%" twice
  // would be wrong.
  const brand = decodeBrandParam(usePathname().split("/")[2] ?? "");
  const query = useSearchParams();
  const source = parseSource(query.get("source"));
  // The key remounts the page when the source or the brand changes, so state from one brand
  // doesn't carry over to the next. The tab isn't part of the key, so changing only the tab
  // doesn't remount it.
  return (
    <EntityHeaderContext
      key={`${source} ${brand}`}
      value={{ back: BACK_LINK, actions: <BrandWatchButton brand={brand} /> }}
    >
      <BrandPage brand={brand} source={source} initialTab={query.get("tab")} />
    </EntityHeaderContext>
  );
}

function BrandPage({
  source,
  ...viewProps
}: {
  brand: string;
  source: BrandPageSource;
  initialTab: string | null;
}) {
  // An explicit source doesn't need the status, so the request is skipped.
  const statusQuery = useQuery({ ...discoverStatusQuery, enabled: source === "auto" });
  if (source === "auto" && !statusQuery.data) {
    const skeleton = <TableSkeleton rows={6} />;
    // Turns true once a fetch has finished since mounting, even if it failed, so an error cached
    // from an earlier visit isn't shown before a new attempt.
    if (!statusQuery.isFetchedAfterMount) return skeleton;
    // If the status couldn't be loaded, don't say that the brand was never observed, because Keepa may still know it.
    const errorState = isOutage(statusQuery.error) && (
      <ErrorState dataName="this brand" error={statusQuery.error} onRetry={statusQuery.refetch} />
    );
    // Observed data doesn't depend on the Keepa status and can be shown already. If the brand has
    // none, an outage shows the error with a retry, and the skeleton appears while that retry
    // runs.
    return (
      <ObservedBrandView
        {...viewProps}
        initialTab={null}
        unobservedContent={statusQuery.error ? errorState : skeleton}
      />
    );
  }
  const isKeepa = source === "auto" ? statusQuery.data?.keepa.available : source === "keepa";
  return isKeepa ? <KeepaBrandView {...viewProps} /> : <ObservedBrandView {...viewProps} />;
}

function BrandWatchButton({ brand }: { brand: string }) {
  const { data: watchlist } = useQuery(brandWatchlistQuery);
  // Compares keys rather than names, so a brand watched as "Acme" also counts as watched at
  // "/brands/ACME".
  const isWatched = watchlist?.some(({ brand_key }) => brand_key === normalizeBrandKey(brand)) ?? false;
  const setWatched = useWrite({
    send: (shouldWatch: boolean) =>
      shouldWatch ? endpoints.watchBrand(brand) : endpoints.unwatchBrand(brand),
    invalidates: [qk.brandWatchlist],
    awaitsRefetch: true,
    successMessage: (_response, shouldWatch) =>
      shouldWatch ? "Added to your Brand Watchlist" : "Removed from your Brand Watchlist",
    errorMessage: messageUnlessForbidden(WATCH_ERROR_MESSAGE),
  });
  // Disabled until the watchlist loads, because `isWatched` is false until then and a click could
  // ask to watch a brand that is already on the list.
  return (
    <Button
      aria-pressed={isWatched}
      title={getWatchHint(isWatched)}
      disabled={!watchlist || setWatched.pending}
      onClick={() => setWatched.run(!isWatched)}
    >
      <Star aria-hidden="true" className={isWatched ? "fill-current" : undefined} />
      {isWatched ? "Watching" : "Watch"}
    </Button>
  );
}
