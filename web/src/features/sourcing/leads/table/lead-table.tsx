/*
 * Shows the lead list in a `DataTable` and connects it to state that the caller keeps. Filters,
 * sort, paging and selection come from `view`, the rows and their load status from `list`, and the
 * open lead from `activeKey`. User actions go out through `view` or the callbacks and come back as
 * new props. Rows, selection and the open lead are matched by `getLeadKey`, so they must all use
 * the same key.
 */
import { Pencil, Search, SquareCheck } from "lucide-react";
import { useCallback, useMemo, useState } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS } from "#features/sourcing/lead-status.ts";
import { addOrRemoveKeys } from "#ui/add-or-remove-keys.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { NoMatches } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { RowAttributes } from "#ui/table/data-table-row.tsx";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { SaveToFolderSubmenu } from "../../save-to-folder.tsx";
import { useLeadTags } from "../../tags/use-lead-tags.ts";
import { getLeadKey, getLeadName, getResearchAction, leadSavedItem } from "../lead.ts";
import { DescribePanel, LeadFilterBar } from "../list/lead-filter-bar.tsx";
import { toLeadSort } from "../list/lead-filters.ts";
import { MAX_LEADS } from "../list/lead-pages.ts";
import { NoLeadsYet } from "../list/no-leads.tsx";
import type { LeadList } from "../list/use-lead-list.ts";
import type { LeadViewState } from "../list/use-lead-view.ts";
import { LeadBulkBar } from "./lead-bulk-bar.tsx";
import { createLeadColumns, isSampleLead } from "./lead-columns.tsx";

/**
 * Used in two places: above the rows when `list.isTruncated` is set, and as the empty message when
 * this page has no rows although `total` is above 0.
 */
const TRUNCATED_NOTE = `Both lists are merged from their first ${MAX_LEADS} leads each. Narrow the filters to see the rest.`;

interface LeadTableProps {
  view: LeadViewState;
  list: LeadList;
  /** The `getLeadKey` of the lead in the inspector. */
  activeKey: string | undefined;
  /**
   * Also called when a row gets the focus while a lead is open, so it may receive the lead that is
   * already open.
   */
  onOpen: (lead: PlaneLead) => void;
  /** Opens a lead and focuses its form. */
  onEdit: (lead: PlaneLead) => void;
  /** Called when Enter is pressed on the open lead's row. */
  onActiveRowEnter: () => void;
}

