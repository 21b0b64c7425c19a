/*
 * Renders the feed of products from tracked sellers, either for one seller or with a sidebar to
 * choose one. The debounced filter values go to the paging hook, which returns the rows, totals
 * and eligibility state that the notices, the list and the analysis sheet share. An effect writes
 * back to the filters when the eligibility filter can't be used or the current page no longer
 * exists. The list itself chooses between an error, a skeleton, an empty state and the rows.
 */
import { useId, useLayoutEffect, useState } from "react";
import { EligibilityRecheckBar, ProductEligibilityLine } from "#features/eligibility/eligibility-cell.tsx";
import { KeepaAnalysisSheet } from "#features/keepa/keepa-analysis-sheet.tsx";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { type ListFilters, useListFilters } from "#ui/hooks/use-list.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { ListSidebarLayout } from "#ui/page/list-sidebar.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState, NoMatches } from "#ui/status/states.tsx";
import { Pager } from "#ui/table/pager.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { ChartSwitch, FeedToolbar } from "./feed-controls.tsx";
import { MissingDetailsNotice } from "./feed-details.tsx";
import { FeedProductRow } from "./feed-product-row.tsx";
import { FeedSellerRail } from "./feed-seller-rail.tsx";
import { describeNoMatches, type FeedFilters, feedSweepText } from "./feed-texts.ts";
import { useFeedKeepaCharts } from "./use-keepa-charts.ts";
import { type FeedPaging, useStorefrontFeedPaging } from "./use-storefront-feed-paging.ts";

interface StorefrontProductsFeedProps {
  /** Undefined while this is still loading. */
  keepaAvailable: boolean | undefined;
  /** Shows only this seller's products. Without it, users can choose a seller from a list. */
  sellerId?: string;
}

/**
 * Only false hides the feed. While availability is still undefined, the feed already renders and
 * loads, so its requests don't wait for that answer.
 */
export const StorefrontProductsFeed = ({ keepaAvailable, sellerId }: StorefrontProductsFeedProps) =>
  keepaAvailable === false ? (
    <EmptyState title="No storefront products to show">
      Tracked sellers' products appear here once storefront changes are available to this workspace.
    </EmptyState>
  ) : (
    <ProductsFeed sellerId={sellerId} />
  );

function ProductsFeed({ sellerId }: { sellerId?: string }) {
  const filters = useListFilters<FeedFilters>(
    {
      seller: sellerId ?? null,
      q: "",
      sort: "first_observed",
      state: "observed",
      amazon: "any",
      eligibility: "any",
    },
    { typedFilters: ["q"], delayMs: 250 },
  );
  // Requests depend on the debounced values, so that typing a search doesn't send a request for
  // each key.
  const { seller, q, sort, state, amazon, eligibility, page } = filters.debouncedValues;
  // A blank search and the choice "any" become null, which means no restriction. Eligibility is
  // passed separately from the service's filter, because the paging hook applies it itself.
  const paging = useStorefrontFeedPaging(
    { competitor_id: seller, state, q: blankToNull(q), sort, amazon: amazon === "any" ? null : amazon },
    page,
    eligibility,
  );
  const { elig, pageCount } = paging;
  const [openAsin, setOpenAsin] = useState<string | null>(null);
  // Given to both the toolbar and the note in FeedContent, so that the toolbar can refer to the
  // note by its ID.
  const noteId = useId();

  const { set } = filters;
  // Compares with false on purpose: while the connection is still unknown, the user's filter must
  // not be reset.
  const isFilterUnavailable = eligibility !== "any" && elig.connected === false;
  // Don't change the page while products are being rechecked, because they match no filter until the check is done.
  const isSettled = !paging.isUpdating && !(eligibility !== "any" && elig.checking);
  // Pages start at 0, so with a pageCount of 3 the last page is 2, and page 3 is past the end.
  // Before the first rows arrive, total is 0 and pageCount is 1; without the check of total, any
  // later page would be sent back to the first one while loading.
  const isPastEnd = paging.total > 0 && page >= pageCount && isSettled;
  // A layout effect runs before the browser paints, so the user doesn't first see a page without
  // rows or a filter that can't work.
  useLayoutEffect(() => {
    // The filter is reset first, because the page count still belongs to that filter. If the page
    // is past the end of the unfiltered feed too, a later run corrects it.
    if (isFilterUnavailable) set({ eligibility: "any" });
    else if (isPastEnd) set({ page: pageCount - 1 });
  }, [isFilterUnavailable, isPastEnd, pageCount, set]);

  // The rows and the analysis sheet use the same eligibility handle, so both show the same result
  // for a product. The sheet is open while openAsin is set, and closing it sets it back to null.
  const feed = (
    <section aria-label="Products feed" className="@container grid gap-3">
      <FeedToolbar filters={filters} hasEligibility={elig.connected !== false} noteId={noteId} />
      <ChartSwitch />
      <MissingDetailsNotice items={paging.items} />
      <FeedContent paging={paging} filters={filters} noteId={noteId} onOpen={setOpenAsin} />
      <KeepaAnalysisSheet
        asin={openAsin}
        onOpenChange={() => setOpenAsin(null)}
        aside={openAsin && <ProductEligibilityLine asin={openAsin} cell={elig.cell(openAsin)} elig={elig} />}
      />
    </section>
  );
  // With a fixed seller there is nothing to choose, so the sidebar is left out. Otherwise the
  // seller list changes the filters through the same set function as the effect above.
  return sellerId ? (
    feed
  ) : (
    <ListSidebarLayout heading="Sellers" sidebar={<FeedSellerRail selectedId={seller} onPick={set} />}>
      {feed}
    </ListSidebarLayout>
  );
}

