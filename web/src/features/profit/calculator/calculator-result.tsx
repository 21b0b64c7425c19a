/*
 * Chooses what stands next to the form: the latest answer, a request to fix fields, a skeleton, an
 * error or an introduction. The checks run in that order, and the first that applies wins. An
 * answer that has arrived therefore stays on screen while a new one loads, fails or can't be
 * requested, and is marked as outdated instead of being removed. The status line inside the result
 * panel is given the calculation and the form to describe that situation.
 */
import type { CalculatorAnswer, ProfitCalcRequest } from "#core/api/records/profit.ts";
import { Panel } from "#ui/page/panel.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { BatchTotals } from "./batch-totals.tsx";
import { MaxBuyCost, PriceWaterfall, ResultPerUnit } from "./result-panels.tsx";
import { GREY_WHEN_OUTDATED, hasOutdatedResult, StatusLine } from "./status-line.tsx";
import type { Calculation } from "./use-calculation.ts";
import type { FormState } from "./use-calculator.ts";

/** Aligns the titles of two panels if only one has a description. */
const EVEN_TITLES = "**:data-[slot=panel-header]:*:items-start";
/** The result and the Max cost, side by side if there's enough room. */
const TOP_PANELS = `grid gap-4 @xl:grid-cols-[minmax(0,3fr)_minmax(17rem,2fr)] ${EVEN_TITLES}`;

interface CalculatorResultProps {
  calculation: Calculation<ProfitCalcRequest, CalculatorAnswer>;
  form: FormState;
}

/** Shows the results, or explains how to get them. */
export function CalculatorResult({ calculation, form }: CalculatorResultProps) {
  const { lastResponse, isFetching, error, retry } = calculation;
  if (lastResponse) {
    // The targets below are read from the request that belongs to this answer, not from the form,
    // which may have changed since. Max cost and its targets thus match each other.
    const { result, batch } = lastResponse.data;
    // `data-outdated` is undefined rather than false when the result is current, because React
    // would write false as the text "false" and a selector for the attribute's presence would
    // still match.
    return (
      <div
        aria-live="polite"
        aria-busy={isFetching || form.isTyping}
        data-outdated={hasOutdatedResult(calculation, form) || undefined}
        className={`@container grid gap-4 ${GREY_WHEN_OUTDATED}`}
      >
        <div className={TOP_PANELS}>
          <ResultPerUnit result={result} status={<StatusLine calculation={calculation} form={form} />} />
          <MaxBuyCost result={result} targets={lastResponse.request.targets} />
        </div>
        <PriceWaterfall result={result} />
        {batch && <BatchTotals batch={batch} />}
      </div>
    );
  }
  // An idle form skips this even if it's invalid, so that a user who hasn't started isn't told to
  // fix fields. It comes before the fetching and error checks, since new numbers are needed first.
  if (!form.isIdle && form.isInvalid) {
    return (
      <Panel title="Result per unit" className={EVEN_TITLES}>
        <EmptyState title="Fix the highlighted fields">
          Results update as soon as every field has a valid number.
        </EmptyState>
      </Panel>
    );
  }
  // Only reached without an earlier answer; later fetches keep the old result and set `aria-busy`.
  if (isFetching) return <CalcResultSkeleton />;
  if (error) return <ErrorState dataName="the result" error={error} onRetry={retry} />;
  return (
    <Panel title="Result per unit" className={EVEN_TITLES}>
      <EmptyState title="Enter a sale price to start">
        Add the price you'd sell at, then your cost and Amazon's fees. The result updates as you type: profit
        per unit, margin and ROI against your targets, where the price goes, and the most you can pay.
      </EmptyState>
    </Panel>
  );
}

/** Fades in after a short delay, so it doesn't flicker if the result arrives quickly. */
const CalcResultSkeleton = () => (
  <div
    role="status"
    className="@container grid gap-4 transition-opacity delay-150 duration-200 starting:opacity-0"
  >
    <span className="sr-only">Calculating…</span>
    <div className={TOP_PANELS}>
      <Panel className="gap-3 p-panel">
        <Skeleton className="h-4 w-32" />
        <Skeleton className="h-9 w-40" />
        <Skeleton className="h-4 w-48 max-w-full" />
      </Panel>
      <Skeleton className="h-64 rounded-panel" />
    </div>
    <Skeleton className="h-72 rounded-panel" />
  </div>
);
