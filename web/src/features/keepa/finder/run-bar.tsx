import { Play, RotateCcw } from "lucide-react";
import type { MouseEvent } from "react";
import { flushSync } from "react-dom";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Toolbar, ToolbarSeparator } from "#ui/page/toolbar.tsx";
import type { FinderRun } from "./use-finder-run.ts";
import type { ProductFinder } from "./use-product-finder.ts";

const NOTE_ID = "finder-run-note";

function describeRun({
  blocked,
  sample,
  isEstimating,
  tokens,
  threshold,
  waitsForRun,
}: ProductFinder): string | null {
  if (blocked !== null) return blocked;
  if (sample) return waitsForRun ? "Sample data: no tokens." : "Sample data: runs by itself, no tokens.";
  if (tokens === null) return isEstimating ? "Pricing this search…" : null;
  const cost = `About ${formatInteger(tokens)} Keepa tokens`;
  if (threshold !== null && tokens > threshold) {
    return `${cost}: above the ${formatInteger(threshold)}-token auto-run limit, so it waits for Run. Cached results cost nothing.`;
  }
  return threshold === null || waitsForRun ? cost : `${cost} · runs by itself · cached results cost nothing`;
}

export function RunBar({ finder, run }: { finder: ProductFinder; run: FinderRun }) {
  const { activeCount, blocked, isTyping } = finder;
  let summary = activeCount > 0 ? `${formatCount(activeCount, "filter")} set` : "No filters set";
  if (run.result) summary = formatCount(run.count, "matching ASIN");

  /**
   * Leaving a field can add a row of chips, which would move this button away from the pointer before the click. So the
   * focus only moves on click, and the typed text is applied before the search runs.
   */
  function runWithTypedText({ currentTarget }: MouseEvent<HTMLElement>): void {
    flushSync(() => currentTarget.focus());
    run.runNow();
  }

  return (
    // Make the toolbar as tall as two lines of text, so that the results don't move when its text wraps. While rows are
    // selected, their toolbar is sticky instead of this one.
    <Toolbar
      label="Run Product Finder"
      sticky
      className="min-h-12 flex-nowrap group-has-data-[slot=bulk-bar]/finder:static group-has-data-[slot=bulk-bar]/finder:before:hidden"
    >
      <div className="flex min-w-0 flex-1 flex-wrap items-baseline gap-x-4 px-3">
        <p className="font-medium text-control">
          {summary}
          {run.hasChangedFilters && <span className="text-warning"> · filters changed since this run</span>}
        </p>
        <p id={NOTE_ID} aria-live="polite" className="text-ink-3 text-label">
          {describeRun(finder)}
        </p>
      </div>
      <ToolbarSeparator />
      <Button variant="plain" size="sm" disabled={activeCount === 0 && !run.result} onClick={run.reset}>
        <RotateCcw aria-hidden="true" />
        Reset
      </Button>
      <Button
        variant="primary"
        disabled={run.pending || (blocked !== null && !isTyping)}
        loading={run.pending}
        title={blocked ?? undefined}
        aria-describedby={NOTE_ID}
        onMouseDown={(event) => event.preventDefault()}
        onClick={runWithTypedText}
      >
        <Play aria-hidden="true" />
        Run Product Finder
      </Button>
    </Toolbar>
  );
}
