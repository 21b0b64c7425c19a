import { keepPreviousData, useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontFeedFilter, StorefrontFeedQuery } from "#core/api/records/seller-tracking.ts";
import { useEligibilityCells } from "#features/eligibility/use-eligibility-cells.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { failureText, tellFailure } from "#ui/status/failure-toasts.ts";
import { type EligibilityFilter, type FeedSweepProgress, matchesEligibilityFilter } from "./feed-words.ts";

const FEED_PAGE_SIZE = 30;
/** More than the page size, because a product has a row for each seller that offers it. */
const MOST_ROWS = 100;

const useFeedRows = (query: StorefrontFeedQuery, enabled: boolean) =>
  useQuery({
    queryKey: qk.storefrontFeed(query),
    queryFn: () => endpoints.storefrontFeed(query),
    placeholderData: keepPreviousData,
    enabled,
  });

const onError = (error: unknown) => tellFailure(error, failureText(error, "Couldn't check eligibility"));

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
  const filtering = eligibility !== "any";
  const served = useFeedRows({ ...filter, page: page + 1, page_size: FEED_PAGE_SIZE }, !filtering);
  const ids = useQuery({
    queryKey: qk.storefrontFeedIds(filter),
    queryFn: () => endpoints.storefrontFeedIds(filter),
    enabled: filtering,
  });
  const listed = filtering ? ids.data : undefined;
  const rowsByAsin = useMemo(() => Map.groupBy(listed?.asins ?? [], (asin) => asin.toUpperCase()), [listed]);
  const swept = [...rowsByAsin.keys()];

  const shown = filtering ? [] : (served.data?.items.map(({ asin }) => asin) ?? []);
  const elig = useEligibilityCells(shown, { sweep: listed ? swept : null, onError });

  const matching = swept.filter((asin) => matchesEligibilityFilter(elig.cell(asin), eligibility));
  const asins = matching.slice(page * FEED_PAGE_SIZE, (page + 1) * FEED_PAGE_SIZE);
  const picked = useFeedRows({ ...filter, asins, page: 1, page_size: MOST_ROWS }, asins.length > 0);

  if (!filtering) {
    const { data } = served;
    return {
      elig,
      items: data?.items,
      total: data?.total ?? 0,
      pages: data ? Math.max(1, Math.ceil(data.total / data.page_size)) : 1,
      pageTargets: shown,
      updating: served.isPlaceholderData,
      error: data ? null : served.error,
      refetch: () => void served.refetch(),
    };
  }

  const progress: FeedSweepProgress | undefined =
    listed && elig.sweep
      ? {
          ...elig.sweep,
          checked: elig.sweep.answered,
          matched: matching.length,
          truncated: listed.truncated ?? false,
          feedTotal: listed.total ?? 0,
        }
      : undefined;
  const hasRows = asins.length > 0;
  return {
    elig,
    progress,
    items: listed && (picked.data?.items ?? []).filter(({ asin }) => asins.includes(asin.toUpperCase())),
    total: sumOf(matching, (asin) => rowsByAsin.get(asin)?.length ?? 0),
    pages: Math.max(1, Math.ceil(matching.length / FEED_PAGE_SIZE)),
    pageTargets: asins,
    updating: hasRows && (picked.isPending || picked.isPlaceholderData),
    error: listed ? (hasRows && !picked.data ? picked.error : null) : ids.error,
    refetch() {
      void ids.refetch();
      if (hasRows) void picked.refetch();
    },
  };
}

export type FeedPaging = ReturnType<typeof useStorefrontFeedPaging>;
