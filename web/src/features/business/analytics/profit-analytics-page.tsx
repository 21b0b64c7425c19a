import { useIsFetching } from "@tanstack/react-query";
import type { ComponentType, ReactNode } from "react";
import { profitAnalyticsKeys } from "#core/api/operations/business-analytics.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { type AddressForm, useAddressState } from "#ui/hooks/use-address-state.ts";
import { PeriodBar } from "#ui/money/period-bar.tsx";
import { isValidProfitPeriod } from "#ui/money/profit-period.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Toolbar } from "#ui/page/toolbar.tsx";
import { Contained } from "#ui/status/contained.tsx";
import { BreakdownTab } from "./breakdown/breakdown-tab.tsx";
import { ProfitExportMenu } from "./export-menu.tsx";
import { ProfitOverviewTab } from "./overview/overview-tab.tsx";
import { PayoutsTab } from "./payouts/payouts-tab.tsx";
import { ProductProfitTab } from "./products/products-tab.tsx";
import {
  PROFIT_TAB_LABELS,
  PROFIT_TABS,
  type ProfitChoice,
  type ProfitTab,
  resolveProfitTab,
} from "./profit-tabs.ts";
import { SalesTab } from "./sales/sales-tab.tsx";
import { useProfitChoice } from "./use-profit-choice.ts";

const PROFIT_ANALYTICS_ABOUT =
  "Revenue, profit, fees and cash for any period, by product, category, brand and marketplace, from what Amazon posted and your own buy costs, with no estimates. Figures are as fresh as your latest sync or upload.";

const VIEWS: Record<ProfitTab, ComponentType<ProfitChoice>> = {
  overview: ProfitOverviewTab,
  products: ProductProfitTab,
  breakdown: BreakdownTab,
  sales: SalesTab,
  payouts: PayoutsTab,
};

const TAB_IN_ADDRESS: AddressForm<{ tab: ProfitTab }> = {
  read: (query) => ({ tab: resolveProfitTab(query.get("tab")) }),
  write: ({ tab }) => ({ tab: tab !== "overview" && tab }),
};

export function ProfitAnalyticsPage() {
  const [{ tab }, show] = useAddressState<{ tab: ProfitTab }>({ tab: "overview" }, TAB_IN_ADDRESS);
  return (
    <ProfitAnalyticsTabs
      tab={tab}
      onTab={(next) => show({ tab: next })}
      header={(tabs) => (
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
  onTab: (tab: ProfitTab) => void;
  header: (tabs: ReactNode) => ReactNode;
}

/** The period bar, and the open tab below it. */
function ProfitAnalyticsTabs({ tab, onTab, header }: ProfitAnalyticsTabsProps) {
  const { choice, setRange, setCompare, setStep } = useProfitChoice();
  const View = VIEWS[tab];
  return (
    <Tabs mode="tabs" value={tab} onValueChange={(value) => onTab(resolveProfitTab(value))}>
      {header(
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
          range={choice.range}
          onRange={setRange}
          compare={choice.compare}
          onCompare={setCompare}
          {...(tab === "overview" && { granularity: choice.step, onGranularity: setStep })}
          className="flex-1"
        />
        <div className="flex h-8 items-center pr-0.5">
          <ProfitExportMenu {...choice} />
        </div>
      </Toolbar>
      <TabsContent key={tab} value={tab}>
        {isValidProfitPeriod(choice.range) && (
          <FadedWhileLoading>
            <Contained thing="profit figures">
              <View {...choice} />
            </Contained>
          </FadedWhileLoading>
        )}
      </TabsContent>
    </Tabs>
  );
}

/** The old figures stay until the new ones arrive, and fade if that takes a while. */
function FadedWhileLoading({ children }: { children: ReactNode }) {
  const waiting = useIsFetching({
    queryKey: profitAnalyticsKeys.all,
    type: "active",
    predicate: ({ state }) => state.data === undefined,
  });
  return (
    <div
      aria-busy={waiting > 0 || undefined}
      className="@container grid gap-4 transition-opacity aria-busy:opacity-60 aria-busy:delay-300"
    >
      {children}
    </div>
  );
}
