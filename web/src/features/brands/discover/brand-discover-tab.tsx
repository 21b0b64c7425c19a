/*
 * Joins brand search, its results and the actions on a found brand into one tab. The search state
 * comes from one hook and is handed to the panels, while the tab itself holds which hit is
 * selected and which brand the research dialog is open for. The active source decides how research
 * runs: directly for Keepa, through the dialog for Amazon. Both ways end by navigating to the
 * brand's page for that source.
 */
import { useState } from "react";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { brandLink } from "#frame/navigation/page-links.ts";
import { useIsMounted } from "#ui/hooks/use-is-mounted.ts";
import { Panel } from "#ui/page/panel.tsx";
import { SplitView } from "#ui/page/split-view.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { ResearchBrandDialog } from "../parts/research-brand-dialog.tsx";
import { useKeepaBrandResearch } from "../parts/use-keepa-brand-research.ts";
import { BrandHitCard } from "./brand-hit-card.tsx";
import { BrandHitsTable, type HitActions } from "./brand-hits-table.tsx";
import { BrandResultsPanel } from "./brand-results-panel.tsx";
import { BRAND_SOURCE_LABELS, BRAND_SOURCE_NAMES, type BrandDiscoverInitial } from "./brand-search.ts";
import { BrandSearchPanel } from "./brand-search-panel.tsx";
import { type BrandSearchState, useBrandSearch } from "./use-brand-search.ts";
import { useBrandWatchToggle } from "./use-brand-watch-toggle.ts";

export function BrandDiscoverTab({ initial }: { initial: BrandDiscoverInitial }) {
  const navigate = useAppNavigate();
  const isMounted = useIsMounted();
  const search = useBrandSearch(initial);
  const watchToggle = useBrandWatchToggle();
  // Holds the key and not the hit itself, so the details are looked up in the current results on
  // each render and cannot show an outdated copy.
  const [selectedKey, setSelectedKey] = useState<string | null>(null);
  // The brand to research on Amazon. Setting it hands the name to the dialog, and null is the
  // closed state.
  const [dialogBrand, setDialogBrand] = useState<string | null>(null);
  const keepaResearch = useKeepaBrandResearch({
    successMessage: ({ brand }) => `Researched ${brand}`,
    // Research can finish after the user has left this tab. Without the mounted check, the late
    // result would pull them away from the page they went to.
    onDone: ({ brand }) => isMounted() && navigate(brandLink(brand, "keepa")),
  });

  const { source, hits } = search;
  // `watchToggle` supplies the two watch members of `HitActions`. The table and the detail card
  // get the same object, so an action behaves alike in both places.
  const actions: HitActions = {
    ...watchToggle,
    source,
    isResearching: source === "keepa" && keepaResearch.pending,
    // `void` drops the result of the Keepa run, so both branches return nothing, as `HitActions`
    // requires.
    research: ({ brand }: BrandSearchHit) =>
      source === "keepa" ? void keepaResearch.run(brand) : setDialogBrand(brand),
  };
  // Undefined when a new search no longer contains the selected brand, and the inspector then gets
  // no content. The key is kept, so the details come back if later results include that brand
  // again.
  const selectedHit = hits.find(({ brand_key }) => brand_key === selectedKey);

  return (
    <>
      <BrandSearchPanel search={search} />
      <div ref={search.resultsRef} className="empty:hidden">
        {hits.length === 0 ? (
          <ResultsFallback search={search} />
        ) : (
          <SplitView
            storageKey="brands-discover"
            inspectorLabel={selectedHit ? `${selectedHit.brand} · ${BRAND_SOURCE_LABELS[source]}` : "Brand"}
            onClose={() => setSelectedKey(null)}
            inspector={selectedHit && <BrandHitCard hit={selectedHit} actions={actions} />}
            list={
              <BrandResultsPanel search={search}>
                <BrandHitsTable
                  hits={hits}
                  isSearching={search.isSearching}
                  selectedKey={selectedKey}
                  onSelect={setSelectedKey}
                  actions={actions}
                />
              </BrandResultsPanel>
            }
          />
        )}
      </div>
      {search.isAvailable && (
        <Panel title="How brand discovery works">
          <p className="max-w-[100ch] text-copy text-ink-2">
            Zanquill doesn't keep a copy of every Amazon brand. Each search asks a data source on demand, so
            you can find brands nobody in your workspace has seen before. The app picks the source for you:
            Keepa's product database when Keepa is connected (by name or by category), otherwise the Amazon
            catalog through your own seller connection (by name, 20 per page).
          </p>
        </Panel>
      )}
      {search.tokenDialog}
      {keepaResearch.dialog}
      <ResearchBrandDialog
        initial={dialogBrand}
        onClose={() => setDialogBrand(null)}
        onDone={(brand) => navigate(brandLink(brand, "amazon"))}
      />
    </>
  );
}

/**
 * Stands in for the results while there are no hits. The order of the checks matters: a running
 * search comes first, so that a repeated search shows the skeleton and not "No brands found" from
 * the one before.
 */
function ResultsFallback({ search }: { search: BrandSearchState }) {
  const { source, isSearching, shownQuery, isAvailable } = search;
  if (isSearching)
    return (
      <Panel title="Brands found">
        <TableSkeleton rows={6} />
      </Panel>
    );
  // A defined `shownQuery` with no hits means that a search finished empty. Undefined means that
  // none has been shown yet, which leads to the invitation below.
  if (shownQuery !== undefined)
    return (
      <BrandResultsPanel search={search}>
        <EmptyState title="No brands found">
          Nothing matched “{shownQuery}”. Try a shorter name, another spelling, or a category search.
        </EmptyState>
      </BrandResultsPanel>
    );
  // When search is unavailable this renders nothing, which leaves the wrapper in the tab empty, so
  // its `empty:hidden` class removes it from the layout.
  return (
    isAvailable && (
      <Surface as="div" padding="none" className="p-panel">
        <EmptyState title={`Search ${BRAND_SOURCE_NAMES[source]} for a brand`}>
          {source === "keepa"
            ? "Type any brand name, or switch to By category, and press Search. Nothing is sent to Keepa until you do."
            : "Type any brand name and press Search. Nothing is sent to Amazon until you do."}
        </EmptyState>
      </Surface>
    )
  );
}
