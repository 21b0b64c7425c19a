import type { ReactNode } from "react";
import { usePathname } from "#core/session/router-hooks.ts";
import { BackLink, PageHeader } from "#ui/page/page-header.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import {
  AnalysingNotice,
  AnalysisFailedNotice,
  ProductPageSkeleton,
  RunAnalysisPrompt,
} from "./before-analysis.tsx";
import { ProductResearchView } from "./product-research-view.tsx";
import { useProductAnalysis } from "./use-product-analysis.ts";

export function ProductPage() {
  const asin = asinAt(usePathname());
  return (
    <div className="grid gap-3">
      <BackLink href="/research">Back to search</BackLink>
      {asin ? (
        <ProductResearch key={asin} asin={asin} />
      ) : (
        <NoProduct title="Product Research">
          <EmptyState title="ASIN not found">
            This address names no product. Check the link, or search for it.
          </EmptyState>
        </NoProduct>
      )}
    </div>
  );
}

/** Nothing for an address that can't be read. */
function asinAt(path: string): string | null {
  try {
    return decodeURIComponent(path.split("/")[2] ?? "").toUpperCase();
  } catch {
    return null;
  }
}

const NoProduct = ({ title, children }: { title: string; children: ReactNode }) => (
  <div>
    <PageHeader title={title} />
    <Surface as="div">{children}</Surface>
  </div>
);

function ProductResearch({ asin }: { asin: string }) {
  const product = useProductAnalysis(asin);
  const { analysis, research, askFirst, isCarriedOver, run } = product;

  if (analysis) return <ProductResearchView product={product} analysis={analysis} />;
  if (research.notRun) {
    if ((askFirst || isCarriedOver) && !research.autoRan)
      return <RunAnalysisPrompt asin={asin} isCarriedOver={isCarriedOver} onRun={run} />;
    if (research.running || research.fetching || !research.autoRan) return <AnalysingNotice asin={asin} />;
    return <AnalysisFailedNotice asin={asin} error={research.runError} onRetry={run} />;
  }
  if (research.error)
    return (
      <NoProduct title={asin}>
        <ErrorState
          thing="this product"
          notFoundTitle="ASIN not found"
          error={research.error}
          onRetry={research.refetchStored}
        />
      </NoProduct>
    );
  return <ProductPageSkeleton />;
}
