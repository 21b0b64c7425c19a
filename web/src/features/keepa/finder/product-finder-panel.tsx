/*
 * Assembles the product finder: ways to load a search, the filter editors, the run bar and the
 * results. `useProductFinder` holds the filters and `useFinderRun` builds on it, and the parts
 * receive these two objects, so they work on the same state. The editors sit inside
 * `PendingTextContext`, through which they report text that isn't saved yet.
 */
import { SlidersHorizontal } from "lucide-react";
import { useState } from "react";
import { flushSync } from "react-dom";
import { toast } from "sonner";
import { Button } from "#ui/controls/button.tsx";
import { SavedSearchesMenu } from "#ui/filter/saved-searches-menu.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { DisclosureChevron } from "../explorer/disclosure-chevron.tsx";
import { FINDER_PRESETS, toFinderQuery } from "../finder-search.ts";
import { FinderChipsBar } from "./editors/chips-bar.tsx";
import { FinderMoreFilters, MORE_FILTERS_ID } from "./editors/more-filters.tsx";
import { PasteKeepaFilters } from "./editors/paste-filters.tsx";
import { CoreFilters } from "./editors/simple-fields.tsx";
import { PendingTextContext } from "./editors/use-filter-text.ts";
import { FinderResults } from "./finder-results.tsx";
import { RunBar } from "./run-bar.tsx";
import { useFinderRun } from "./use-finder-run.ts";
import { type InitialFinderValues, useProductFinder } from "./use-product-finder.ts";

export function ProductFinderPanel({
  onOpen,
  ...initialValues
}: InitialFinderValues & { onOpen: (asin: string) => void }) {
  const finder = useProductFinder(initialValues);
  const run = useFinderRun(finder);
  // Kept here because two places open the filters: the “More filters” button and the empty state
  // of the results.
  const [isMoreOpen, setMoreOpen] = useState(false);

  // Presets and saved searches go through `run.load`, but pasted filters go through
  // `finder.loadForReview`, so that they wait for the user to press Run even if the search is
  // cheap.
  function applyPastedFilters(query: Record<string, unknown>): void {
    finder.loadForReview(query);
    toast.success("Filters applied. Review them, then run.");
  }

  /** Moves the focus to the filters, because they open above the button and are often out of view. */
  function openMoreFilters(): void {
    // Without `flushSync`, React would render the filters after this handler, and the query on the
    // next line would find no input on the first opening. If they are already open, this just
    // moves the focus.
    flushSync(() => setMoreOpen(true));
    document.querySelector<HTMLElement>(`#${MORE_FILTERS_ID} [type=search]`)?.focus();
  }

  // Closing “More filters” unmounts its fields. That drops their drafts and runs the cleanup of
  // their effects, which withdraws any pending report, so an invalid text that is no longer
  // visible doesn't keep blocking the search. `CoreFilters` stays mounted until `formKey` changes,
  // which resets its drafts in the same way.
  return (
    <div className="group/finder flex flex-col gap-4">
      <PendingTextContext value={finder.reportPendingText}>
        <Panel
          title="Find products"
          titleId="find-products-title"
          description="The five filters most searches start with."
          actions={
            <>
              <PasteKeepaFilters onApply={applyPastedFilters} />
              <SavedSearchesMenu
                kind="keepa_finder"
                label="Saved searches"
                current={toFinderQuery(finder.search)}
                onLoad={run.load}
              />
            </>
          }
          className="@container"
          bodyClassName="grid gap-4"
        >
          <div role="group" aria-label="Start from a preset" className="flex flex-wrap items-center gap-2">
            <span className="mr-1 text-ink-3 text-label">Start from</span>
            {FINDER_PRESETS.map(({ name, selection }) => (
              <Button key={name} size="sm" onClick={() => run.load(selection)}>
                {name}
              </Button>
            ))}
          </div>
          <CoreFilters key={finder.formKey} sel={finder.sel} onSet={finder.setSimple} />
          <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
            <Button
              size="sm"
              variant={isMoreOpen ? "secondary" : "quiet"}
              aria-expanded={isMoreOpen}
              aria-controls={MORE_FILTERS_ID}
              onClick={() => setMoreOpen(!isMoreOpen)}
            >
              <SlidersHorizontal aria-hidden="true" />
              More filters{finder.moreCount > 0 && ` (${finder.moreCount})`}
              <DisclosureChevron />
            </Button>
            <span className="text-ink-3 text-label">
              Category, brand, weight and every documented Keepa field, in five groups.
            </span>
          </div>
          {isMoreOpen && <FinderMoreFilters finder={finder} />}
          <FinderChipsBar finder={finder} />
        </Panel>
      </PendingTextContext>
      <RunBar finder={finder} run={run} />
      <div ref={run.resultsRef}>
        <FinderResults search={finder.search} run={run} onOpen={onOpen} onBrowse={openMoreFilters} />
      </div>
      {run.dialog}
    </div>
  );
}
