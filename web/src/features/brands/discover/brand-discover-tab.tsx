import { useState } from "react";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { brandLink } from "#frame/navigation/page-links.ts";
import { useIsShown } from "#ui/hooks/use-is-shown.ts";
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
  const isShown = useIsShown();
  const search = useBrandSearch(initial);
  const watch = useBrandWatchToggle();
  const [selected, setSelected] = useState<string | null>(null);
  const [inDialog, setInDialog] = useState<string | null>(null);
  const keepa = useKeepaBrandResearch({
    says: ({ brand }) => `Researched ${brand}`,
    onDone: ({ brand }) => isShown() && navigate(brandLink(brand, "keepa")),
  });

  const { source, hits } = search;
  const actions: HitActions = {
    ...watch,
    source,
    researching: source === "keepa" && keepa.pending,
    research: ({ brand }: BrandSearchHit) =>
      source === "keepa" ? void keepa.run(brand) : setInDialog(brand),
  };
  const hit = hits.find(({ brand_key }) => brand_key === selected);

  return (
    <>
      <BrandSearchPanel search={search} />
      <div ref={search.area} className="empty:hidden">
        {hits.length === 0 ? (
          <NoBrands search={search} />
        ) : (
          <SplitView
            storageKey="brands-discover"
            inspectorLabel={hit ? `${hit.brand} · ${BRAND_SOURCE_LABELS[source]}` : "Brand"}
            onClose={() => setSelected(null)}
            inspector={hit && <BrandHitCard hit={hit} actions={actions} />}
            list={
              <BrandResultsPanel search={search}>
                <BrandHitsTable
                  hits={hits}
                  searching={search.searching}
                  selected={selected}
                  onSelect={setSelected}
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
      {keepa.dialog}
      <ResearchBrandDialog
        initial={inDialog}
        onClose={() => setInDialog(null)}
        onDone={(brand) => navigate(brandLink(brand, "amazon"))}
      />
    </>
  );
}

function NoBrands({ search }: { search: BrandSearchState }) {
  const { source, searching, answered, isAvailable } = search;
  if (searching)
    return (
      <Panel title="Brands found">
        <TableSkeleton rows={6} />
      </Panel>
    );
  if (answered !== undefined)
    return (
      <BrandResultsPanel search={search}>
        <EmptyState title="No brands found">
          Nothing matched “{answered}”. Try a shorter name, another spelling, or a category search.
        </EmptyState>
      </BrandResultsPanel>
    );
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
