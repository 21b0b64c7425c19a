/*
 * Loads 30 days of storefront changes and picks what to show for each state of the request.
 * Nothing is requested until `keepaAvailable` is true. The checks run in order, from availability
 * through error and loading to an empty result, so the lists at the end receive at least one
 * event.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { CompactEventList, EventsByDay } from "./event-lists.tsx";

interface StorefrontChangesFeedProps {
  /** By default, all kinds are shown. */
  kinds?: string[];
  /** The seller whose changes are shown. By default, all tracked sellers are included. */
  competitorId?: string;
  emptyState: { title: string; body: string };
  /** Undefined while this is still loading. */
  keepaAvailable: boolean | undefined;
  compact?: boolean;
}

/** The text for a single seller without changes. */
export const NO_CHANGES_YET = {
  title: "No storefront changes yet",
  body: "Changes appear after the baseline check.",
};

export function StorefrontChangesFeed({
  kinds,
  competitorId,
  emptyState,
  keepaAvailable,
  compact = false,
}: StorefrontChangesFeedProps) {
  // The same object builds the cache key and the request, so a filter can't change one without the
  // other. The list by day states "Last 30 days" as fixed text, so change `days` together with it.
  const query = { kind: kinds, competitor_id: competitorId ?? null, days: 30 };
  const {
    data: events,
    error,
    refetch,
  } = useQuery({
    queryKey: qk.storefrontEvents(query),
    queryFn: () => endpoints.storefrontEvents(query),
    enabled: keepaAvailable === true,
  });

  if (keepaAvailable === undefined) return <TableSkeleton rows={3} />;
  // This must come before the checks on `events`: the query is disabled here, so without cached
  // data the skeleton would stay forever.
  if (!keepaAvailable) {
    return (
      <EmptyState title="No storefront changes to show">
        New and removed products appear here once storefront changes are available to this workspace.
      </EmptyState>
    );
  }
  // An error replaces the list only if there is no data. When a later refetch fails, the changes
  // already loaded stay visible.
  if (!events && error)
    return <ErrorState error={error} onRetry={refetch} dataName="the storefront changes" />;
  if (!events) return <TableSkeleton rows={compact ? 3 : 5} />;
  if (events.length === 0) return <EmptyState title={emptyState.title}>{emptyState.body}</EmptyState>;
  // Seller names are left out when the feed is limited to one seller, where each row would repeat
  // the same name.
  return compact ? (
    <CompactEventList events={events} />
  ) : (
    <EventsByDay events={events} showSellerNames={!competitorId} />
  );
}
