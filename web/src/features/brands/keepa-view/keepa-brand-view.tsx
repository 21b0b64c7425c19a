/*
 * Shows Keepa's research on one brand, or the reason there is none yet. The profile query decides
 * between the two: a profile opens the tabbed view, a "not found" error starts research by itself,
 * and other errors get their own panel. One research object serves the automatic run, the buttons
 * in the panels and the dialog. Within the tabbed view, the eligibility answers and the CSV export
 * are shared between tabs.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { KeepaBrandProfile } from "#core/api/records/brands.ts";
import { isOutage } from "#core/page/recovery.ts";
import { useEligibilityCells } from "#features/eligibility/use-eligibility-cells.ts";
import { useAutoRun } from "#features/keepa/use-auto-run.ts";
import { EntityHeader } from "#features/sellers/entity-parts.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { brandLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Tabs } from "#ui/controls/tabs.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { getServiceMessage, showErrorToast } from "#ui/status/failure-toasts.ts";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { saveCsvText, toSavedBrand } from "../parts/brand-actions.ts";
import { formatTimeAgo } from "../parts/brand-format.ts";
import { BRAND_HEADER } from "../parts/brand-score.tsx";
import { type KeepaBrandResearch, useKeepaBrandResearch } from "../parts/use-keepa-brand-research.ts";
import { ViewSkeleton } from "../parts/view-skeleton.tsx";
import { getInitialTab, ViewTabsContent, ViewTabsList } from "../parts/view-tabs.tsx";
import { HeaderFigures, OverviewTab } from "./overview-tab.tsx";
import { CompetitionTab, PricingTab } from "./price-tabs.tsx";
import { buildKeepaBrandProductsCsv, getCsvFileName } from "./products.ts";
import { ProductsTab } from "./products-tab.tsx";
import { ReportsTab } from "./reports-tab.tsx";
import { KeepaBrandResearchButton } from "./research-button.tsx";
import { CategoriesTab, SellersTab } from "./sample-tabs.tsx";
import { TrendsTab } from "./trends-tab.tsx";

/**
 * The keys are the tab values and must match the keys of the views in ResearchedBrand; the texts
 * are the labels.
 */
const KEEPA_BRAND_TABS = {
  overview: "Overview",
  products: "Products",
  sellers: "Sellers",
  categories: "Categories",
  pricing: "Pricing",
  competition: "Competition",
  trends: "Historical Trends",
  reports: "Reports",
};

interface KeepaBrandViewProps {
  brand: string;
  initialTab: string | null;
}

export function KeepaBrandView({ brand, initialTab }: KeepaBrandViewProps) {
  // Retries are off because a brand that hasn't been researched is an expected answer here.
  // TanStack Query would otherwise repeat the request several times before the error appeared and
  // research could start.
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: qk.brandProfile(brand),
    queryFn: () => endpoints.brandProfile(brand),
    retry: false,
  });
  const research = useKeepaBrandResearch({ pageBrand: brand });
  // Errors that don't come from the API become null here, so they miss the special cases below and
  // end in the general error state.
  const apiError = isApiError(error) ? error : null;
  // Combined with !isFetching for the automatic run, so an old "not found" doesn't spend tokens
  // while the profile is being fetched again.
  const isMissing = apiError?.kind === "not_found";

  // This costs tokens, so it only runs once per visit, even if the view rerenders or refetches.
  useAutoRun(brand, () => void research.run(brand), isMissing && !isFetching);

  // The order matters: status 424 and "not found" are errors too, so they must be handled before
  // the general branch, which would offer a retry instead of their own panels.
  function renderFallback() {
    if (apiError?.status === 424)
      return <AuthorizationPendingPanel brand={brand} reason={apiError.reason || apiError.message} />;
    if (isMissing) return <NotResearchedPanel brand={brand} research={research} />;
    if (error)
      return <ErrorState dataName="the Keepa research" error={error} onRetry={() => void refetch()} />;
    // Reached without an error, which means the profile is still loading.
    return <ViewSkeleton rows={5} />;
  }
  // True for just those errors that renderFallback shows as an ErrorState. The header then drops
  // its line about Keepa research, but keeps it while loading and in the 424 and "not found"
  // cases.
  const hasFailed = error && !isMissing && apiError?.status !== 424;

  // A profile that is already loaded stays on screen when a refetch fails because of an outage.
  // With another error, such as "not found", the fallback takes its place. The dialog sits outside
  // this choice, so it can open over either view.
  return (
    <div>
      {data && (!error || isOutage(error)) ? (
        <ResearchedBrand initialTab={initialTab} profile={data} research={research} />
      ) : (
        <>
          <EntityHeader
            name={brand}
            meta={!hasFailed && "Keepa research across the products Keepa tracks."}
          />
          {renderFallback()}
        </>
      )}
      {research.dialog}
    </div>
  );
}

