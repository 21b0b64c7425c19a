import { useId, useLayoutEffect, useState } from "react";
import { EligibilityRecheckBar, ProductEligibilityLine } from "#features/eligibility/eligibility-cell.tsx";
import { KeepaAnalysisSheet } from "#features/keepa/keepa-analysis-sheet.tsx";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { type ListFilters, useListFilters } from "#ui/hooks/use-list.ts";
import { steppedRows } from "#ui/keyboard/stepped-rows.ts";
import { ListRail } from "#ui/page/list-rail.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState, NoMatches } from "#ui/status/states.tsx";
import { Pager } from "#ui/table/pager.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { ChartSwitch, FeedToolbar } from "./feed-controls.tsx";
import { FeedDetails } from "./feed-details.tsx";
import { FeedProductRow } from "./feed-product-row.tsx";
import { FeedSellerRail } from "./feed-seller-rail.tsx";
import { type FeedFilters, feedSweepText, noMatchText } from "./feed-words.ts";
import { useFeedKeepaCharts } from "./use-keepa-charts.ts";
import { type FeedPaging, useStorefrontFeedPaging } from "./use-storefront-feed-paging.ts";

interface StorefrontProductsFeedProps {
  /** Undefined while this is still loading. */
  keepaAvailable: boolean | undefined;
  /** Shows only this seller's products. Without it, users can choose a seller from a list. */
  sellerId?: string;
}

export const StorefrontProductsFeed = ({ keepaAvailable, sellerId }: StorefrontProductsFeedProps) =>
  keepaAvailable === false ? (
    <EmptyState title="No storefront products to show">
      Tracked sellers' products appear here once storefront changes are available to this workspace.
    </EmptyState>
  ) : (
    <Feed sellerId={sellerId} />
  );

function Feed({ sellerId }: { sellerId?: string }) {
  const filters = useListFilters<FeedFilters>(
    {
      seller: sellerId ?? null,
      q: "",
      sort: "first_observed",
      state: "observed",
      amazon: "any",
      eligibility: "any",
    },
    { typed: ["q"], waitMs: 250 },
  );
  const { seller, q, sort, state, amazon, eligibility, page } = filters.asked;
  const paging = useStorefrontFeedPaging(
    { competitor_id: seller, state, q: blankToNull(q), sort, amazon: amazon === "any" ? null : amazon },
    page,
    eligibility,
  );
  const { elig, pages } = paging;
  const [openAsin, setOpenAsin] = useState<string | null>(null);
  const noteId = useId();

  const { set } = filters;
  const cannotFilter = eligibility !== "any" && elig.connected === false;
  // Don't change the page while products are being rechecked, because they match no filter until the check is done.
  const isSettled = !paging.updating && !(eligibility !== "any" && elig.checking);
  const isPastEnd = paging.total > 0 && page >= pages && isSettled;
  useLayoutEffect(() => {
    if (cannotFilter) set({ eligibility: "any" });
    else if (isPastEnd) set({ page: pages - 1 });
  }, [cannotFilter, isPastEnd, pages, set]);

  const feed = (
    <section aria-label="Products feed" className="@container grid gap-3">
      <FeedToolbar filters={filters} hasEligibility={elig.connected !== false} noteId={noteId} />
      <ChartSwitch />
      <FeedDetails items={paging.items} />
      <FeedContent paging={paging} filters={filters} noteId={noteId} onOpen={setOpenAsin} />
      <KeepaAnalysisSheet
        asin={openAsin}
        onOpenChange={() => setOpenAsin(null)}
        aside={openAsin && <ProductEligibilityLine asin={openAsin} cell={elig.cell(openAsin)} elig={elig} />}
      />
    </section>
  );
  return sellerId ? (
    feed
  ) : (
    <ListRail heading="Sellers" rail={<FeedSellerRail picked={seller} onPick={set} />}>
      {feed}
    </ListRail>
  );
}

/** Each product has about 50 elements, so more products would be slow to render. */
const MOST_DRAWN = 10;

interface FeedContentProps {
  paging: FeedPaging;
  filters: ListFilters<FeedFilters>;
  noteId: string;
  onOpen: (asin: string) => void;
}

function FeedContent({ paging, filters, noteId, onOpen }: FeedContentProps) {
  const { elig, items, total, pages, progress, updating } = paging;
  const { seller, eligibility, page } = filters.asked;
  const showsCharts = useFeedKeepaCharts();

  if (paging.error)
    return <ErrorState error={paging.error} onRetry={paging.refetch} thing="the storefront products" />;
  if (!items) return <TableSkeleton rows={6} />;
  if (!progress && total === 0) {
    return (
      <EmptyState title="No products here yet">
        Products appear after a seller's first storefront check. Try another filter, or clear the search.
      </EmptyState>
    );
  }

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
        <Pager page={page} hasNext={page + 1 < pages} onPage={filters.setPage}>
          Page {formatInteger(page + 1)} of {formatInteger(pages)}
        </Pager>
      }
    >
      <p id={noteId} role={progress && "status"} className="-mt-1.5 px-panel pb-3 text-ink-2 text-label">
        {progress
          ? feedSweepText(progress, eligibility)
          : "Eligible to sell is your Amazon account's result (condition New), checked for each product as you scroll."}
      </p>
      {items.length > 0 ? (
        <ul ref={steppedRows} aria-busy={updating}>
          <RowsInView
            as="li"
            rows={items}
            rowKey={({ competitor_id, asin }) => `${competitor_id} ${asin}`}
            most={MOST_DRAWN}
          >
            {(item, marks) => (
              <FeedProductRow
                marks={marks}
                item={item}
                elig={elig}
                namesSeller={seller === null}
                showsChart={showsCharts}
                onOpen={onOpen}
              />
            )}
          </RowsInView>
        </ul>
      ) : progress && !updating ? (
        <NoMatches className="border-rule border-t">{noMatchText(progress, eligibility)}</NoMatches>
      ) : (
        <TableSkeleton rows={6} />
      )}
    </Panel>
  );
}
