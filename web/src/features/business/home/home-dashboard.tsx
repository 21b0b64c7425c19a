/*
 * Lays out the dashboard and owns the selected period. The period is restored from browser
 * storage, passed to a single data hook, and the result goes to the header, the checklist and the
 * tiles as one object, so they all show the same period. A change made in the header or in the key
 * figures goes back through the same setter, which updates the state and the storage.
 */
import { useState } from "react";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import { Surface } from "#ui/page/surface.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { HOME_PERIODS, type HomePeriod, useHomeDashboardData } from "./data/use-home-dashboard-data.ts";
import { HomeHeader } from "./header/home-header.tsx";
import { NamePrompt } from "./header/name-prompt.tsx";
import { SetupChecklist } from "./header/setup-checklist.tsx";
import { HomeKeyFiguresTile } from "./money/key-figures-tile.tsx";
import { ProfitOverTimeTile } from "./money/profit-over-time-tile.tsx";
import { SalesSplitTile } from "./money/sales-split-tile.tsx";
import { TopProductsTile } from "./money/top-products-tile.tsx";
import { DataConnectionsTile } from "./work/data-connections-tile.tsx";
import { InventoryHealthTile } from "./work/inventory-health-tile.tsx";
import { LeadPipelineTile } from "./work/lead-pipeline-tile.tsx";
import { RecentLeadsTile } from "./work/recent-leads-tile.tsx";
import { WorkQueueTile } from "./work/work-queue-tile.tsx";

const PERIOD_KEY = "zq.home.period";

function useHomePageModel() {
  // The initializer reads the storage only on the first render. If nothing is stored, or the value
  // is no longer one of the known periods, the dashboard starts with 30 days.
  const [period, setPeriodState] = useState(
    () => findKnownValue(HOME_PERIODS, readStorage(PERIOD_KEY)) ?? "30d",
  );
  const dashboard = useHomeDashboardData(period);

  // Both calls are needed: the state updates the open page, and the stored value is only read when
  // the dashboard mounts again.
  function setPeriod(next: HomePeriod) {
    setPeriodState(next);
    writeStorage(PERIOD_KEY, next);
  }

  return { dashboard, setPeriod };
}

export function HomeDashboard() {
  const { dashboard, setPeriod } = useHomePageModel();
  return (
    <div className="@container grid gap-4">
      <HomeHeader dashboard={dashboard} setPeriod={setPeriod} />
      <NamePrompt />
      <SetupChecklist dashboard={dashboard} />
      <RetryErrorBoundary contentName="your profit figures">
        <HomeKeyFiguresTile dashboard={dashboard} setPeriod={setPeriod} />
      </RetryErrorBoundary>
      <div data-testid="ov-grid" className="grid gap-4 *:col-span-full @5xl:grid-cols-12">
        <ProfitOverTimeTile dashboard={dashboard} className="@5xl:col-span-8" />
        <WorkQueueTile
          dashboard={dashboard}
          className="px-4 py-2 aura:px-5 @5xl:col-span-4 @5xl:pt-4 @5xl:pr-2! @5xl:pb-0 @5xl:pl-3! @5xl:aura:pt-5"
        />
        <Surface
          aria-label="Business at a glance"
          padding="none"
          className="grid divide-rule @max-4xl:divide-y @4xl:grid-cols-3 @4xl:divide-x"
        >
          <LeadPipelineTile dashboard={dashboard} />
          <InventoryHealthTile dashboard={dashboard} />
          <SalesSplitTile dashboard={dashboard} />
        </Surface>
        <RecentLeadsTile dashboard={dashboard} className="@5xl:col-span-7" />
        <TopProductsTile dashboard={dashboard} className="@5xl:col-span-5" />
        <DataConnectionsTile dashboard={dashboard} className="px-4 pt-2 aura:px-5" />
      </div>
    </div>
  );
}
