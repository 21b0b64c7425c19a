/*
 * Decides which screen a product address leads to. The ASIN comes from the path, and a link with
 * `from=lead` first loads that lead, so that its values are there when the analysis hook starts.
 * The hook's state then selects the full view, a prompt to run the analysis, a progress or failure
 * notice, an error, or a skeleton.
 */
import type { ReactNode } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { usePathname, useSearchParams } from "#core/page/router-hooks.ts";
import { useProductLead } from "#features/sourcing/use-product-lead.ts";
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
  const asin = parseAsin(usePathname());
  // Together with the `key` below, this remounts the content when the product or the kind of link
  // changes, so no component state carries over.
  const Product = useSearchParams().get("from") === "lead" ? LeadProductResearch : ProductResearch;
  return (
    <div className="grid gap-3">
      <BackLink href="/research">Back to search</BackLink>
      {asin ? (
        <Product key={asin} asin={asin} />
      ) : (
        <ProductPageMessage title="Product Research">
          <EmptyState title="ASIN not found">
            This link doesn't lead to a product. Check it, or search for the product.
          </EmptyState>
        </ProductPageMessage>
      )}
    </div>
  );
}

/** Returns null if the path can't be decoded. */
function parseAsin(path: string): string | null {
  try {
    // "/research/b0abc" splits into "", "research" and "b0abc", so the ASIN is at index 2. If it's
    // missing, the result is "", which the page treats like null.
    return decodeURIComponent(path.split("/")[2] ?? "").toUpperCase();
  } catch {
    return null;
  }
}

const ProductPageMessage = ({ title, children }: { title: string; children: ReactNode }) => (
  <div>
    <PageHeader title={title} />
    <Surface as="div">{children}</Surface>
  </div>
);

/** Waits for the lead. Without its cost, the figures would differ from those on the Leads page. */
function LeadProductResearch({ asin }: { asin: string }) {
  const { data: lead, error, refetch } = useProductLead(asin);
  // Undefined means that the lead hasn't loaded. Null is an answer too, so the page continues
  // without a lead.
  if (lead !== undefined) return <ProductResearch asin={asin} lead={lead} />;
  if (!error) return <ProductPageSkeleton />;
  return (
    <ProductPageMessage title={asin}>
      <ErrorState dataName="this product's lead" error={error} onRetry={refetch} />
    </ProductPageMessage>
  );
}

function ProductResearch({ asin, lead }: { asin: string; lead?: PlaneLead | null }) {
  const pageState = useProductAnalysis(asin, lead);
  const { analysis, research, askFirst, run } = pageState;

  // This comes first so that a failed refresh or a new run doesn't take away figures that are
  // already on screen.
  if (analysis) return <ProductResearchView pageState={pageState} analysis={analysis} />;
  if (research.notRun) {
    if (askFirst && !research.autoRan) return <RunAnalysisPrompt asin={asin} onRun={run} />;
    // `!research.autoRan` covers the moment before the automatic run starts. Without it, the
    // failure notice would appear before anything had been tried.
    if (research.running || research.fetching || !research.autoRan) return <AnalysingNotice asin={asin} />;
    return <AnalysisFailedNotice asin={asin} error={research.runError} onRetry={run} />;
  }
  if (research.error)
    return (
      <ProductPageMessage title={asin}>
        <ErrorState
          dataName="this product"
          notFoundTitle="ASIN not found"
          error={research.error}
          onRetry={research.refetchStored}
        />
      </ProductPageMessage>
    );
  return <ProductPageSkeleton />;
}