/**
 * Offers no research button, as status 424 means the request is refused for now; the link leads to
 * the Amazon view of the same brand instead.
 */
const AuthorizationPendingPanel = ({ brand, reason }: { brand: string; reason: string }) => (
  <Panel title="Keepa research is awaiting authorization" bodyClassName="grid gap-2 text-copy text-ink-2">
    <p>{reason}</p>
    <p>
      Keepa brand research is built and runs once Keepa confirms the subscription covers this use and the
      compliance review is recorded. Your{" "}
      <TextLink href={brandLink(brand, "amazon")}>Amazon-observed view</TextLink> of this brand is still
      available.
    </p>
  </Panel>
);

/**
 * The automatic run happens once per visit, so this button is how the user starts research from
 * here after that. It uses the same research object, and so the same dialog.
 */
const NotResearchedPanel = ({ brand, research }: { brand: string; research: KeepaBrandResearch }) => (
  <Panel title="Keepa research">
    <EmptyState
      title="Not researched through Keepa yet"
      actions={<KeepaBrandResearchButton label="Research with Keepa" brand={brand} research={research} />}
    >
      Research starts by itself when you open a brand (above your Keepa token threshold it asks first). It
      looks up every product Keepa tracks under “{brand}” (aggregate prices, ratings, sellers, Amazon share)
      and a sample of its best-ranked products with a year of history.
    </EmptyState>
  </Panel>
);

/**
 * Mounted only once there is a profile, so its hooks can read the products without checking for
 * one. The name comes from the profile, which may be spelled differently from the brand in the
 * page's address.
 */
function ResearchedBrand({
  initialTab,
  profile,
  research,
}: Pick<KeepaBrandViewProps, "initialTab"> & { profile: KeepaBrandProfile; research: KeepaBrandResearch }) {
  // The initial tab counts only on mount; a later change of the prop doesn't move the user to
  // another tab.
  const [tab, setTab] = useState(getInitialTab(KEEPA_BRAND_TABS, initialTab));
  // Called here rather than in the Products tab, because the export needs the same answers and can
  // also be started from Reports.
  const eligibilityCells = useEligibilityCells(
    profile.products.map(({ asin }) => asin),
    {
      onError: (error) => showErrorToast(error, getServiceMessage(error, "Couldn't check eligibility")),
    },
  );
  // Reads the cells when clicked, so the file reflects the eligibility answers held at the latest
  // render.
  const exportProducts = () =>
    saveCsvText(getCsvFileName(profile), buildKeepaBrandProductsCsv(profile, eligibilityCells.cell));

  // Each view is only an element here; creating it doesn't render it, so ViewTabsContent decides
  // what mounts. The list and the content both sit inside Tabs, which holds the selected value.
  return (
    <>
      <EntityHeader
        name={profile.brand}
        meta={
          <TimeDependentText
            getText={() =>
              `${profile.main_category ?? "Category unknown"} · researched ${formatTimeAgo(profile.researched_at)} · ${formatInteger(profile.tokens)} Keepa tokens`
            }
          />
        }
        stats={BRAND_HEADER.hasFigures && <HeaderFigures profile={profile} />}
        actions={
          <>
            <SaveToFolderButton size="md" item={toSavedBrand(profile.brand, { source: "keepa" })} />
            <KeepaBrandResearchButton label="Research again" brand={profile.brand} research={research} />
          </>
        }
      />
      <Tabs mode="tabs" value={tab} onValueChange={setTab}>
        <Panel
          title="Keepa data, kept apart from your Amazon observations"
          bodyClassName="text-copy text-ink-2"
        >
          <p>{profile.coverage_note}</p>
          <p>{profile.sample_note}</p>
        </Panel>
        <ViewTabsList aria-label="Keepa brand views" labels={KEEPA_BRAND_TABS} />
        <ViewTabsContent
          views={{
            overview: <OverviewTab profile={profile} />,
            products: (
              <ProductsTab profile={profile} eligibilityCells={eligibilityCells} onExport={exportProducts} />
            ),
            sellers: <SellersTab profile={profile} />,
            categories: <CategoriesTab profile={profile} />,
            pricing: <PricingTab profile={profile} />,
            competition: <CompetitionTab profile={profile} />,
            trends: <TrendsTab profile={profile} />,
            reports: <ReportsTab profile={profile} research={research} onExport={exportProducts} />,
          }}
        />
      </Tabs>
    </>
  );
}