export function LeadTable({ view, list, activeKey, onOpen, onEdit, onActiveRowEnter }: LeadTableProps) {
  const { items, total } = list;
  const { selected } = view;
  // Shared by the filter bar, which changes it, and the note above the rows, which shows the
  // panel.
  const [isDescribePanelOpen, setDescribePanelOpen] = useState(false);
  const { colorOf } = useLeadTags();
  // Samples are only marked when the page mixes them with other leads. One sample among three rows
  // gives true; three samples, no samples or an empty page give false.
  const shouldMarkSamples = items.some(isSampleLead) && !items.every(isSampleLead);
  const isInspecting = activeKey !== undefined;
  // Has no effect alone: the filter bar only turns compact when the window is small and a lead is
  // open beside the list.
  const isSmallWindow = useMediaQuery("(width < 80rem)");
  // Changing one of the three dependencies rebuilds the columns, so `colorOf` should keep its
  // identity between renders as long as the tags are the same.
  const columns = useMemo(
    () => createLeadColumns({ shouldMarkSamples, isInspecting, colorOf }),
    [shouldMarkSamples, isInspecting, colorOf],
  );
  // `selected` can also hold keys of leads on other pages. With 5 keys selected and 2 of them
  // among `items`, this is 2, and because 5 > 2 the bulk note says that the actions only affect
  // this page.
  const selectedOnPageCount = items.filter((lead) => selected.has(getLeadKey(lead))).length;
  // An empty list only counts as a first run if it's current and unfiltered. Otherwise, leads may
  // exist that just aren't in this result. While this is true, an open describe panel isn't a
  // reason to show the note.
  const isFirstRun = list.isCurrent && total === 0 && !view.isFiltered;

  // The memoized callbacks below call these wrappers and list them as dependencies, instead of the
  // props themselves.
  const edit = useLatestCallback(onEdit);
  const handleActiveRowEnter = useLatestCallback(onActiveRowEnter);
  const setSelectedKeys = useLatestCallback(view.setSelected);

  // Only the open lead's row gets attributes, so this has to change whenever `activeKey` does.
  const getRowProps = useCallback(
    (lead: PlaneLead): RowAttributes =>
      getLeadKey(lead) === activeKey
        ? {
            "aria-current": true,
            onKeyDown(event) {
              // Enter pressed on a control inside the row bubbles up to here with that control as
              // its target. The comparison ignores it, so only Enter on the row itself counts.
              if (event.key === "Enter" && event.target === event.currentTarget) handleActiveRowEnter();
            },
          }
        : {},
    [activeKey, handleActiveRowEnter],
  );

  // Depends on `selected` because both the label and the new selection are worked out from it.
  // With an outdated set, selecting one lead would undo selections made since.
  const getRowActions = useCallback(
    (lead: PlaneLead): RowActionSet => {
      const key = getLeadKey(lead);
      const isSelected = selected.has(key);
      return {
        heading: getLeadName(lead),
        menuLabel: `Actions for ${getLeadName(lead)}`,
        menu: [
          { label: "Edit lead", icon: Pencil, onSelect: () => edit(lead) },
          { ...getResearchAction(lead), icon: Search },
          <SaveToFolderSubmenu key="save" item={leadSavedItem(lead)} />,
          "separator",
          {
            label: isSelected ? "Deselect" : "Select for bulk actions",
            icon: SquareCheck,
            // Hands over the complete new selection, not just this key, because `setSelected` also
            // gets the full set of keys from the table.
            onSelect: () => setSelectedKeys(addOrRemoveKeys(selected, [key], !isSelected)),
          },
          <OpenOnAmazonMenuItem key="amazon" asin={lead.asin} />,
        ],
      };
    },
    [selected, edit, setSelectedKeys],
  );

  // An empty result that isn't current counts as loading unless there's an error, so that the
  // table doesn't claim too early that there are no leads. Focusing a row only opens it while
  // another lead is already open; with the inspector closed, moving the focus through the rows
  // opens nothing. `toLeadSort` converts the table's sort before it's stored in the view.
  return (
    <DataTable
      id="leads.pipeline"
      noun="lead"
      dataName="your leads"
      caption="Leads. Select rows to apply bulk actions; open a row to edit it beside the list."
      selectPageLabel="Select all leads on this page"
      columns={columns}
      rows={items}
      rowKey={getLeadKey}
      rowLabel={(lead) => `lead ${getLeadName(lead)}`}
      rowProps={getRowProps}
      rowActions={getRowActions}
      onRowOpen={onOpen}
      onRowFocus={(lead) => activeKey && onOpen(lead)}
      selection="multi"
      selected={selected}
      onSelectionChange={(keys) => view.setSelected(keys)}
      bulkNote={
        selected.size > selectedOnPageCount &&
        `On this page: ${selectedOnPageCount} selected. The actions here only affect this page.`
      }
      bulkActions={(leads) => <LeadBulkBar leads={leads} onDeleted={view.clearSelection} />}
      manualSort
      naturalOrder
      sort={view.values.sort}
      onSortChange={(sort) => view.change({ sort: toLeadSort(sort) })}
      pagination={{
        total,
        page: view.paging.page,
        pageSize: view.pageSize,
        onPage: view.setPage,
        onPageSize: view.setPageSize,
      }}
      loading={list.isLoading || (total === 0 && !list.isCurrent && !list.error)}
      refetching={list.isFetching}
      error={list.error}
      onRetry={list.refetch}
      // If there are leads but none on this page, the merged list was cut off, so don't say that there are none.
      filtered={view.isFiltered || total > 0}
      toolbar={
        <LeadFilterBar
          view={view}
          list={list}
          isCompact={isInspecting && isSmallWindow}
          isDescribePanelOpen={isDescribePanelOpen}
          onDescribePanelChange={setDescribePanelOpen}
        />
      }
      note={
        ((isDescribePanelOpen && !isFirstRun) || list.isTruncated) && (
          <div className="grid grid-cols-1 gap-3">
            {isDescribePanelOpen && <DescribePanel view={view} />}
            {list.isTruncated && <p>{TRUNCATED_NOTE}</p>}
          </div>
        )
      }
      empty={{
        firstRun: <NoLeadsYet plane={list.plane} source={list.source} />,
        noMatches:
          total > 0 ? (
            TRUNCATED_NOTE
          ) : (
            <NoMatches onClear={view.clear}>
              {view.onlyStage
                ? `Nothing is in ${LEAD_STATUS_LABELS[view.onlyStage]} yet. Open a lead and change its stage, or select several and use Move to stage.`
                : "No leads match these filters. Try another stage or a shorter search term."}
            </NoMatches>
          ),
      }}
    />
  );
}
