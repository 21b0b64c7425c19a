import { useInfiniteQuery } from "@tanstack/react-query";
import { useEffect } from "react";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import { useNotificationSummaries } from "#frame/notification-bell.tsx";
import { sumOf } from "#shared/arithmetic.ts";
import { type FeedFilter, feedPage, mergePlanes, PAGE_SIZE, summedCount } from "./feed.ts";

const INBOX_REFRESH_MS = 60_000;

function usePlane(plane: DataPlane, { show, group }: FeedFilter) {
  const query = { unread_only: show === "unread" || undefined, group: group === "all" ? undefined : group };
  const read = useInfiniteQuery({
    queryKey: qk.notificationList({ show, group }, plane),
    queryFn: ({ pageParam }) => endpoints.notifications(PAGE_SIZE, { ...query, cursor: pageParam }, plane),
    initialPageParam: "",
    getNextPageParam: ({ next_cursor }) => next_cursor || undefined,
    retry: false,
    refetchInterval: INBOX_REFRESH_MS,
    refetchOnWindowFocus: true,
  });
  const items = read.data?.pages.flatMap((page) => page.items.map((item) => ({ ...item, plane }))) ?? [];
  // A failed refetch keeps the existing rows. If the first request fails, the plane counts as failed until a retry
  // succeeds.
  const hasFailed = (read.isError && !read.isRefetchError) || (read.isLoading && read.isFetched);
  return { plane, read, items, hasFailed, hasMore: read.hasNextPage };
}

export type NotificationFeed = ReturnType<typeof useNotificationFeed>;

/** Returns one page of notifications from both planes. Loads older notifications until the page is full. */
export function useNotificationFeed(filter: FeedFilter, askedPage: number) {
  const planes = [usePlane("amazon", filter), usePlane("keepa", filter)];
  const summaries = useNotificationSummaries();
  const failed = planes.filter(({ hasFailed }) => hasFailed);
  const working = planes.filter(({ hasFailed }) => !hasFailed);

  const { items, cutBy } = mergePlanes(planes);
  const known = summedCount(summaries, filter.group)?.[filter.show === "unread" ? "unread" : "total"];
  const { isShort, ...page } = feedPage(
    items,
    planes.some(({ hasMore }) => hasMore),
    askedPage,
    known,
  );
  // If the failed plane limits how far the merged list goes, loading more from the other plane can't fill the page.
  const isFilling =
    isShort && working.some(({ hasMore }) => hasMore) && !failed.some(({ plane }) => plane === cutBy);
  const isDue = isFilling && !planes.some(({ read }) => read.isFetching);
  useEffect(() => {
    if (!isDue) return;
    for (const { read, hasMore } of working) if (hasMore) void read.fetchNextPage({ cancelRefetch: false });
  });

  return {
    ...page,
    summaries,
    isEmpty: items.length === 0,
    isFilling,
    isLoading: (working.length > 0 ? working : failed).some(({ read }) => read.isLoading),
    /** Null until at least one plane has loaded. */
    unread: planes.some(({ read }) => read.data)
      ? sumOf(working, ({ read }) => read.data?.pages[0]?.unread ?? 0)
      : null,
    failed: failed.map(({ plane }) => plane),
    /** Only set if every plane has failed. */
    error: working.length === 0 ? failed[0]?.read.error : null,
    retryFailed() {
      for (const { read } of failed) void read.refetch();
    },
  };
}
