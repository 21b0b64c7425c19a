import { useRouteParams } from "#core/session/router-hooks.ts";
import { BackLink } from "#ui/page-header.tsx";
import { ErrorState } from "#ui/states.tsx";
import {
  AnalysingNotice,
  AnalysisFailedNotice,
  ProductPageSkeleton,
  RunAnalysisPrompt,
} from "./before-analysis.tsx";
import { ProductResearchView } from "./product-research-view.tsx";
import { useProductAnalysis } from "./use-product-analysis.ts";

export function ProductPage() {
  const asin = (useRouteParams().asin ?? "").toUpperCase();
  return (
    <div className="grid gap-3">
      <BackLink href="/research">Back to search</BackLink>
      <ProductResearch key={asin} asin={asin} />
    </div>
  );
}

function ProductResearch({ asin }: { asin: string }) {
  const product = useProductAnalysis(asin);
  const { analysis, research, askFirst, run } = product;

  if (analysis) return <ProductResearchView product={product} analysis={analysis} />;
  if (research.notRun) {
    if (askFirst && !research.autoRan) return <RunAnalysisPrompt asin={asin} onRun={run} />;
    if (research.running || research.fetching || !research.autoRan) return <AnalysingNotice asin={asin} />;
    return <AnalysisFailedNotice asin={asin} error={research.runError} onRetry={run} />;
  }
  if (research.error)
    return (
      <ErrorState
        thing="this product"
        notFoundTitle="ASIN not found"
        error={research.error}
        onRetry={research.refetchStored}
      />
    );
  return <ProductPageSkeleton />;
}
