/*
 * Shows one profit view at a time under a shared header and period toolbar. The open tab is kept
 * in the URL: choosing a trigger writes it there, and the new value comes back down as a prop that
 * picks the view. The period selection comes from one hook call and goes to the period bar, the
 * export menu and the view alike, so an export covers the period on screen. The view is mounted
 * only while the chosen range is valid.
 */
import { useIsFetching } from "@tanstack/react-query";
import type { ComponentType, ReactNode } from "react";
import { profitAnalyticsKeys } from "#core/api/operations/business-analytics.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import { PeriodBar } from "#ui/money/period-bar.tsx";
import { isValidProfitPeriod } from "#ui/money/profit-period.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Toolbar } from "#ui/page/toolbar.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { BreakdownTab } from "./breakdown/breakdown-tab.tsx";
import { ProfitExportMenu } from "./export-menu.tsx";
import { ProfitOverviewTab } from "./overview/overview-tab.tsx";
import { PayoutsTab } from "./payouts/payouts-tab.tsx";
import { ProductProfitTab } from "./products/products-tab.tsx";
import {
  type PeriodSelection,
  PROFIT_TAB_LABELS,
  PROFIT_TABS,
  type ProfitTab,
  resolveProfitTab,
} from "./profit-tabs.ts";
import { SalesTab } from "./sales/sales-tab.tsx";
import { usePeriodSelection } from "./use-period-selection.ts";

const PROFIT_ANALYTICS_ABOUT =
  "Revenue, profit, fees and cash for any period, by product, category, brand and marketplace, from what Amazon posted and your own buy costs, with no estimates. Figures are as fresh as your latest sync or upload.";

/**
 * The Record type makes the compiler reject a new tab that has no view here. Every view takes the
 * whole period selection as its props.
 */
const TAB_VIEWS: Record<ProfitTab, ComponentType<PeriodSelection>> = {
  overview: ProfitOverviewTab,
  products: ProductProfitTab,
  breakdown: BreakdownTab,
  sales: SalesTab,
  payouts: PayoutsTab,
};

const TAB_URL_FORMAT: UrlFormat<{ tab: ProfitTab }> = {
  // Any query value is accepted: a missing or unknown tab becomes "overview", so the page has a
  // view to show whatever the link says.
  read: (query) => ({ tab: resolveProfitTab(query.get("tab")) }),
  // The default tab is written as false instead of its name. Nothing is lost by that, because read
  // turns a missing tab back into "overview".
  write: ({ tab }) => ({ tab: tab !== "overview" && tab }),
};

export function ProfitAnalyticsPage() {
  const [{ tab }, setUrlState] = useUrlState<{ tab: ProfitTab }>({ tab: "overview" }, TAB_URL_FORMAT);
  return (
    <ProfitAnalyticsTabs
      tab={tab}
      onTabChange={(next) => setUrlState({ tab: next })}
      renderHeader={(tabs) => (
        <PageHeader
          title="Profit Analytics"
          plane="amazon"
          description="What Amazon posted, minus your buy costs. No estimates."
          about={PROFIT_ANALYTICS_ABOUT}
          className="mb-0"
          tabs={tabs}
        />
      )}
    />
  );
}

interface ProfitAnalyticsTabsProps {
  tab: ProfitTab;
  onTabChange: (tab: ProfitTab) => void;
  /**
   * Gets the tab triggers and returns the header around them. This lets the caller design the
   * header while the triggers still render inside the Tabs element they belong to.
   */
  renderHeader: (tabs: ReactNode) => ReactNode;
}

/** The period bar, and the open tab below it. */
function ProfitAnalyticsTabs({ tab, onTabChange, renderHeader }: ProfitAnalyticsTabsProps) {
  const { selection, setRange, setCompare, setStep } = usePeriodSelection();
  // Capitalised because JSX treats a lowercase tag as an HTML element.
  const View = TAB_VIEWS[tab];
  // The chart step control is passed to the bar on the overview tab only, though the step stays
  // part of the selection on the others. An invalid range hides the view but not the bar, so the
  // user can still correct the dates. The key on TabsContent remounts the content on a tab change,
  // which also discards an error caught in the previous tab.
  return (
    <Tabs mode="tabs" value={tab} onValueChange={(value) => onTabChange(resolveProfitTab(value))}>
      {renderHeader(
        <TabsList aria-label="Profit Analytics views">
          {PROFIT_TABS.map((value) => (
            <TabsTrigger key={value} value={value}>
              {PROFIT_TAB_LABELS[value]}
            </TabsTrigger>
          ))}
        </TabsList>,
      )}
      <Toolbar label="Period and export" sticky className="flex-nowrap items-start sleek:rounded-panel">
        <PeriodBar
          range={selection.range}
          onRange={setRange}
          compare={selection.compare}
          onCompare={setCompare}
          {...(tab === "overview" && { granularity: selection.step, onGranularity: setStep })}
          className="flex-1"
        />
        <div className="flex h-8 items-center pr-0.5">
          <ProfitExportMenu {...selection} />
        </div>
      </Toolbar>
      <TabsContent key={tab} value={tab}>
        {isValidProfitPeriod(selection.range) && (
          <LoadingFade>
            <RetryErrorBoundary contentName="profit figures">
              <View {...selection} />
            </RetryErrorBoundary>
          </LoadingFade>
        )}
      </TabsContent>
    </Tabs>
  );
}

/** The old figures stay until the new ones arrive, and fade if that takes a while. */
function LoadingFade({ children }: { children: ReactNode }) {
  const loadingCount = useIsFetching({
    queryKey: profitAnalyticsKeys.all,
    type: "active",
    // Counts just the queries that have no data yet. Refetching figures that are already loaded
    // therefore doesn't dim the page.
    predicate: ({ state }) => state.data === undefined,
  });
  // With nothing loading, undefined removes the aria-busy attribute, and the aria-busy styles go
  // with it. The delay is one of those styles, so dimming waits 300 ms but full opacity starts to
  // return at once.
  return (
    <div
      aria-busy={loadingCount > 0 || undefined}
      className="@container grid gap-4 transition-opacity aria-busy:opacity-60 aria-busy:delay-300"
    >
      {children}
    </div>
  );
}
