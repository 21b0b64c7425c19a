import type { ReactNode } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { usePathname, useSearchParams } from "#core/page/router-hooks.ts";
import { useLeadOf } from "#features/sourcing/use-lead-of.ts";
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
  const Product = useSearchParams().get("from") === "lead" ? ProductOfLead : ProductResearch;
  return (
    <div className="grid gap-3">
      <BackLink href="/research">Back to search</BackLink>
      {asin ? (
        <Product key={asin} asin={asin} />
      ) : (
        <NoProduct title="Product Research">
          <EmptyState title="ASIN not found">
            This link doesn't lead to a product. Check it, or search for the product.
          </EmptyState>
        </NoProduct>
      )}
    </div>
  );
}

/** Returns null if the path can't be decoded. */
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

/** Waits for the lead. Without its cost, the figures would differ from those on the Leads page. */
function ProductOfLead({ asin }: { asin: string }) {
  const { data: lead, error, refetch } = useLeadOf(asin);
  if (lead !== undefined) return <ProductResearch asin={asin} lead={lead} />;
  if (!error) return <ProductPageSkeleton />;
  return (
    <NoProduct title={asin}>
      <ErrorState thing="this product's lead" error={error} onRetry={refetch} />
    </NoProduct>
  );
}

function ProductResearch({ asin, lead }: { asin: string; lead?: PlaneLead | null }) {
  const product = useProductAnalysis(asin, lead);
  const { analysis, research, askFirst, run } = product;

  if (analysis) return <ProductResearchView product={product} analysis={analysis} />;
  if (research.notRun) {
    if (askFirst && !research.autoRan) return <RunAnalysisPrompt asin={asin} onRun={run} />;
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
