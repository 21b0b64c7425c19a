/*
 * Shows the submissions tab: a status filter, a button that lifts the SKU filter, and the table
 * with its detail panel. Status and page live in `useListFilters`, while the SKU and the selection
 * belong to the parent and arrive as props. The query result and the selection meet in
 * `useSelectableRows`, whose `state` feeds the table and decides which submission the panel shows.
 */
import { X } from "lucide-react";
import type { SubmissionStatus } from "#core/api/records/listings.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useListFilters } from "#ui/hooks/use-list.ts";
import { EmptyState } from "#ui/status/states.tsx";
import { useListingSubmission, useListingSubmissions } from "../../data/queries.ts";
import { Note } from "../../parts/notices.tsx";
import { SUBMISSION_STATUSES } from "../../parts/statuses.ts";
import {
  getPageQuery,
  RowsContent,
  RowsWithDetail,
  type SelectionProps,
  useSelectableRows,
} from "../rows-with-detail.tsx";
import { SubmissionDetail } from "./submission-detail.tsx";
import { SUBMISSIONS_TABLE } from "./submissions-table.tsx";

/**
 * `null` means no status filter and is labelled "All".
 */
const SUBMISSION_STATUS_FILTERS = [
  null,
  "draft",
  "processing",
  "completed",
  "needs_attention",
  "failed",
  "not_sent",
] as const;

interface TabProps extends SelectionProps {
  sku: string | null;
  onShowAllSkus: () => void;
}

export function SubmissionsTab({ sku, onShowAllSkus, ...selection }: TabProps) {
  const { values, set, setPage } = useListFilters<{ status: SubmissionStatus | null }>({ status: null });
  const list = useListingSubmissions({ status: values.status, sku, ...getPageQuery(values.page) });
  const state = useSelectableRows(
    { list, page: values.page, onPage: setPage, ...selection },
    useListingSubmission,
  );
  const { selectedRow } = state;
  // Uses the filters that the list reports as shown, not the current `values`, so that the empty
  // message describes the list on screen.
  const isFiltered = Boolean(list.shownFilters.status || list.shownFilters.sku);
  // Counts are looked up by status, with "all" for the `null` option. Before the data has arrived,
  // `count` is undefined.
  const statusOptions = SUBMISSION_STATUS_FILTERS.map((value) => ({
    value,
    label: value ? SUBMISSION_STATUSES[value].label : "All",
    count: list.data?.counts?.[value ?? "all"],
  }));

  // The `key` on `SubmissionDetail` remounts the panel when another submission is selected, so
  // component state inside it doesn't carry over from the previous one. Closing the panel means
  // selecting `null` in the parent.
  return (
    <div className="grid gap-3">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <SegmentedFilter
          label="Submission status"
          items={statusOptions}
          value={values.status}
          onChange={(status) => set({ status })}
        />
        {sku && (
          <Button size="sm" aria-label={`Show every SKU (now SKU ${sku})`} onClick={onShowAllSkus}>
            SKU {sku}
            <X aria-hidden="true" />
          </Button>
        )}
        <Note>Every offer, price change and delete you sent or saved, with Amazon's answer.</Note>
      </div>
      <RowsContent
        state={state}
        dataName="your submissions"
        skeletonRows={6}
        empty={
          <EmptyState title={isFiltered ? "No submissions match" : "No submissions yet"}>
            Offers you save, validate or submit appear here with Amazon's answer.
          </EmptyState>
        }
      >
        <RowsWithDetail
          id="listings-submissions"
          noun="submission"
          table={SUBMISSIONS_TABLE}
          state={state}
          detail={
            selectedRow && (
              <SubmissionDetail
                key={selectedRow.id}
                submission={selectedRow}
                onClose={() => selection.onSelect(null)}
              />
            )
          }
          detailLabel={selectedRow ? `Submission ${selectedRow.sku}` : "Submission detail"}
        />
      </RowsContent>
    </div>
  );
}