/** Each product has about 50 elements, so more products would be slow to render. */
const MAX_RENDERED_ROWS = 10;

interface FeedContentProps {
  paging: FeedPaging;
  filters: ListFilters<FeedFilters>;
  noteId: string;
  onOpen: (asin: string) => void;
}

function FeedContent({ paging, filters, noteId, onOpen }: FeedContentProps) {
  const { elig, items, total, pageCount, progress, isUpdating } = paging;
  // These are the values the rows were requested with, so the page number and the seller names fit
  // the rows shown.
  const { seller, eligibility, page } = filters.debouncedValues;
  const showCharts = useFeedKeepaCharts();

  // Must come before the skeleton, because items are also undefined after a failed first load. The
  // paging hook reports an error only if it has no data to show, so a failed refresh keeps the
  // rows.
  if (paging.error)
    return <ErrorState error={paging.error} onRetry={paging.refetch} dataName="the storefront products" />;
  if (!items) return <TableSkeleton rows={6} />;
  // While filtering by eligibility, total counts only the matches found so far, so 0 may just mean
  // that the checks haven't answered yet. The panel below handles that case with its progress
  // text.
  if (!progress && total === 0) {
    return (
      <EmptyState title="No products here yet">
        Products appear after a seller's first storefront check. Try another filter, or clear the search.
      </EmptyState>
    );
  }

  // If there are no rows, NoMatches appears only when progress is known and no rows are on their
  // way; otherwise a skeleton does. The pager adds 1 to the page, so page 2 with a pageCount of 3
  // reads "Page 3 of 3" and has no next page. Row keys combine seller and ASIN, because several
  // sellers can offer the same product.
  return (
    <Panel
      flush
      title="Storefront products"
      description={`${formatInteger(total)} products · Buy Box is the listing's, not necessarily this seller's offer`}
      actions={
        <>
          {progress && progress.remaining > 0 && (
            <Button size="sm" onClick={elig.sweep?.checkRest}>
              Check the rest ({formatInteger(progress.remaining)})
            </Button>
          )}
          <EligibilityRecheckBar elig={elig} targets={paging.pageTargets} />
        </>
      }
      footer={
        <Pager page={page} hasNext={page + 1 < pageCount} onPage={filters.setPage}>
          Page {formatInteger(page + 1)} of {formatInteger(pageCount)}
        </Pager>
      }
    >
      <p id={noteId} role={progress && "status"} className="-mt-1.5 px-panel pb-3 text-ink-2 text-label">
        {progress
          ? feedSweepText(progress, eligibility)
          : "Eligible to sell is your Amazon account's result (condition New), checked for each product as you scroll."}
      </p>
      {items.length > 0 ? (
        <ul ref={enableRowNavigation} aria-busy={isUpdating}>
          <RowsInView
            as="li"
            rows={items}
            rowKey={({ competitor_id, asin }) => `${competitor_id} ${asin}`}
            maxRows={MAX_RENDERED_ROWS}
          >
            {(item, rowProps) => (
              <FeedProductRow
                rowProps={rowProps}
                item={item}
                elig={elig}
                showSellerName={seller === null}
                showChart={showCharts}
                onOpen={onOpen}
              />
            )}
          </RowsInView>
        </ul>
      ) : progress && !isUpdating ? (
        <NoMatches className="border-rule border-t">{describeNoMatches(progress, eligibility)}</NoMatches>
      ) : (
        <TableSkeleton rows={6} />
      )}
    </Panel>
  );
}
