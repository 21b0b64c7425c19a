import { useState } from "react";
import { needsConnection } from "#core/api/api-error.ts";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { isOutage } from "#core/page/recovery.ts";
import { useListAnswer } from "#ui/hooks/use-list.ts";
import { Panel } from "#ui/page/panel.tsx";
import { Contained } from "#ui/status/contained.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { CategoryLevelPanel } from "./category-level-panel.tsx";
import { CategoryRail } from "./category-rail.tsx";

const CATEGORY_LEVEL_PAGE_SIZE = 50;
const FRESH_MS = 3_600_000;
const THING = "Amazon's categories";

interface CategoryTreeViewProps {
  /** 0 is the top of the tree. */
  categoryId: number;
  onNavigate: (id: number) => void;
}

export function CategoryTreeView({ categoryId, onNavigate }: CategoryTreeViewProps) {
  // Each category starts on its first page, even if it's opened with Back or a link.
  let [place, setPlace] = useState({ categoryId, page: 0 });
  if (place.categoryId !== categoryId) {
    place = { categoryId, page: 0 };
    setPlace(place);
  }
  const offset = place.page * CATEGORY_LEVEL_PAGE_SIZE;
  const { answer, shown, updating, lastError, retry } = useListAnswer(place, {
    queryKey: keepaKeys.categoryTree(categoryId, offset),
    queryFn: () => keepaApi.categoryTree(categoryId, offset, CATEGORY_LEVEL_PAGE_SIZE),
    staleTime: FRESH_MS,
    meta: { costs: true },
  });
  const turnTo = (page: number) => setPlace({ categoryId, page });

  function open(id: number) {
    if (id === categoryId) turnTo(0);
    else onNavigate(id);
  }

  return (
    <div className="grid items-start gap-4 @5xl/main:grid-cols-[18.75rem_minmax(0,1fr)]">
      <Contained thing={THING}>
        <CategoryRail isAtTop={categoryId === 0} path={answer?.path ?? []} onOpen={open} />
        {answer && (!lastError || isOutage(lastError)) ? (
          <CategoryLevelPanel
            level={answer}
            page={shown.page}
            updating={updating}
            onPage={turnTo}
            onOpen={open}
          />
        ) : (
          <Panel title="Amazon categories">
            {lastError ? <LevelFailure error={lastError} onRetry={retry} /> : <TableSkeleton rows={8} />}
          </Panel>
        )}
      </Contained>
    </div>
  );
}

const LevelFailure = ({ error, onRetry }: { error: unknown; onRetry: () => void }) =>
  needsConnection(error) ? (
    <EmptyState title="Amazon's category list isn't available for this workspace yet">
      {error.reason || "It comes from Keepa, which isn't switched on for your workspace yet."} You can still
      browse the categories of products you've researched.
    </EmptyState>
  ) : (
    <ErrorState error={error} thing={THING} onRetry={onRetry} />
  );
