/*
 * Runs the Amazon analysis of one product and shows its eligibility, maximum cost and fees. The
 * research hook supplies a read and a run, and its state decides between a progress notice, an
 * error and the result. The button starts the run again. The result view takes its figures from a
 * single analysis, so the verdict, the statistics and the price ribbon agree with each other.
 */
import { RefreshCw } from "lucide-react";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { maxCostNoneReason, maxCostState, maxCostTargetHint } from "#features/profit/max-cost.ts";
import { PastAnalysisNote } from "#features/profit/past-analysis.tsx";
import { PriceRibbon } from "#features/profit/price-ribbon.tsx";
import { formatCurrency, humanizeLabel } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useAmazonResearch } from "#ui/hooks/use-amazon-research.ts";
import { VerdictFigure } from "#ui/product/verdict-figure.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { getProductName } from "./observed-products.ts";

/**
 * Keyed by the status in the analysis. A status outside this map still gets a verdict where the
 * map is read: the level "unknown", with the humanized status as its text.
 */
const ELIGIBILITY_VERDICTS = new Map([
  ["eligible", { level: "up", text: "You can sell it" }],
  ["restricted", { level: "caution", text: "Restricted: needs approval before you can sell it" }],
  ["unknown", { level: "unknown", text: "Eligibility unknown: Amazon didn't say" }],
]);

export function EligibilityFeesInspector({
  product,
}: {
  product: Pick<ObservedBrandProduct, "asin" | "title">;
}) {
  const { asin } = product;
  // The run needs no input beyond the asin it closes over, which is why undefined stands as its
  // argument both in runOnOpen and in the button's click handler.
  const { data, loading, running, runError, run } = useAmazonResearch({
    queryKey: qk.product(asin),
    read: () => endpoints.product(asin),
    run: () => endpoints.analyze(asin),
    // Refetch the table too, because the analysis adds an observation and updates the eligibility in the product's row.
    invalidates: affectedBy.analysis,
    runKey: [...qk.productAll(asin), "analyze"],
    runOnOpen: { vars: undefined },
  });
  // Reading and running look the same to the user. Either one disables the button, so a click
  // can't start a second run while one is under way.
  const isBusy = loading || running;

  // The order of the checks matters. While busy, the notice hides an older error or result, and a
  // failed run hides data that may still be held, so an old result isn't taken for the outcome of
  // the new run.
  function renderResult() {
    if (isBusy) return <CheckingNotice />;
    if (runError) return <ErrorState dataName="the analysis" error={runError} />;
    return data && <AnalysisResult analysis={data} />;
  }

  return (
    <>
      <p className="text-copy text-ink-2">
        {getProductName(product)}: from your own seller account, never shared with another workspace.
      </p>
      <div>
        <Button
          size="sm"
          title="Runs the Amazon analysis of this product again for your account (eligibility and fees)."
          loading={isBusy}
          disabled={isBusy}
          onClick={() => run(undefined)}
        >
          <RefreshCw aria-hidden="true" />
          {isBusy ? "Checking…" : "Recheck eligibility & fees"}
        </Button>
      </div>
      {renderResult()}
    </>
  );
}

const CheckingNotice = () => (
  <div aria-busy="true" className="grid gap-3">
    <p className="flex items-center gap-2 text-copy text-ink-3">
      <Spinner />
      Checking with Amazon…
    </p>
    <LoadingBlock className="h-10 w-40" />
    <LoadingBlock className="h-10" />
  </div>
);

function AnalysisResult({ analysis }: { analysis: ProductAnalysis }) {
  const { quick_info, profit, settings_used, eligibility } = analysis;
  const { max_cost, sale_price } = quick_info;
  // Number turns numeric text into numbers, without which + would join strings. A missing part
  // counts as 0: a landed cost of 3.20 with no other costs gives 3.20, and no profit at all gives
  // 0, which the ribbon below receives as undefined.
  const otherCosts =
    Number(profit?.landed_cost_excl_acquisition ?? 0) + Number(profit?.other_costs_total ?? 0);
  const status = humanizeLabel(eligibility.status);
  const verdict = ELIGIBILITY_VERDICTS.get(eligibility.status) ?? { level: "unknown", text: status };
  // The || null on the amounts makes a numeric 0 count as absent, so formatCurrency gets null for
  // it and not a price of zero.
  return (
    <>
      <PastAnalysisNote analysis={analysis} />
      <VerdictFigure
        caption="Max cost: the most you can pay"
        value={formatCurrency(max_cost || null)}
        noneReason={maxCostNoneReason(analysis)}
        unknownReason={maxCostState(profit, settings_used, max_cost).reason}
        tone={maxCostTargetHint(profit).tone}
        verdict={verdict.level}
        verdictText={verdict.text}
        stats={[
          { label: "You can sell it", value: status },
          { label: "Price used", value: formatCurrency(sale_price || null) },
          { label: "Amazon fees (estimate)", value: formatCurrency(profit?.amazon_fees_total || null) },
        ]}
      />
      <PriceRibbon
        className="sleek:hidden"
        price={sale_price}
        cost={max_cost}
        costLabel="Max cost"
        fees={profit?.amazon_fees_total}
        other={otherCosts || undefined}
        unknownReason="Amazon returned no sale price to split."
      />
    </>
  );
}
