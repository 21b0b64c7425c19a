/*
 * Loads one page of a category level and shows it next to the search and path rail. The parent
 * owns the category ID, while the page number is local state that is tied to that ID. Opening
 * another category goes out through onNavigate and comes back as a new categoryId. If an outage
 * interrupts a later request, the level already loaded stays on screen; other errors replace it.
 */
import { useState } from "react";
import { needsConnection } from "#core/api/api-error.ts";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { isOutage } from "#core/page/recovery.ts";
import { useListQuery } from "#ui/hooks/use-list.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { CategoryLevelPanel } from "./category-level-panel.tsx";
import { CategoryRail } from "./category-rail.tsx";

const CATEGORY_LEVEL_PAGE_SIZE = 50;
/**
 * One hour. Returning to a level within that time uses the cached copy instead of a new request
 * that may cost tokens.
 */
const STALE_TIME_MS = 3_600_000;
const DATA_NAME = "Amazon's categories";

interface CategoryTreeViewProps {
  /** 0 is the top of the tree. */
  categoryId: number;
  onNavigate: (id: number) => void;
}

export function CategoryTreeView({ categoryId, onNavigate }: CategoryTreeViewProps) {
  // Each category starts on its first page, even if it's opened with Back or a link.
  let [position, setPosition] = useState({ categoryId, page: 0 });
  // Resetting during render, not in an effect, keeps the query below from asking for the new
  // category at the old offset. The local variable is reassigned too, so the rest of this pass
  // already uses page 0. The condition is false on the next pass, which ends the loop.
  if (position.categoryId !== categoryId) {
    position = { categoryId, page: 0 };
    setPosition(position);
  }
  // Pages count from zero, so page 2 starts at 2 × 50 = 100.
  const offset = position.page * CATEGORY_LEVEL_PAGE_SIZE;
  const { data, shownFilters, updating, lastError, retry } = useListQuery(position, {
    queryKey: keepaKeys.categoryTree(categoryId, offset),
    queryFn: () => keepaApi.categoryTree(categoryId, offset, CATEGORY_LEVEL_PAGE_SIZE),
    staleTime: STALE_TIME_MS,
    meta: { hasCost: true },
  });
  const goToPage = (page: number) => setPosition({ categoryId, page });

  function openCategory(id: number) {
    // Navigating to the category that is already open wouldn't change categoryId, so the page has
    // to be reset here.
    if (id === categoryId) goToPage(0);
    else onNavigate(id);
  }

  return (
    <div className="grid items-start gap-4 @5xl/main:grid-cols-[18.75rem_minmax(0,1fr)]">
      <RetryErrorBoundary contentName={DATA_NAME}>
        <CategoryRail isAtTop={categoryId === 0} path={data?.path ?? []} onOpen={openCategory} />
        {data && (!lastError || isOutage(lastError)) ? (
          <CategoryLevelPanel
            level={data}
            page={shownFilters.page}
            updating={updating}
            onPage={goToPage}
            onOpen={openCategory}
          />
        ) : (
          <Panel title="Amazon categories">
            {lastError ? <LevelFailure error={lastError} onRetry={retry} /> : <TableSkeleton rows={8} />}
          </Panel>
        )}
      </RetryErrorBoundary>
    </div>
  );
}

/**
 * Trying again can't help while Keepa isn't connected, so that case gets an explanation without a
 * retry button.
 */
const LevelFailure = ({ error, onRetry }: { error: unknown; onRetry: () => void }) =>
  needsConnection(error) ? (
    <EmptyState title="Amazon's category list isn't available for this workspace yet">
      {error.reason || "It comes from Keepa, which isn't switched on for your workspace yet."} You can still
      browse the categories of products you've researched.
    </EmptyState>
  ) : (
    <ErrorState error={error} dataName={DATA_NAME} onRetry={onRetry} />
  );
