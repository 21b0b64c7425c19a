/*
 * Renders three market tools as tabs under one header, with the starting tab and ASIN taken from
 * the query string. The page component turns `tab` and `asin` into props and a key. The inner
 * component then keeps the selected tab in local state, so clicking a tab doesn't change the URL.
 * Of the three tools, only the buy-box one receives the ASIN.
 */
import { useState } from "react";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { BuyBoxCompetitionTab } from "../competition/buy-box-competition-tab.tsx";
import { ListingKeywordsTab } from "../keywords/listing-keywords-tab.tsx";
import { SearchTermReportsTab } from "../search-terms/search-term-reports-tab.tsx";

/**
 * The order here is the order of the tabs on screen. MarketTab is derived from it, so a new entry
 * fails type checking until TAB_LABELS has its label, but its TabsContent has to be added by hand.
 */
const MARKET_TABS = ["buy-box", "keywords", "search-terms"] as const;
type MarketTab = (typeof MARKET_TABS)[number];

const TAB_LABELS: Record<MarketTab, string> = {
  "buy-box": "Buy Box & competition",
  keywords: "Listing keywords",
  "search-terms": "What shoppers search",
};

const toMarketTab = (text: string) => findKnownValue(MARKET_TABS, text) ?? "buy-box";

/** The URL only sets the initial tab and ASIN. A link to another tab or ASIN resets the page. */
export function MarketAnalysisPage() {
  const searchParams = useSearchParams();
  const tab = toMarketTab(searchParams.get("tab") ?? "");
  const asin = searchParams.get("asin") ?? "";
  // State set from props is read on mount only, so the key must change to make a new link take
  // effect.
  return <MarketAnalysisTabs key={`${tab} ${asin}`} initialTab={tab} initialAsin={asin} />;
}

function MarketAnalysisTabs({ initialTab, initialAsin }: { initialTab: MarketTab; initialAsin: string }) {
  const [tab, setTab] = useState(initialTab);
  return (
    <Tabs value={tab} onValueChange={(next) => setTab(toMarketTab(next))} className="gap-0">
      <PageHeader
        title="Market Analysis"
        description="Featured Offer (Buy Box) and competition for any ASIN, keyword checks for a listing, and what shoppers search for in your categories."
        tabs={
          <TabsList aria-label="Market Analysis views">
            {MARKET_TABS.map((value) => (
              <TabsTrigger key={value} value={value}>
                {TAB_LABELS[value]}
              </TabsTrigger>
            ))}
          </TabsList>
        }
      />
      <TabsContent value="buy-box">
        <BuyBoxCompetitionTab initialAsin={initialAsin} />
      </TabsContent>
      <TabsContent value="keywords">
        <ListingKeywordsTab />
      </TabsContent>
      <TabsContent value="search-terms">
        <SearchTermReportsTab />
      </TabsContent>
    </Tabs>
  );
}
