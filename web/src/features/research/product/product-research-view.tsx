import { RotateCw } from "lucide-react";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { costInputState } from "#features/profit/product-helpers.ts";
import { Button } from "#ui/button.tsx";
import { ExplainText } from "#ui/explain.tsx";
import { formatDateTime } from "#ui/format.ts";
import { ErrorState } from "#ui/states.tsx";
import { Surface } from "#ui/surface.tsx";
import { ProductHeader } from "../product-header.tsx";
import { useRecordRecentProduct } from "../recent-products.ts";
import { BuyDecisionPanel } from "./decision/buy-decision-panel.tsx";
import { SettingsSetupNotice } from "./settings-setup-notice.tsx";
import { ProductTabList } from "./tabs/product-tab-list.tsx";
import { ProfitTab } from "./tabs/profit-tab.tsx";
import { useProductTabs } from "./tabs/use-product-tabs.ts";
import type { ProductState } from "./use-product-analysis.ts";

interface ProductResearchViewProps {
  product: ProductState;
  analysis: ProductAnalysis;
}

/** The analysed product. */
export function ProductResearchView({ product, analysis }: ProductResearchViewProps) {
  const { asin, inputs, research } = product;
  const { title, brand } = analysis.catalog;
  const tabs = useProductTabs();
  const cost = costInputState(inputs.cost !== null, inputs.cost ?? "", research.data?.quick_info.cost_price);
  useRecordRecentProduct({ asin, title, brand });

  return (
    <div className="grid gap-page">
      <ProductHeader catalog={analysis.catalog} />
      {research.error ? (
        <Surface as="div" padding="none">
          <ErrorState
            thing="the figures for these inputs"
            error={research.error}
            onRetry={research.refetchStored}
          />
        </Surface>
      ) : null}
      <BuyDecisionPanel
        product={product}
        analysis={analysis}
        cost={cost}
        onOpenProfit={() => tabs.openProductTab("profit")}
        notice={<SettingsSetupNotice />}
        footer={<SavedAnalysis product={product} analysis={analysis} />}
      />
      <ProductTabList tabs={tabs}>
        {tabs.tab === "profit" && <ProfitTab analysis={analysis} />}
      </ProductTabList>
    </div>
  );
}

const SavedAnalysis = ({ product: { research, run }, analysis }: ProductResearchViewProps) => (
  <div className="flex flex-wrap content-center items-center justify-between gap-x-4 gap-y-1.5 @5xl:justify-end">
    <p className="text-ink-3 text-label @5xl:w-full @5xl:text-right">
      <ExplainText why="A new cost re-prices it here, by arithmetic. A new sale price also gets Amazon's fees at that price.">
        Saved analysis
      </ExplainText>
      {" · "}
      {formatDateTime(analysis.retrieved_at) ?? analysis.retrieved_at}
    </p>
    <div className="flex gap-2">
      <Button type="button" size="sm" loading={research.running} disabled={research.running} onClick={run}>
        <RotateCw aria-hidden="true" />
        {research.running ? "Running…" : "Run again on Amazon"}
      </Button>
    </div>
  </div>
);
