import { useInfiniteQuery } from "@tanstack/react-query";
import { useEffect } from "react";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import { useNotificationSummaries } from "#frame/notification-bell.tsx";
import { sumBy } from "#shared/arithmetic.ts";
import { type FeedFilter, getFeedPage, mergePlanes, PAGE_SIZE, sumCounts } from "./feed.ts";

const INBOX_REFRESH_MS = 60_000;

function usePlaneFeed(plane: DataPlane, { show, group }: FeedFilter) {
  const filters = { unread_only: show === "unread" || undefined, group: group === "all" ? undefined : group };
  const feedQuery = useInfiniteQuery({
    queryKey: qk.notificationList({ show, group }, plane),
    queryFn: ({ pageParam }) => endpoints.notifications(PAGE_SIZE, { ...filters, cursor: pageParam }, plane),
    initialPageParam: "",
    getNextPageParam: ({ next_cursor }) => next_cursor || undefined,
    retry: false,
    refetchInterval: INBOX_REFRESH_MS,
    refetchOnWindowFocus: true,
  });
  const items = feedQuery.data?.pages.flatMap((page) => page.items.map((item) => ({ ...item, plane }))) ?? [];
  // A failed refetch keeps the existing rows. If the first request fails, the plane counts as failed until a retry
  // succeeds.
  const hasFirstRequestFailed = feedQuery.isError && !feedQuery.isRefetchError;
  const isRetrying = feedQuery.isLoading && feedQuery.isFetched;
  const hasFailed = hasFirstRequestFailed || isRetrying;
  return { plane, feedQuery, items, hasFailed, hasMore: feedQuery.hasNextPage };
}

type PlaneFeed = ReturnType<typeof usePlaneFeed>;

/** Loads older notifications until the page is full. Returns true until then. */
function useFillPage(planeFeeds: readonly PlaneFeed[], isShort: boolean, cutoffPlane?: DataPlane): boolean {
  const loadableFeeds = planeFeeds.filter(({ hasMore, hasFailed }) => hasMore && !hasFailed);
  // If a failed plane limits how far the merged list goes, loading more from the other plane can't fill the page.
  const isCutOff = planeFeeds.some(({ plane, hasFailed }) => hasFailed && plane === cutoffPlane);
  const isFilling = isShort && loadableFeeds.length > 0 && !isCutOff;
  const isFetching = planeFeeds.some(({ feedQuery }) => feedQuery.isFetching);
  useEffect(() => {
    if (!isFilling || isFetching) return;
    for (const { feedQuery } of loadableFeeds) void feedQuery.fetchNextPage({ cancelRefetch: false });
  });
  return isFilling;
}

export type NotificationFeed = ReturnType<typeof useNotificationFeed>;

/** Returns one page of notifications from both planes. Loads older notifications until the page is full. */
export function useNotificationFeed(filter: FeedFilter, requestedPage: number) {
  const planeFeeds = [usePlaneFeed("amazon", filter), usePlaneFeed("keepa", filter)];
  const summaries = useNotificationSummaries();
  const failedFeeds = planeFeeds.filter(({ hasFailed }) => hasFailed);
  const workingFeeds = planeFeeds.filter(({ hasFailed }) => !hasFailed);

  const { items, cutoffPlane } = mergePlanes(planeFeeds);
  const knownTotal = sumCounts(summaries, filter.group)?.[filter.show === "unread" ? "unread" : "total"];
  const { isShort, ...page } = getFeedPage(
    items,
    planeFeeds.some(({ hasMore }) => hasMore),
    requestedPage,
    knownTotal,
  );
  // Don't wait for a failed plane while the other one works.
  const shownFeeds = workingFeeds.length > 0 ? workingFeeds : failedFeeds;
  const isFilling = useFillPage(planeFeeds, isShort, cutoffPlane);

  return {
    ...page,
    summaries,
    isEmpty: items.length === 0,
    isFilling,
    isLoading: shownFeeds.some(({ feedQuery }) => feedQuery.isLoading),
    /** Null until at least one plane has loaded. */
    unreadCount: planeFeeds.some(({ feedQuery }) => feedQuery.data)
      ? sumBy(workingFeeds, ({ feedQuery }) => feedQuery.data?.pages[0]?.unread ?? 0)
      : null,
    failedPlanes: failedFeeds.map(({ plane }) => plane),
    /** Only set if every plane has failed. */
    error: workingFeeds.length === 0 ? failedFeeds[0]?.feedQuery.error : null,
    retryFailed() {
      for (const { feedQuery } of failedFeeds) void feedQuery.refetch();
    },
  };
}
