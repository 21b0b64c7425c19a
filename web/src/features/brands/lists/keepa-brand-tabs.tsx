/*
 * Shows two lists of brands, those researched recently and those on the watchlist, through one
 * shared component that picks between an error, a skeleton, an empty message and the filled list.
 * The exported tabs supply a query and the wording, and hand both to that component. The starred
 * tab also passes down a remove action, which invalidates the watchlist key once a brand is
 * unwatched.
 */
import { type UseQueryResult, useQuery } from "@tanstack/react-query";
import type { ComponentProps } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { brandWatchlistQuery } from "#core/api/queries.ts";
import type { KeepaBrandSummary } from "#core/api/records/brands.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import { messageUnlessForbidden } from "#ui/status/failure-toasts.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { KeepaBrandList } from "./keepa-brand-list.tsx";

/**
 * Takes its props from KeepaBrandList except rows, which come from the query, so a prop added to
 * the list can be passed through here without further changes.
 */
interface BrandListContentProps extends Omit<ComponentProps<typeof KeepaBrandList>, "rows"> {
  query: UseQueryResult<KeepaBrandSummary[]>;
  empty: { title: string; text: string };
}

function BrandListContent({ query: { data, error, refetch }, empty, ...listProps }: BrandListContentProps) {
  // An error takes over only while there is no data. When a later refetch fails, TanStack Query
  // keeps the earlier data beside the error, and the list stays on screen.
  if (!data && error)
    return (
      <ErrorState
        dataName={`your ${listProps.title.toLowerCase()}`}
        error={error}
        onRetry={() => void refetch()}
      />
    );
  if (!data) return <TableSkeleton rows={4} />;
  // An empty array is truthy, so it gets past the check above and has to be told apart by length.
  // It then falls through to the empty message, under the same panel title as the list.
  if (data.length > 0) return <KeepaBrandList {...listProps} rows={data} />;
  return (
    <Panel title={listProps.title}>
      <EmptyState title={empty.title}>{empty.text}</EmptyState>
    </Panel>
  );
}

export function KeepaResearchedBrandsTab() {
  const query = useQuery({ queryKey: qk.recentBrands, queryFn: endpoints.recentBrands });
  return (
    <BrandListContent
      query={query}
      title="Researched brands"
      description="Figures over the products tracked under each brand name, kept for 30 days."
      empty={{
        title: "No brands researched through Keepa yet",
        text: "Research a brand from Discover. Results are kept for this workspace for 30 days, and only shown while Keepa is available to it.",
      }}
    />
  );
}

export function StarredBrandsTab() {
  const query = useQuery(brandWatchlistQuery);
  const removeBrand = useWrite({
    send: endpoints.unwatchBrand,
    invalidates: [qk.brandWatchlist],
    errorMessage: messageUnlessForbidden("Couldn't remove the brand. Check your connection and try again."),
  });
  return (
    <BrandListContent
      query={query}
      title="Starred brands"
      description="Figures from each brand's latest research; a brand you haven't researched shows Unknown."
      empty={{
        title: "Your Brand Watchlist is empty",
        text: "Star a brand in Discover or on a brand page to keep it here. Figures appear once the brand is researched.",
      }}
      onRemove={removeBrand.run}
    />
  );
}
