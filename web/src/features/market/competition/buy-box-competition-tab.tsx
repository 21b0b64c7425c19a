/*
 * Lets the user enter an ASIN and shows the current competition for that listing. useCompetition
 * holds the text, the ASIN being checked, the result and the request state. The tab draws the
 * input, status line and Refresh button from it, and passes the whole object on to
 * CompetitionCheck, which chooses what to show below.
 */
import { RefreshCw, Search } from "lucide-react";
import { useId } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Label } from "#ui/controls/label.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { AsinInput } from "../parts/asin-input.tsx";
import { CompetitionResultView, RESULT_COLUMNS } from "./competition-result-view.tsx";
import { useCompetition } from "./use-competition.ts";

const DATA_NAME = "this listing's competition";

export function BuyBoxCompetitionTab({ initialAsin = "" }: { initialAsin?: string }) {
  // The initial ASIN goes to the hook once it's mounted with the tab, and later edits go through
  // changeText.
  const competition = useCompetition(initialAsin);
  const { result, isChecking } = competition;
  const id = useId();
  // The error boundary is keyed by ASIN, so a rendering failure on one listing is cleared when
  // another is entered. In the status line, a running check comes before an existing result, so a
  // refresh is announced even though there is already something to show.
  return (
    <div className="grid gap-4">
      <div className="flex items-center gap-3">
        <Label htmlFor={id}>ASIN</Label>
        <div className="relative w-44 shrink-0">
          <Search
            aria-hidden="true"
            className="pointer-events-none absolute top-1/2 left-3 size-4 -translate-y-1/2 text-ink-3"
          />
          <AsinInput id={id} className="pl-9" value={competition.text} onChange={competition.changeText} />
        </div>
        <p aria-live="polite" className="min-w-0 flex-1 text-ink-3 text-label">
          {isChecking
            ? "Asking Amazon for the current offers…"
            : result
              ? "Current offers from Amazon as of your last check. Refresh asks again."
              : "Type a 10-character ASIN: the current offers load as soon as it is complete."}
        </p>
        {result && (
          <Button type="button" loading={isChecking} disabled={isChecking} onClick={competition.checkAgain}>
            <RefreshCw aria-hidden="true" /> Refresh
          </Button>
        )}
      </div>
      <RetryErrorBoundary key={competition.asin} contentName={DATA_NAME}>
        <CompetitionCheck {...competition} />
      </RetryErrorBoundary>
    </div>
  );
}

/**
 * The order of the checks decides what is shown when several conditions hold at once, so they
 * can't be rearranged freely.
 */
function CompetitionCheck({
  asin,
  result,
  isLoading,
  isChecking,
  error,
  checkAgain,
}: ReturnType<typeof useCompetition>) {
  if (!asin) {
    return (
      <Panel className="p-panel">
        <EmptyState title="Analyze a listing's competition">
          Enter an ASIN to see the current Featured Offer (Buy Box), every competing offer, whether Amazon
          sells it, a competition score, where the sellers are, and what Zanquill has observed on this listing
          before.
        </EmptyState>
      </Panel>
    );
  }
  // Comes before the result, so a refresh replaces the old figures with the skeleton until the
  // check ends.
  if (isChecking || isLoading) return <CompetitionSkeleton />;
  if (result) return <CompetitionResultView result={result} />;
  // Reached without a result only, so an error never replaces one that can be shown.
  if (error) return <ErrorState error={error} dataName={DATA_NAME} onRetry={checkAgain} />;
  // There is an ASIN, but no result, error or running check. Amazon isn't asked until the user
  // presses the button, which runs the same action as Refresh.
  return (
    <Panel className="p-panel">
      <EmptyState
        title={`No stored check for ${asin}`}
        actions={
          <Button size="sm" type="button" variant="primary" onClick={checkAgain}>
            <Search aria-hidden="true" /> Check this listing on Amazon
          </Button>
        }
      >
        This link opened the listing without a stored result. Checking asks Amazon for its current offers
        once.
      </EmptyState>
    </Panel>
  );
}

/**
 * Uses the same RESULT_COLUMNS as the real result, so the columns don't move when it arrives. The
 * placeholder shapes are hidden from screen readers, which get the "Loading…" text instead.
 */
const CompetitionSkeleton = () => (
  <div aria-busy="true">
    <span className="sr-only">Loading…</span>
    <div aria-hidden="true" className="grid gap-4">
      <Panel className="h-32" />
      <div className={RESULT_COLUMNS}>
        <TableSkeleton rows={6} />
        <TableSkeleton rows={4} />
      </div>
    </div>
  </div>
);
