/*
 * Shows the best-seller list of a chosen Keepa category. The category and limit form a key that is
 * handed to the auto-run hook together with the loader, and the request passes through the token
 * confirmation hook. A result is stored with the category it was requested for, and the title, row
 * count and table are drawn from that stored result rather than from the current selection.
 */
import { RotateCw } from "lucide-react";
import { useState } from "react";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaCategoryMatch, KeepaRow } from "#core/api/records/keepa.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useScrollToResults } from "#ui/page/use-scroll-to-results.ts";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import { ExplorerLayout, ResultsPanel, ResultsToolbar } from "../explorer/explorer-layout.tsx";
import { FINDER_MODES } from "../explorer/finder-modes.ts";
import { useKeepaResultActions } from "../explorer/use-result-actions.tsx";
import { KeepaDisclaimer } from "../keepa-notices.tsx";
import { KeepaRowsTable } from "../rows/keepa-rows-table.tsx";
import { useAutoRun } from "../use-auto-run.ts";
import { useKeepaTokenConfirm } from "../use-keepa-token-confirm.tsx";
import { CategoryPanel } from "./category-panel.tsx";

interface KeepaBestSellersProps {
  onOpen: (asin: string) => void;
  initialCategory?: KeepaCategoryMatch;
}

export function KeepaBestSellers({ onOpen, initialCategory }: KeepaBestSellersProps) {
  // The initial category is read only on the first render; a later change of the prop doesn't
  // alter the selection.
  const [selectedCategory, setSelectedCategory] = useState(initialCategory);
  const [limit, setLimit] = useState(50);
  // Keeping the category beside its rows lets the title name the right one while a list for
  // another category is still loading.
  const [list, setList] = useState<{ category: KeepaCategoryMatch; rows: KeepaRow[] }>();
  const { run, pending, error, dialog } = useKeepaTokenConfirm(
    {
      key: ["keepa", "best-sellers"],
      send: (request: { category: KeepaCategoryMatch; limit: number }, confirmed) =>
        keepaApi.bestSellers(request.category.id, request.limit, confirmed),
    },
    ({ rows }, { category }) => setList({ category, rows }),
  );
  const actions = useKeepaResultActions("best-sellers", list?.rows);

  // An error takes the place of the list as the watched value, so a failed load also counts as
  // something to scroll to.
  const resultsScroll = useScrollToResults<HTMLDivElement>(error ?? list);
  // Does nothing until a category is selected. Recheck, retry and a repeated pick all call it
  // directly.
  const loadList = () => void (selectedCategory && run({ category: selectedCategory, limit }));
  // The key combines both inputs, so an ID of 12 with a limit of 50 gives "12|50" and changing
  // either one makes a new key. It is null while nothing is selected.
  useAutoRun(selectedCategory ? `${selectedCategory.id}|${limit}` : null, loadList);

  // An error hides the old rows without discarding them. The toolbar tests the stored list
  // instead, so Recheck stays available after a failed reload. The table counts as loading only
  // when there are no current rows to keep on screen.
  const currentList = error ? undefined : list;
  const titleCategory = currentList?.category ?? selectedCategory;
  return (
    <ExplorerLayout
      resultsRef={resultsScroll.resultsRef}
      filters={
        <CategoryPanel
          selected={selectedCategory}
          onSelect={(category) => {
            resultsScroll.expectResults({ isUserStarted: true });
            // Picking the selected category again leaves the key unchanged, so the list is
            // reloaded directly. For a different category only the state is set, because loadList
            // in this render still refers to the old selection.
            if (category.id === selectedCategory?.id) loadList();
            else setSelectedCategory(category);
          }}
          limit={limit}
          onLimitChange={(count) => {
            // Changing the count is marked as not started by the user, unlike picking a category.
            resultsScroll.expectResults({ isUserStarted: false });
            setLimit(count);
          }}
        />
      }
    >
      <ResultsPanel
        title={titleCategory ? `Best sellers in ${titleCategory.name}` : "Best sellers"}
        description={
          currentList
            ? `${formatCount(currentList.rows.length, "product")}, best first`
            : "The category's best-seller list, with prices, demand and competition."
        }
        footer={currentList && <KeepaDisclaimer />}
      >
        {list || pending || error ? (
          <KeepaRowsTable
            {...actions.tableProps}
            id="keepa.best-sellers"
            caption="Best sellers"
            onOpen={onOpen}
            loading={pending && !currentList}
            refetching={pending}
            error={error}
            onRetry={loadList}
            toolbar={
              list && (
                <ResultsToolbar>
                  {actions.renderSaveAllButton("Save all to Leads", !currentList)}
                  <Button size="sm" disabled={pending} onClick={loadList}>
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
