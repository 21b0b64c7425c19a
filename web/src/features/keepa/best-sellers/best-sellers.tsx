import { RotateCw } from "lucide-react";
import { useState } from "react";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaCategoryMatch, KeepaRow } from "#core/api/records/keepa.ts";
import { countOf } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useResultsInSight } from "#ui/page/use-results-in-sight.ts";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import { ExplorerLayout, ResultsPanel, ResultsToolbar } from "../explorer/explorer-layout.tsx";
import { FINDER_MODES } from "../explorer/finder-modes.ts";
import { useKeepaResultActions } from "../explorer/use-result-actions.tsx";
import { KeepaDisclaimer } from "../keepa-notices.tsx";
import { KeepaRowsTable } from "../rows/keepa-rows-table.tsx";
import { useAutoRun } from "../use-auto-run.ts";
import { useKeepaTokenConfirm } from "../use-keepa-token-confirm.tsx";
import { CategoryRail } from "./category-rail.tsx";

interface KeepaBestSellersProps {
  onOpen: (asin: string) => void;
  initialCategory?: KeepaCategoryMatch;
}

export function KeepaBestSellers({ onOpen, initialCategory }: KeepaBestSellersProps) {
  const [chosen, setChosen] = useState(initialCategory);
  const [limit, setLimit] = useState(50);
  const [list, setList] = useState<{ category: KeepaCategoryMatch; rows: KeepaRow[] }>();
  const { run, pending, error, dialog } = useKeepaTokenConfirm(
    {
      key: ["keepa", "best-sellers"],
      send: (asked: { category: KeepaCategoryMatch; limit: number }, confirmed) =>
        keepaApi.bestSellers(asked.category.id, asked.limit, confirmed),
    },
    ({ rows }, { category }) => setList({ category, rows }),
  );
  const actions = useKeepaResultActions("best-sellers", list?.rows);

  const inSight = useResultsInSight<HTMLDivElement>(error ?? list);
  const load = () => void (chosen && run({ category: chosen, limit }));
  useAutoRun(chosen ? `${chosen.id}|${limit}` : null, load);

  const shown = error ? undefined : list;
  const named = shown?.category ?? chosen;
  return (
    <ExplorerLayout
      resultsRef={inSight.area}
      rail={
        <CategoryRail
          chosen={chosen}
          onChoose={(category) => {
            inSight.expect(true);
            if (category.id === chosen?.id) load();
            else setChosen(category);
          }}
          limit={limit}
          onLimit={(count) => {
            inSight.expect(false);
            setLimit(count);
          }}
        />
      }
    >
      <ResultsPanel
        title={named ? `Best sellers in ${named.name}` : "Best sellers"}
        description={
          shown
            ? `${countOf(shown.rows.length, "product")}, best first`
            : "The category's best-seller list, with prices, demand and competition."
        }
        footer={shown && <KeepaDisclaimer />}
      >
        {list || pending || error ? (
          <KeepaRowsTable
            {...actions.table}
            id="keepa.best-sellers"
            caption="Best sellers"
            onOpen={onOpen}
            loading={pending && !shown}
            refetching={pending}
            error={error}
            onRetry={load}
            toolbar={
              list && (
                <ResultsToolbar>
                  {actions.saveAllButton("Save all to Leads", !shown)}
                  <Button size="sm" disabled={pending} onClick={load}>
                    <RotateCw aria-hidden="true" />
                    Recheck
                  </Button>
                </ResultsToolbar>
              )
            }
            empty={
              <NoMatches>
                Keepa returned no best sellers for this category. Try a broader parent category.
              </NoMatches>
            }
          />
        ) : (
          <EmptyState title="Pick a category" className="mx-panel mb-panel">
            {FINDER_MODES.best.empty} {FINDER_MODES.best.example}
          </EmptyState>
        )}
      </ResultsPanel>
      {dialog}
      {actions.dialog}
    </ExplorerLayout>
  );
}
