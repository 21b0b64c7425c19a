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
import { asinsOfAddress, savedComparison } from "./comparison.ts";
import { type Comparison, useComparison } from "./use-comparison.ts";

export function ProductComparisonPage() {
  const named = useSearchParams().get("asins");
  const asins = useCompareBasket();
  const [refused, setRefused] = useState<string[]>([]);
  const addNamed = useEffectEvent(() =>
    setRefused(asinsOfAddress(named).filter((asin) => !asins.includes(asin) && !compareBasket.add(asin))),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each link
  useLayoutEffect(addNamed, [named]);
  const isEnough = asins.length >= 2;
  const comparison = useComparison(isEnough ? asins : []);
  const { analysing, analyseAll } = comparison;

  return (
    <>
      <PageHeader
        title="Compare products"
        description="See up to six products side by side. Enter your cost under each one to compare profit and ROI."
        secondaryActions={
          asins.length > 0 && (
            <>
              {isEnough && (
                <>
                  <Button type="button" loading={analysing} disabled={analysing} onClick={analyseAll}>
                    <RotateCw aria-hidden="true" />
                    {analysing ? "Analysing…" : "Recheck on Amazon"}
                  </Button>
                  <SaveToFolderButton label="Save comparison" size="md" item={savedComparison(asins)} />
                </>
              )}
              <Button type="button" variant="ghost" onClick={compareBasket.clear}>
                Clear all
              </Button>
            </>
          )
        }
      />
      <LeftOut asins={refused.filter((asin) => !asins.includes(asin))} />
      {isEnough ? <SideBySide {...comparison} /> : <TooFew asin={asins[0]} />}
    </>
  );
}

/** Lists products that were in the link, but didn't fit into the comparison. */
const LeftOut = ({ asins }: { asins: readonly string[] }) =>
  asins.length > 0 && (
    <Callout variant="caution" className="mb-4">
      <CalloutTitle>Not shown from the link you opened: {asins.join(", ")}</CalloutTitle>
      <CalloutDescription>
        Compare holds up to {COMPARE_BASKET_LIMIT}. To see these, make room and open the link again.
      </CalloutDescription>
    </Callout>
  );

const TooFew = ({ asin }: { asin: string | undefined }) => (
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

function SideBySide({ products, setCost, missing, isAwaited, analyseAll, readAgain }: Comparison) {
  if (
    products.some(({ isFetching }) => isFetching) &&
    products.every(({ analysis }) => analysis === undefined)
  )
    return <TableSkeleton rows={8} />;

  const failed = products.find(({ error }) => error);
  if (failed) {
    return (
      <Panel
        title={failed.analysis?.catalog.title ?? failed.asin}
        actions={
          <Button type="button" size="sm" onClick={() => compareBasket.remove(failed.asin)}>
            Remove {failed.asin} from compare
          </Button>
        }
      >
        <ErrorState thing={`the analysis of ${failed.asin}`} error={failed.error} onRetry={readAgain} />
      </Panel>
    );
  }

  const asins = missing.join(", ");
  return (
    <Panel title="Side by side" description="Saved analyses, re-priced at the cost under each product." flush>
      <div
        role="status"
        className="flex flex-wrap items-center gap-2 px-panel text-copy text-ink-2 not-empty:pb-3"
      >
        {asins && isAwaited && (
          <>
            <Spinner />
            Analysing {asins} with your Amazon seller account…
          </>
        )}
        {asins && !isAwaited && (
          <>
            <p>
              <StatusText tone="warn">Not analysed:</StatusText> {asins}. The analysis didn't finish.
            </p>
            <TryAgainButton onRetry={analyseAll} />
          </>
        )}
      </div>
      <CompareTable products={products} setCost={setCost} />
    </Panel>
  );
}
