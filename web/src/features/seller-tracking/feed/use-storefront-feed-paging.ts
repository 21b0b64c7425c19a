import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type {
  StorefrontFeedFilter,
  StorefrontFeedIds,
  StorefrontFeedItem,
  StorefrontFeedQuery,
} from "#core/api/records/seller-tracking.ts";
import {
  type EligibilityCellsHandle,
  useEligibilityCells,
} from "#features/eligibility/use-eligibility-cells.ts";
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

interface FeedPage {
  /** Undefined while the first rows are loading. */
  items: StorefrontFeedItem[] | undefined;
  total: number;
  pageCount: number;
  /** The ASINs on this page. */
  pageTargets: string[];
  isUpdating: boolean;
  error: Error | null;
  refetch(): void;
  /** Only set while the feed is filtered by eligibility. */
  progress?: FeedSweepProgress;
}

function useUnfilteredPage(filter: StorefrontFeedFilter, page: number, enabled: boolean): FeedPage {
  const { data, error, isPlaceholderData, refetch } = useFeedRows(
    { ...filter, page: page + 1, page_size: FEED_PAGE_SIZE },
    enabled,
  );
  return {
    items: data?.items,
    total: data?.total ?? 0,
    pageCount: data ? Math.max(1, Math.ceil(data.total / data.page_size)) : 1,
    pageTargets: data?.items.map(({ asin }) => asin) ?? [],
    isUpdating: isPlaceholderData,
    error: data ? null : error,
    refetch: () => void refetch(),
  };
}

interface EligiblePageOptions {
  filter: StorefrontFeedFilter;
  page: number;
  eligibility: EligibilityFilter;
  elig: EligibilityCellsHandle;
  /** The ASINs of the whole feed. Undefined while they are loading, or if there is no eligibility filter. */
  feedIds: StorefrontFeedIds | undefined;
}

/** Splits the ASINs that match the eligibility filter into pages, and only requests the rows of the current page. */
function useEligiblePage({ filter, page, eligibility, elig, feedIds }: EligiblePageOptions): FeedPage {
  const rowsByAsin = useMemo(
    () => Map.groupBy(feedIds?.asins ?? [], (asin) => asin.toUpperCase()),
    [feedIds],
  );
  const matchingAsins = [...rowsByAsin.keys()].filter((asin) =>
    matchesEligibilityFilter(elig.cell(asin), eligibility),
  );
  const pageAsins = matchingAsins.slice(page * FEED_PAGE_SIZE, (page + 1) * FEED_PAGE_SIZE);
  const hasRows = pageAsins.length > 0;
  const { data, error, isPending, isPlaceholderData, refetch } = useFeedRows(
    { ...filter, asins: pageAsins, page: 1, page_size: MAX_ROWS },
    hasRows,
  );
  const pageItems = data?.items.filter(({ asin }) => pageAsins.includes(asin.toUpperCase())) ?? [];
  return {
    items: feedIds && pageItems,
    total: sumBy(matchingAsins, (asin) => rowsByAsin.get(asin)?.length ?? 0),
    pageCount: Math.max(1, Math.ceil(matchingAsins.length / FEED_PAGE_SIZE)),
    pageTargets: pageAsins,
    isUpdating: hasRows && (isPending || isPlaceholderData),
    error: hasRows && !data ? error : null,
    refetch() {
      if (hasRows) void refetch();
    },
    progress:
      feedIds && elig.sweep
        ? {
            ...elig.sweep,
            checked: elig.sweep.answered,
            matched: matchingAsins.length,
            truncated: feedIds.truncated ?? false,
            feedTotal: feedIds.total ?? 0,
          }
        : undefined,
  };
}

/**
 * Loads a page of the feed. Page numbers start at 0. The service doesn't know what the user is allowed to sell. So for
 * the eligibility filter, this loads and checks the ASINs of the whole feed.
 */
export function useStorefrontFeedPaging(
  filter: StorefrontFeedFilter,
  page: number,
  eligibility: EligibilityFilter,
): FeedPage & { elig: EligibilityCellsHandle } {
  const isFiltering = eligibility !== "any";
  const unfilteredPage = useUnfilteredPage(filter, page, !isFiltering);
  const idsQuery = useQuery({
    queryKey: qk.storefrontFeedIds(filter),
    queryFn: () => endpoints.storefrontFeedIds(filter),
    enabled: isFiltering,
  });
  const feedIds = isFiltering ? idsQuery.data : undefined;
  const elig = useEligibilityCells(isFiltering ? [] : unfilteredPage.pageTargets, {
    sweep: feedIds?.asins,
    onError: showEligibilityError,
  });
  const eligiblePage = useEligiblePage({ filter, page, eligibility, elig, feedIds });

  if (!isFiltering) return { elig, ...unfilteredPage };
  return {
    elig,
    ...eligiblePage,
    error: feedIds ? eligiblePage.error : idsQuery.error,
    refetch() {
      void idsQuery.refetch();
      eligiblePage.refetch();
    },
  };
}

export type FeedPaging = ReturnType<typeof useStorefrontFeedPaging>;
