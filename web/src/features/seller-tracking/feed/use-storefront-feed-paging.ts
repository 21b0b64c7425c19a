import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontFeedFilter, StorefrontFeedQuery } from "#core/api/records/seller-tracking.ts";
import { useEligibilityCells } from "#features/eligibility/use-eligibility-cells.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { getServiceMessage, showErrorToast } from "#ui/status/failure-toasts.ts";
import { type EligibilityFilter, type FeedSweepProgress, matchesEligibilityFilter } from "./feed-texts.ts";

const FEED_PAGE_SIZE = 30;
/** More than the page size, because a product has a row for each seller that offers it. */
const MAX_ROWS = 100;

const useFeedRows = (query: StorefrontFeedQuery, enabled: boolean) =>
  useQuery({
    queryKey: qk.storefrontFeed(query),
    queryFn: () => endpoints.storefrontFeed(query),
    placeholderData: keepPreviousData,
    enabled,
  });

const showEligibilityError = (error: unknown) =>
  showErrorToast(error, getServiceMessage(error, "Couldn't check eligibility"));

/**
 * Loads a page of the feed. Page numbers start at 0. The service doesn't know what the user is allowed to sell. So for
 * the eligibility filter, this checks all ASINs in the feed, splits them into pages, and only requests the rows of the
 * current page.
 */
export function useStorefrontFeedPaging(
  filter: StorefrontFeedFilter,
  page: number,
  eligibility: EligibilityFilter,
) {
  const isFiltering = eligibility !== "any";
  const unfilteredQuery = useFeedRows({ ...filter, page: page + 1, page_size: FEED_PAGE_SIZE }, !isFiltering);
  const idsQuery = useQuery({
    queryKey: qk.storefrontFeedIds(filter),
    queryFn: () => endpoints.storefrontFeedIds(filter),
    enabled: isFiltering,
  });
  const feedIds = isFiltering ? idsQuery.data : undefined;
  const rowsByAsin = useMemo(
    () => Map.groupBy(feedIds?.asins ?? [], (asin) => asin.toUpperCase()),
    [feedIds],
  );
  const allAsins = [...rowsByAsin.keys()];

  const shownAsins = isFiltering ? [] : (unfilteredQuery.data?.items.map(({ asin }) => asin) ?? []);
  const elig = useEligibilityCells(shownAsins, {
    sweep: feedIds ? allAsins : null,
    onError: showEligibilityError,
  });

  const matchingAsins = allAsins.filter((asin) => matchesEligibilityFilter(elig.cell(asin), eligibility));
  const pageAsins = matchingAsins.slice(page * FEED_PAGE_SIZE, (page + 1) * FEED_PAGE_SIZE);
  const filteredQuery = useFeedRows(
    { ...filter, asins: pageAsins, page: 1, page_size: MAX_ROWS },
    pageAsins.length > 0,
  );

  if (!isFiltering) {
    const { data } = unfilteredQuery;
    return {
      elig,
      items: data?.items,
      total: data?.total ?? 0,
      pageCount: data ? Math.max(1, Math.ceil(data.total / data.page_size)) : 1,
      pageTargets: shownAsins,
      isUpdating: unfilteredQuery.isPlaceholderData,
      error: data ? null : unfilteredQuery.error,
      refetch: () => void unfilteredQuery.refetch(),
    };
  }

  const progress: FeedSweepProgress | undefined =
    feedIds && elig.sweep
      ? {
          ...elig.sweep,
          checked: elig.sweep.answered,
          matched: matchingAsins.length,
          truncated: feedIds.truncated ?? false,
          feedTotal: feedIds.total ?? 0,
        }
      : undefined;
  const hasRows = pageAsins.length > 0;
  return {
    elig,
    progress,
    items:
      feedIds &&
      (filteredQuery.data?.items ?? []).filter(({ asin }) => pageAsins.includes(asin.toUpperCase())),
    total: sumBy(matchingAsins, (asin) => rowsByAsin.get(asin)?.length ?? 0),
    pageCount: Math.max(1, Math.ceil(matchingAsins.length / FEED_PAGE_SIZE)),
    pageTargets: pageAsins,
    isUpdating: hasRows && (filteredQuery.isPending || filteredQuery.isPlaceholderData),
    error: feedIds ? (hasRows && !filteredQuery.data ? filteredQuery.error : null) : idsQuery.error,
    refetch() {
      void idsQuery.refetch();
      if (hasRows) void filteredQuery.refetch();
    },
  };
}

export type FeedPaging = ReturnType<typeof useStorefrontFeedPaging>;
