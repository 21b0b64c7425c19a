import { SlidersHorizontal } from "lucide-react";
import { useState } from "react";
import { flushSync } from "react-dom";
import { toast } from "sonner";
import { Button } from "#ui/controls/button.tsx";
import { SavedSearchesMenu } from "#ui/filter/saved-searches-menu.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { DisclosureChevron } from "../explorer/disclosure-chevron.tsx";
import { FINDER_PRESETS, queryOf } from "../finder-search.ts";
import { FinderChipsBar } from "./editors/chips-bar.tsx";
import { FinderMoreFilters, MORE_FILTERS_ID } from "./editors/more-filters.tsx";
import { PasteKeepaFilters } from "./editors/paste-filters.tsx";
import { CoreFilters } from "./editors/simple-fields.tsx";
import { FinderTextContext } from "./editors/use-filter-text.ts";
import { FinderResults } from "./finder-results.tsx";
import { RunBar } from "./run-bar.tsx";
import { useFinderRun } from "./use-finder-run.ts";
import { type FinderStart, useProductFinder } from "./use-product-finder.ts";

export function ProductFinderPanel({ onOpen, ...start }: FinderStart & { onOpen: (asin: string) => void }) {
  const finder = useProductFinder(start);
  const run = useFinderRun(finder);
  const [showsMore, setShowsMore] = useState(false);

  function applyPasted(query: Record<string, unknown>): void {
    finder.loadForReview(query);
    toast.success("Filters applied. Review them, then run.");
  }

  /** Moves the focus to the filters, because they open above the button and are often out of view. */
  function browse(): void {
    flushSync(() => setShowsMore(true));
    document.querySelector<HTMLElement>(`#${MORE_FILTERS_ID} [type=search]`)?.focus();
  }

  return (
    <div className="group/finder flex flex-col gap-4">
      <FinderTextContext value={finder.markText}>
        <Panel
          title="Find products"
          titleId="find-products-title"
          description="The five filters most searches start with."
          actions={
            <>
              <PasteKeepaFilters onApply={applyPasted} />
              <SavedSearchesMenu
                kind="keepa_finder"
                label="Saved searches"
                current={queryOf(finder.search)}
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
              variant={showsMore ? "secondary" : "quiet"}
              aria-expanded={showsMore}
              aria-controls={MORE_FILTERS_ID}
              onClick={() => setShowsMore(!showsMore)}
            >
              <SlidersHorizontal aria-hidden="true" />
              More filters{finder.moreCount > 0 && ` (${finder.moreCount})`}
              <DisclosureChevron />
            </Button>
            <span className="text-ink-3 text-label">
              Category, brand, weight and every documented Keepa field, in five groups.
            </span>
          </div>
          {showsMore && <FinderMoreFilters finder={finder} />}
          <FinderChipsBar finder={finder} />
        </Panel>
      </FinderTextContext>
      <RunBar finder={finder} run={run} />
      <div ref={run.area}>
        <FinderResults search={finder.search} run={run} onOpen={onOpen} onBrowse={browse} />
      </div>
      {run.dialog}
    </div>
  );
}
