/*
 * Loads one observed brand by name and shows its header and tabs, or explains why there is nothing
 * to show. The view owns the query, the selected tab and the brand handed to the research dialog,
 * while the components below it receive data and report back through callbacks. Two spellings of
 * the name are in play: the URL's goes into the query and the report link, and the record's is
 * used for display, saving and repeated research.
 */
import { useQuery } from "@tanstack/react-query";
import { FileText, RefreshCw, Search } from "lucide-react";
import { type ReactNode, useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { BrandRow, ObservedBrand } from "#core/api/records/brands.ts";
import { isOutage } from "#core/page/recovery.ts";
import { formatCountOrUnknown } from "#features/sellers/entity-format.ts";
import { EntityHeader, EntityStat } from "#features/sellers/entity-parts.tsx";
import { OpportunityVerdict } from "#features/sellers/opportunity-score.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatPercent } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Tabs } from "#ui/controls/tabs.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { getBrandReportUrl, toSavedBrand } from "../parts/brand-actions.ts";
import {
  formatCategories,
  formatDecimalOrUnknown,
  formatNumberOrUnknown,
  formatPriceRange,
  formatTimeAgo,
  priceOrUnknown,
} from "../parts/brand-format.ts";
import { BRAND_HEADER } from "../parts/brand-score.tsx";
import { ResearchBrandDialog } from "../parts/research-brand-dialog.tsx";
import { ViewSkeleton } from "../parts/view-skeleton.tsx";
import { getInitialTab, ViewTabsContent, ViewTabsList } from "../parts/view-tabs.tsx";
import {
  CompetitionTab,
  MarketplacesTab,
  PromotionsTab,
  ReportsTab,
  SearchTermsTab,
} from "./information-tabs.tsx";
import { ObservedBrandOverview } from "./observed-brand-overview.tsx";
import { CategoriesTab } from "./observed-categories.tsx";
import { ObservedProductsList } from "./observed-products-list.tsx";
import { SellersTab } from "./observed-sellers.tsx";

/**
 * The keys are the tab values. They have to match the keys of views in BrandTabs and the names
 * that the overview passes to onTabChange, so renaming one means changing it in those places too.
 */
const OBSERVED_BRAND_TABS = {
  overview: "Overview",
  products: "Products",
  sellers: "Sellers",
  subcategories: "Categories",
  market: "Pricing & Competition",
  "search-terms": "Search Terms",
  marketplaces: "Marketplaces",
  promotions: "Promotions",
  reports: "Reports",
};

/**
 * Stands under the brand name when nothing was observed; the first layout leaves that line empty.
 */
const UNOBSERVED_SUBTITLE = byLayout("", "Observed through your Amazon connection");

interface ObservedBrandViewProps {
  brand: string;
  initialTab: string | null;
  /** Shown instead of the message that no products were observed. */
  unobservedContent?: ReactNode;
}

export function ObservedBrandView({ brand, initialTab, unobservedContent }: ObservedBrandViewProps) {
  // TanStack Query by default repeats a failed request several times, with growing delays, before
  // it reports the error. With retry off, an unobserved brand gets its explanation after one
  // request instead of a long skeleton.
  const { data, error, refetch } = useQuery({
    queryKey: qk.brand(brand),
    queryFn: () => endpoints.brand(brand),
    retry: false,
  });
  // The prop only seeds the state, so a later change of initialTab doesn't move the user to
  // another tab while this view stays mounted. Because the state lives above the tabs, the chosen
  // tab also survives when they are replaced by the fallback for a time.
  const [tab, setTab] = useState(getInitialTab(OBSERVED_BRAND_TABS, initialTab));
  // Holds the name that the dialog starts with, and null when no research has been asked for. Both
  // the header button and the empty panel set it.
  const [dialogBrand, setDialogBrand] = useState<string | null>(null);
  // A brand without observations arrives as an error of this kind. It is treated as an ordinary
  // state with its own content, not as a failure.
  const isUnobserved = isApiError(error) && error.kind === "not_found";

  // Not found has to be tested first: it is an error too, and the next line would offer a retry
  // where the user needs a way to research the brand. Because of ||, content that is null or false
  // also gives way to the default panel. With no error left, the first read is still under way.
  function renderFallback() {
    if (isUnobserved)
      return unobservedContent || <NotObservedPanel brand={brand} onResearch={setDialogBrand} />;
    if (error) return <ErrorState dataName="this brand" error={error} onRetry={() => void refetch()} />;
    return <ViewSkeleton rows={7} />;
  }

  // A refetch can fail while the earlier record is still held. The record stays on screen only if
  // the failure counts as an outage; after another error, such as the brand no longer being found,
  // the fallback replaces it.
  return (
    <div>
      {data && (!error || isOutage(error)) ? (
        <>
          <ObservedBrandHeader brand={brand} summary={data.summary} onResearch={setDialogBrand} />
          <BrandTabs brand={brand} record={data} tab={tab} onTabChange={setTab} />
        </>
      ) : (
        <>
          <EntityHeader name={brand} meta={isUnobserved && String(UNOBSERVED_SUBTITLE)} />
          {renderFallback()}
        </>
      )}
      {/* Rendered outside both views, so that the dialog's summary stays open when the research replaces one view
         with the other. */}
      <ResearchBrandDialog initial={dialogBrand} onClose={() => setDialogBrand(null)} />
    </div>
  );
}

interface ResearchProps {
  /** The name as spelled in the URL. */
  brand: string;
  onResearch: (brand: string) => void;
}

/**
 * Starts the research with the URL's spelling, since there is no record here to take another one
 * from.
 */
const NotObservedPanel = ({ brand, onResearch }: ResearchProps) => (
  <Panel title="Brand overview">
    <EmptyState
      title={`No observed products for “${brand}” yet`}
      actions={
        <Button size="sm" variant="amazon" onClick={() => onResearch(brand)}>
          <Search aria-hidden="true" />
          Research this brand
        </Button>
      }
    >
      Zanquill only shows brands from products your workspace has observed. Research the brand to search
      Amazon's catalog for it and check its offers.
    </EmptyState>
  </Panel>
);

/**
 * The meta line is passed as a function and not as finished text, which lets the "last observed"
 * age be worked out again as time passes. Research again starts from the record's spelling of the
 * brand, while the report link keeps the one from the URL, the same name the view's query was made
 * with.
 */
const ObservedBrandHeader = ({ brand, summary, onResearch }: ResearchProps & { summary: BrandRow }) => (
  <EntityHeader
    name={summary.brand}
    image={summary.image}
    meta={
      <TimeDependentText
        getText={() =>
          `${formatCategories(summary)} · ${formatCountOrUnknown(summary.products)} observed products · last observed ${formatTimeAgo(summary.last_observed_at)}`
        }
      />
    }
    stats={BRAND_HEADER.hasFigures && <HeaderFigures summary={summary} />}
    actions={
      <>
        <SaveToFolderButton size="md" item={toSavedBrand(summary.brand)} />
        <LinkButton href={getBrandReportUrl(brand)}>
          <FileText aria-hidden="true" />
          Report
        </LinkButton>
        <Button variant="amazon" onClick={() => onResearch(summary.brand)}>
          <RefreshCw aria-hidden="true" />
          Research again
        </Button>
      </>
    }
  />
);

/**
 * The notes on range and fulfillment are built only when their formatted text isn't empty, so
 * "Range" or "fulfilled by Amazon" doesn't appear without a figure. The test is on the text and
 * not on the number, so a share shown as "0%" would still get its note.
 */
function HeaderFigures({ summary }: { summary: BrandRow }) {
  const range = formatPriceRange(summary);
  const fbaPercent = formatPercent(summary.fba_pct, 0);
  return (
    <>
      <EntityStat
        label="Opportunity"
        value={formatDecimalOrUnknown(summary.opportunity, " / 10")}
        reason="Not enough observations to score yet"
        note={<OpportunityVerdict score={summary.opportunity} />}
      />
      <EntityStat
        label="Products observed"
        value={formatCountOrUnknown(summary.products)}
        note={`${formatCountOrUnknown(summary.priced_products)} with an observed price`}
      />
      <EntityStat
        label="Average price"
        value={priceOrUnknown(summary.avg_price)}
        reason="No observed price"
        note={range && `Range ${range}`}
      />
      <EntityStat
        label="Avg competing offers"
        value={formatNumberOrUnknown(summary.avg_offers)}
        reason="Offers not checked"
        note={fbaPercent && `${fbaPercent} fulfilled by Amazon`}
      />
    </>
  );
}

interface BrandTabsProps {
  brand: string;
  record: ObservedBrand;
  tab: string;
  onTabChange: (tab: string) => void;
}

/**
 * The views object creates an element for each tab on every render, but a component does no work
 * until its element is rendered, and ViewTabsContent decides which ones are. The tab is controlled
 * from outside, so the "View all" buttons in the overview and the tab list change the same state.
 */
const BrandTabs = ({ brand, record, tab, onTabChange }: BrandTabsProps) => (
  <Tabs mode="tabs" value={tab} onValueChange={onTabChange}>
    <ViewTabsList aria-label="Brand views" labels={OBSERVED_BRAND_TABS} />
    <ViewTabsContent
      views={{
        overview: <ObservedBrandOverview record={record} onTabChange={onTabChange} />,
        products: <ObservedProductsList brand={record.summary.brand} products={record.products} />,
        sellers: <SellersTab record={record} />,
        subcategories: <CategoriesTab record={record} />,
        market: <CompetitionTab products={record.products} />,
        "search-terms": <SearchTermsTab />,
        marketplaces: <MarketplacesTab />,
        promotions: <PromotionsTab />,
        reports: <ReportsTab brand={record.summary.brand} href={getBrandReportUrl(brand)} />,
      }}
    />
  </Tabs>
);
