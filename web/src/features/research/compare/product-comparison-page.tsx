/*
 * Shows the products in the compare basket side by side and adds those named in the page link's
 * `asins` parameter. The basket decides what is compared: a link only adds to it, and every part
 * of the page reads the basket back. With two or more products, `useComparison` supplies the
 * analyses, costs and retry functions, which go on to `ComparisonPanel`. That panel picks between
 * a skeleton, one failed product and the table. With fewer products, the page asks for more
 * instead.
 */
import { RotateCw } from "lucide-react";
import { useEffectEvent, useLayoutEffect, useState } from "react";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { COMPARE_BASKET_LIMIT, compareBasket, useCompareBasket } from "#frame/compare/compare-basket.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Callout, CalloutDescription, CalloutTitle } from "#ui/status/callout.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { EmptyState, ErrorState, TryAgainButton } from "#ui/status/states.tsx";
import { AddProductsForm } from "./add-products-form.tsx";
import { CompareTable } from "./compare-table.tsx";
import { parseAsinParameter, toSavedComparison } from "./comparison.ts";
import { type Comparison, useComparison } from "./use-comparison.ts";

export function ProductComparisonPage() {
  const asinParameter = useSearchParams().get("asins");
  const asins = useCompareBasket();
  const [rejectedAsins, setRejectedAsins] = useState<string[]>([]);
  // Reads the current basket without making it a dependency of the effect below. If the effect
  // also ran on basket changes, a product that the user removes would be added again from the
  // link.
  const addLinkedProducts = useEffectEvent(() => {
    // Products already in the basket are skipped here, so they can't be reported as left out.
    const newAsins = parseAsinParameter(asinParameter).filter((asin) => !asins.includes(asin));
    // This filter also does the adding: it calls `add` for each new ASIN in link order and keeps
    // those that were accepted. If the link brings three new ASINs and two are accepted, the third
    // goes into `rejectedAsins`.
    const addedAsins = newAsins.filter((asin) => compareBasket.add(asin));
    // Set on each run, even to an empty list, so that a new link replaces the notice of the
    // previous one.
    setRejectedAsins(newAsins.filter((asin) => !addedAsins.includes(asin)));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each link
  useLayoutEffect(addLinkedProducts, [asinParameter]);
  const canCompare = asins.length >= 2;
  // Hooks can't be called conditionally, so a basket that is too small passes an empty list. That
  // way a single product starts no query and no automatic analysis.
  const comparison = useComparison(canCompare ? asins : []);
  const { isAnalyzing, analyzeAgain } = comparison;

  // The rejected ASINs are filtered against the basket at each render, so one that the user adds
  // later disappears from the notice without a state update.
  return (
    <>
      <PageHeader
        title="Compare products"
        description="See up to six products side by side. Enter your cost under each one to compare profit and ROI."
        secondaryActions={
          asins.length > 0 && (
            <>
              {canCompare && (
                <>
                  <Button type="button" loading={isAnalyzing} disabled={isAnalyzing} onClick={analyzeAgain}>
                    <RotateCw aria-hidden="true" />
                    {isAnalyzing ? "Analysing…" : "Recheck on Amazon"}
                  </Button>
                  <SaveToFolderButton label="Save comparison" size="md" item={toSavedComparison(asins)} />
                </>
              )}
              <Button type="button" variant="ghost" onClick={compareBasket.clear}>
                Clear all
              </Button>
            </>
          )
        }
      />
      <LeftOutNotice asins={rejectedAsins.filter((asin) => !asins.includes(asin))} />
      {canCompare ? <ComparisonPanel {...comparison} /> : <TooFewProducts asin={asins[0]} />}
    </>
  );
}

/** Lists products that were in the link, but didn't fit into the comparison. */
const LeftOutNotice = ({ asins }: { asins: readonly string[] }) =>
  asins.length > 0 && (
    <Callout variant="caution" className="mb-4">
      <CalloutTitle>Not shown from the link you opened: {asins.join(", ")}</CalloutTitle>
      <CalloutDescription>
        Compare holds up to {COMPARE_BASKET_LIMIT}. To see these, make room and open the link again.
      </CalloutDescription>
    </Callout>
  );

/**
 * Covers both an empty basket, where `asin` is undefined, and a basket with one product, which is
 * named so the user knows what is already there.
 */
const TooFewProducts = ({ asin }: { asin: string | undefined }) => (
  <div className="grid gap-4">
    <Panel title="Comparison">
      <EmptyState
        title={asin ? "Add one more product" : "Nothing to compare yet"}
        actions={
          <Button asChild size="sm">
            <Link href="/research">Find products</Link>
          </Button>
        }
      >
        <p>
          Open a product and choose <strong className="font-semibold text-ink">Compare</strong> to add it
          here. You can compare up to six.
        </p>
        {asin && <p>In tray: {asin}</p>}
      </EmptyState>
    </Panel>
    <AddProductsForm />
  </div>
);

function ComparisonPanel({
  products,
  setCost,
  missingAsins,
  isAnalysisPending,
  analyzeAgain,
  refetchAll,
}: Comparison) {
  // The skeleton appears only while nothing at all is known. An analysis of null counts as known,
  // because it means the product was never analyzed: with one null and one still undefined, the
  // table is already shown. After a cost change the previous analyses are still there, so the
  // table stays too.
  if (
    products.some(({ isFetching }) => isFetching) &&
    products.every(({ analysis }) => analysis === undefined)
  )
    return <TableSkeleton rows={8} />;

  // `useComparison` sets `error` only for a product that has no data for its current cost, isn't
  // fetching and has no cost error. A rejected cost therefore stays at its field and doesn't end
  // up here.
  const failedProduct = products.find(({ error }) => error);
  if (failedProduct) {
    // One failure replaces the whole table, and only the first is shown; once it's removed, the
    // next one takes its place. The title can still come from an earlier analysis that was kept.
    // Retrying refetches all products, not just this one.
    return (
      <Panel
        title={failedProduct.analysis?.catalog.title ?? failedProduct.asin}
        actions={
          <Button type="button" size="sm" onClick={() => compareBasket.remove(failedProduct.asin)}>
            Remove {failedProduct.asin} from compare
          </Button>
        }
      >
        <ErrorState
          dataName={`the analysis of ${failedProduct.asin}`}
          error={failedProduct.error}
          onRetry={refetchAll}
        />
      </Panel>
    );
  }

  // An empty string when nothing is missing, which switches off both messages below.
  const missingAsinsText = missingAsins.join(", ");
  // The status element stays in the page even without a message, since screen readers announce
  // changes to a live region more reliably than a region that has just been inserted. A missing
  // product moves from the first message to the second once its analysis was attempted and nothing
  // is running or loading. The retry there analyzes all compared products again, including those
  // that have figures.
  return (
    <Panel title="Side by side" description="Saved analyses, re-priced at the cost under each product." flush>
      <div
        role="status"
        className="flex flex-wrap items-center gap-2 px-panel text-copy text-ink-2 not-empty:pb-3"
      >
        {missingAsinsText && isAnalysisPending && (
          <>
            <Spinner />
            Analysing {missingAsinsText} with your Amazon seller account…
          </>
        )}
        {missingAsinsText && !isAnalysisPending && (
          <>
            <p>
              <StatusText tone="warn">Not analysed:</StatusText> {missingAsinsText}. The analysis didn't
              finish.
            </p>
            <TryAgainButton onRetry={analyzeAgain} />
          </>
        )}
      </div>
      <CompareTable products={products} setCost={setCost} />
    </Panel>
  );
}
