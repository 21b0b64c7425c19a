/*
 * Shows the repricer's sales and activity for a chosen period, channel and marketplace. The page
 * keeps these choices in its state and combines them into one filter object for the analytics
 * query, along with a flag that says whether the period is valid. The content component then turns
 * the query's result into a loading skeleton, an error, an empty state or the panels, checked in
 * that order. The charts and panels get their common currency from a provider around them.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { RepricerAnalytics, RepricerAnalyticsFilters } from "#core/api/records/repricer.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import type { ListQuery } from "#ui/hooks/use-list.ts";
import { CurrencyProvider, useCurrency } from "#ui/money/money-currency.tsx";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { PeriodBar } from "#ui/money/period-bar.tsx";
import { isValidProfitPeriod, type ProfitPeriod } from "#ui/money/profit-period.ts";
import { LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { SelectControl } from "../parts/controls.tsx";
import { RepricerPageFrame } from "../parts/page-frame.tsx";
import { useRepricerAnalytics } from "../parts/queries.ts";
import { CHANNELS, REPRICER_MARKETPLACES, repricerMarketplaceName } from "../parts/vocabulary.ts";
import { RepricerAnalyticsCharts } from "./charts.tsx";
import { analyticsEmptyState } from "./empty-state.ts";
import { ActivityPanel, InventoryPanel, NotesPanel, ProductsPanel, ResultsPanel } from "./panels.tsx";

/**
 * A null value stands for no filter, here and in the marketplace choices.
 */
const CHANNEL_CHOICES = [{ value: null, label: "All" }, ...CHANNELS];
const COMMON_MARKETPLACES = Object.keys(REPRICER_MARKETPLACES);

/** The usual marketplaces, plus those of the connected account. */
function useMarketplaceChoices() {
  // While the query has no data, because it is loading or has failed, the empty default leaves the
  // common marketplaces to choose from.
  const { data = [] } = useQuery({ queryKey: qk.marketplaces, queryFn: endpoints.sellerMarketplaces });
  // Rows without a string ID are dropped, since the ID becomes the option's value and the source
  // of its label.
  const accountMarketplaces = data.map((it) => it.marketplace_id).filter((id) => typeof id === "string");
  // A set drops duplicates and keeps insertion order, so the common marketplaces come first and
  // the account's additional ones follow.
  const ids = new Set([...COMMON_MARKETPLACES, ...accountMarketplaces]);
  return [
    { value: null, label: "Every marketplace" },
    ...Array.from(ids, (value) => ({ value, label: repricerMarketplaceName(value) })),
  ];
}

export function RepricerAnalyticsPage() {
  const [range, setRange] = useState<ProfitPeriod>({ preset: "30d" });
  const [channel, setChannel] = useState<RepricerAnalyticsFilters["channel"]>(null);
  const [marketplace_id, setMarketplace] = useState<string | null>(null);
  const marketplaces = useMarketplaceChoices();
  // The initial preset has no start or end, so both become null here.
  const filters = {
    period: range.preset,
    start: range.start ?? null,
    end: range.end ?? null,
    channel,
    marketplace_id,
  };
  // An invalid range holds back the request and hides the content below. The filter bar stays, so
  // that the user can correct the dates.
  const isValid = isValidProfitPeriod(range);
  const analyticsQuery = useRepricerAnalytics(filters, isValid);

  return (
    <RepricerPageFrame description="Sales, estimated profit, Buy Box share and repricing activity of your repriced SKUs, from stored data.">
      <div className="sticky top-(--app-header-h) z-20 -my-2 flex flex-wrap items-end gap-x-3 gap-y-2 bg-page py-2">
        <PeriodBar range={range} onRange={setRange} />
        <SegmentedFilter label="Channel" items={CHANNEL_CHOICES} value={channel} onChange={setChannel} />
        <SelectControl
          label="Marketplace"
          options={marketplaces}
          value={marketplace_id}
          onChange={setMarketplace}
          className="w-44 sleek:[&>label]:sr-only"
        />
      </div>
      {isValid && <AnalyticsContent query={analyticsQuery} />}
    </RepricerPageFrame>
  );
}

function AnalyticsContent({
  query: { data, shownFilters, loading, updating, error, retry },
}: {
  query: ListQuery<RepricerAnalyticsFilters, RepricerAnalytics>;
}) {
  // Read outside the provider below, so this is the surrounding currency. The hook must stay above
  // the early returns, because React needs the same hook order in each render.
  const defaultCurrency = useCurrency();
  if (loading)
    return (
      <>
        <LoadingBlock className="h-28" />
        <TableSkeleton rows={6} />
      </>
    );
  // A response without totals is treated as an error too, because the empty-state check and the
  // results panel read its fields directly.
  if (!data?.totals) return <ErrorState dataName="repricer analytics" error={error} onRetry={retry} />;

  const emptyState = analyticsEmptyState(data);
  if (emptyState)
    return emptyState === "no_listings" ? (
      <NoListings hasFilters={Boolean(shownFilters.channel || shownFilters.marketplace_id)} />
    ) : (
      <MoneyNoData title="Nothing to show for this period yet">
        No sales, price changes or Buy Box observations are stored for these listings from {data.start} to{" "}
        {data.end}. Choose a longer period, or check back after the repricer changes your prices and Amazon
        posts their sales.
      </MoneyNoData>
    );

  // The provider can hold one currency. If all products use USD, the set has one entry and USD
  // applies; with USD and CAD, or with no products, the size is 2 or 0 and the default applies.
  const currencies = new Set(data.products.map(({ currency }) => currency));
  return (
    <CurrencyProvider currency={currencies.size === 1 ? [...currencies][0] : defaultCurrency}>
      <div aria-busy={updating} className="grid gap-4 transition-opacity aria-busy:opacity-60">
        <ResultsPanel {...data} />
        <RepricerAnalyticsCharts series={data.series} />
        <ProductsPanel {...data} />
        <div className="grid items-start gap-4 @5xl/main:grid-cols-[2fr_1fr]">
          <ActivityPanel {...data} />
          <InventoryPanel {...data} />
        </div>
        <NotesPanel {...data} />
      </div>
    </CurrencyProvider>
  );
}

/**
 * With a channel or marketplace chosen, listings may exist outside the view, so the advice is to
 * widen the filters. Without one, the advice is to add listings.
 */
const NoListings = ({ hasFilters }: { hasFilters: boolean }) => (
  <EmptyState
    title={hasFilters ? "No repriced listings in this view" : "No listings in the repricer yet"}
    actions={
      <LinkButton href="/repricer" size="sm" variant="primary">
        Start repricing
      </LinkButton>
    }
  >
    {hasFilters
      ? "No listing in the repricer matches this channel and marketplace. Choose All and Every marketplace, or add listings to the repricer."
      : "Analytics measures the listings the repricer manages: their sales, profit, price changes and Buy Box share. Add your listings to the repricer first."}
  </EmptyState>
);
