/*
 * Shows a sheet that compares products by price history and current metrics. The query first runs
 * without approval; if it fails with a token estimate, the sheet offers a button that approves the
 * cost, which starts a second query. The loaded data then feeds both the chart and the table, and
 * the selected measure decides which history is drawn.
 */
import { useQuery } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import { keepaTokenEstimate } from "#core/api/keepa-errors.ts";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatInteger } from "#shared/format.ts";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import {
  Sheet,
  SheetActions,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { KeepaDisclaimer } from "../keepa-notices.tsx";
import { keepaComparisonEntity } from "../rows/keepa-saved.ts";
import { ActionNotice, LoadButton } from "../sheet/action-notice.tsx";
import { KeepaPanel } from "../sheet/keepa-panel.tsx";
import { KeepaTimeRangePanel } from "../sheet/keepa-time-range-panel.tsx";
import { KeepaCompareTable } from "./compare-table.tsx";
import { buildComparisonChart, KEEPA_COMPARE_MEASURES } from "./comparison.ts";

const MEASURE_OPTIONS = KEEPA_COMPARE_MEASURES.map(({ key, tab }) => ({ value: key, label: tab }));

export function KeepaCompareDialog({ asins, onClose }: { asins: string[]; onClose: () => void }) {
  const [selectedKey, setSelectedKey] = useState(MEASURE_OPTIONS[0]!.value);
  // Approval is part of the query key, so setting it starts a new query instead of reusing the
  // failed one. It lives in this component, so a newly mounted dialog asks again.
  const [isApproved, setApproved] = useState(false);
  const { data, error, refetch } = useQuery({
    queryKey: keepaKeys.comparison(asins, isApproved),
    // Both measures arrive in one answer, which is why the selected measure isn't part of the key.
    queryFn: () => keepaApi.compare(asins, isApproved),
    retry: false,
    meta: { hasCost: true },
  });
  // The lookup can't fail, because the selectable keys are made from this same list.
  const measure = KEEPA_COMPARE_MEASURES.find(({ key }) => key === selectedKey)!;
  // Changing the measure rebuilds the chart from the data already loaded. `measure` is an element
  // of a constant array, so its identity is stable and the memo holds between renders.
  const chart = useMemo(() => data && buildComparisonChart(data, measure), [data, measure]);
  const tokens = formatInteger(keepaTokenEstimate(error));

  // The order of the checks matters. A request for approval is itself an error, so it must be
  // handled before the general error state, which would offer a plain retry with the same
  // unapproved request.
  function renderContent() {
    if (tokens)
      return (
        <ActionNotice
          title="These histories need Keepa tokens"
          description={`Loading them costs about ${tokens} Keepa tokens. You spend nothing until you load.`}
        >
          <LoadButton onLoad={() => setApproved(true)}>Load ({tokens} Keepa tokens)</LoadButton>
        </ActionNotice>
      );
    if (error)
      return (
        <ErrorState
          error={error}
          onRetry={() => refetch({ cancelRefetch: false })}
          dataName="the comparison"
        />
      );
    // After approval, the new key has no data yet, so the skeleton also covers the paid load.
    if (!data || !chart) return <TableSkeleton rows={4} />;
    return (
      <>
        <SegmentedFilter
          label="Price measure"
          items={MEASURE_OPTIONS}
          value={selectedKey}
          onChange={setSelectedKey}
        />
        <KeepaTimeRangePanel title={measure.title} {...chart} />
        <KeepaPanel title="Current metrics" description="The best value of a row is marked Best." flush>
          <KeepaCompareTable rows={data.items.map(({ summary }) => summary)} />
          <div className="px-panel pb-3">
            <KeepaDisclaimer />
          </div>
        </KeepaPanel>
      </>
    );
  }

  // The sheet is open for as long as it is mounted. Closing it just calls `onClose`, and the
  // parent has to remove the component.
  return (
    <Sheet open onOpenChange={onClose}>
      <SheetContent size="lg">
        <SheetHeader className="flex-row items-center gap-3">
          <div className="min-w-0 flex-1">
            <SheetTitle>Compare {asins.length} products</SheetTitle>
            <SheetDescription className="text-ink-3 text-label">
              {measure.title} and current metrics from Keepa. Select a product to open it.
            </SheetDescription>
          </div>
          <SheetActions>
            <SaveToFolderButton item={keepaComparisonEntity(asins)} />
          </SheetActions>
        </SheetHeader>
        <div className="isolate grid gap-4 p-5 aura:p-6">{renderContent()}</div>
      </SheetContent>
    </Sheet>
  );
}
