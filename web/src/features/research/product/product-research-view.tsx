/*
 * Lays out the page for a product that has an analysis: header with facts and actions, decision
 * panel, and tabs. The page state supplies the inputs and the requests, while the analysis
 * supplies the figures. Risk flags and the cost are worked out once here and handed down, so that
 * the parts can't disagree. If new figures fail to load, an error appears above the panel, and a
 * ref callback keeps the field that the user is typing in from moving.
 */
import { RotateCw } from "lucide-react";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { useIpRiskCheck } from "#features/ip-risk/use-ip-risk-check.ts";
import { costInputState } from "#features/profit/product-helpers.ts";
import { formatDateTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { ProductActionBar } from "../product-actions.tsx";
import { ProductHeader } from "../product-header.tsx";
import { useRecordRecentProduct } from "../recent-products.ts";
import { BuyDecisionPanel } from "./decision/buy-decision-panel.tsx";
import { buildProductFlags } from "./flags/build-flags.ts";
import { RisksTab } from "./flags/risks-tab.tsx";
import { ProductHistoryTab } from "./history/history-tab.tsx";
import { KeepaReportButton } from "./keepa-report-button.tsx";
import { ProductOverview } from "./overview/product-overview.tsx";
import { ProductFacts } from "./product-facts.tsx";
import { SettingsSetupNotice } from "./settings-setup-notice.tsx";
import { ProductAssistantTab } from "./tabs/assistant-tab.tsx";
import { ProductNotesTab } from "./tabs/notes-tab.tsx";
import { ProductOffersTab } from "./tabs/offers-tab.tsx";
import { ProductOpportunityTab } from "./tabs/opportunity-tab.tsx";
import { ProductTabList } from "./tabs/product-tab-list.tsx";
import { ProfitTab } from "./tabs/profit-tab.tsx";
import { useProductTabs } from "./tabs/use-product-tabs.ts";
import type { ProductPageState } from "./use-product-analysis.ts";

/**
 * The analysis is passed separately because the one in the page state can be missing. The page
 * renders this view only once it has one, so nothing below needs to check.
 */
interface ProductResearchViewProps {
  pageState: ProductPageState;
  analysis: ProductAnalysis;
}

export function ProductResearchView({ pageState, analysis }: ProductResearchViewProps) {
  const { asin, askFirst, inputs, research, amountErrors } = pageState;
  const { title, brand } = analysis.catalog;
  const tabs = useProductTabs();
  // Null and an empty string are different here: null means that no cost was given, while an empty
  // string still counts as an input.
  const cost = costInputState(inputs.cost !== null, inputs.cost ?? "", research.data?.quick_info.cost_price);
  useRecordRecentProduct({ asin, title, brand });
  // The check lives above the tabs because both the flags and the risks tab depend on it. The
  // flags are rebuilt when its state changes.
  const ipRiskCheck = useIpRiskCheck({ asin });
  const flags = buildProductFlags(analysis, ipRiskCheck.state);

  // The overview and the assistant get callbacks and inputs from here, so a typed cost reaches the
  // assistant without being saved first.
  const contentByTab = {
    overview: <ProductOverview analysis={analysis} flags={flags} onOpen={tabs.openProductTab} />,
    profit: <ProfitTab analysis={analysis} />,
    offers: <ProductOffersTab offers={analysis.offers} error={analysis.offers_error} />,
    history: <ProductHistoryTab asin={asin} />,
    eligibility: (
      <RisksTab flags={flags} eligibility={analysis.eligibility} ipRiskCheck={ipRiskCheck} tabs={tabs} />
    ),
    opportunity: <ProductOpportunityTab opportunity={analysis.opportunity} />,
    notes: <ProductNotesTab asin={asin} />,
    assistant: <ProductAssistantTab asin={asin} cost={cost.value} saleTerms={inputs.query} />,
  };

  // The error about the figures is left out while the cost or price is invalid, because then the
  // amount itself is what needs correcting. The decision panel stays in place below the error,
  // with the last analysis.
  return (
    <div className="grid gap-page">
      <ProductHeader
        catalog={analysis.catalog}
        facts={<ProductFacts analysis={analysis} />}
        actions={
          <ProductActionBar
            analysis={analysis}
            cost={cost.value}
            salePrice={inputs.salePrice}
            fulfillment={inputs.fulfillment}
            askFirst={askFirst}
          />
        }
      />
      {research.error && !amountErrors.cost && !amountErrors.price ? (
        <Surface as="div" padding="none" ref={keepFieldInPlace}>
          <ErrorState
            dataName="the figures for these inputs"
            error={research.error}
            onRetry={research.refetchStored}
          />
        </Surface>
      ) : null}
      <BuyDecisionPanel
        pageState={pageState}
        analysis={analysis}
        flags={flags}
        cost={cost}
        onOpenProfit={() => tabs.openProductTab("profit")}
        notice={<SettingsSetupNotice />}
        footer={<SavedAnalysisFooter pageState={pageState} analysis={analysis} />}
      />
      <ProductTabList tabs={tabs} contentByTab={contentByTab} />
    </div>
  );
}

/**
 * A `ref` callback for a message that can appear above a field. Scrolls by the message's height, so that the field
 * doesn't move while the user types in it. The browser only does this if nothing above the message is in view.
 */
function keepFieldInPlace(message: HTMLElement) {
  // React calls this when the message appears, and calls the returned function when it goes away.
  // It must stay a module-level function: an inline one would be new on each render, and React
  // would then run the cleanup and the scroll each time.
  const { previousElementSibling: previous, nextElementSibling: next } = message;
  const getTop = (element: Element) => element.getBoundingClientRect().top;
  const isPreviousInView = previous !== null && previous.getBoundingClientRect().bottom > 0;
  // The distance between the two tops includes the grid gap. With the message at 300 and the panel
  // at 380, the page scrolls by 80, and the field stays where it was. Nothing happens unless the
  // focus is inside the panel.
  if (isPreviousInView && next?.contains(document.activeElement))
    scrollBy({ top: getTop(next) - getTop(message), behavior: "instant" });
  return () => {
    const field = document.activeElement;
    if (!field || !next?.contains(field)) return;
    // Measured before the page closes the gap, and again in the next frame. If the field moves
    // from 380 to 300, the page scrolls by -80. If the browser has already corrected the position,
    // the difference is 0 and nothing moves.
    const top = getTop(field);
    requestAnimationFrame(() => scrollBy({ top: getTop(field) - top, behavior: "instant" }));
  };
}

/**
 * Shows when the figures were retrieved, and falls back to the raw value if the date can't be
 * formatted. The button is disabled during a run, so a second one can't be started from here.
 */
const SavedAnalysisFooter = ({ pageState: { asin, research, run }, analysis }: ProductResearchViewProps) => (
  <div className="flex flex-wrap content-center items-center justify-between gap-x-4 gap-y-1.5 @5xl:justify-end">
    <p className="text-ink-3 text-label @5xl:w-full @5xl:text-right">
      <ExplainText why="A new cost re-prices it here, by arithmetic. A new sale price also gets Amazon's fees at that price.">
        Saved analysis
      </ExplainText>
      {" · "}
      {formatDateTime(analysis.retrieved_at) ?? analysis.retrieved_at}
    </p>
    <div className="flex flex-wrap items-center gap-2 @5xl:justify-end">
      <Button type="button" size="sm" loading={research.running} disabled={research.running} onClick={run}>
        <RotateCw aria-hidden="true" />
        {research.running ? "Running…" : "Run again on Amazon"}
      </Button>
      <KeepaReportButton asin={asin} quiet />
    </div>
  </div>
);
