import { Pencil, Search, SquareCheck } from "lucide-react";
import { useCallback, useMemo, useState } from "react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { LEAD_STATUS_LABELS } from "#ui/product/lead-status.ts";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { NoMatches } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { RowAttributes } from "#ui/table/data-table-row.tsx";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { withKeys } from "#ui/with-keys.ts";
import { SaveToFolderSubmenu } from "../../save-to-folder.tsx";
import { useLeadTags } from "../../tags/use-lead-tags.ts";
import { leadKey, leadName, leadSavedItem, researchAction } from "../lead.ts";
import { DescribePanel, LeadFilterBar } from "../list/lead-filter-bar.tsx";
import { leadSortOf } from "../list/lead-filters.ts";
import { MOST_LEADS } from "../list/lead-pages.ts";
import { NoLeadsYet } from "../list/no-leads.tsx";
import type { LeadList } from "../list/use-lead-list.ts";
import type { LeadViewState } from "../list/use-lead-view.ts";
import { LeadBulkBar } from "./lead-bulk-bar.tsx";
import { isSampleLead, leadColumns } from "./lead-columns.tsx";

const TRUNCATED = `Both lists are merged from their first ${MOST_LEADS} leads each. Narrow the filters to see the rest.`;

interface LeadTableProps {
  view: LeadViewState;
  list: LeadList;
  /** The `leadKey` of the lead in the inspector. */
  activeKey: string | undefined;
  onOpen: (lead: PlaneLead) => void;
  /** Opens a lead and focuses its form. */
  onEdit: (lead: PlaneLead) => void;
  /** Called when Enter is pressed on the open lead's row. */
  onEnterActive: () => void;
}

export function LeadTable({ view, list, activeKey, onOpen, onEdit, onEnterActive }: LeadTableProps) {
  const { items, total } = list;
  const { selected } = view;
  const [describing, setDescribing] = useState(false);
  const { colorOf } = useLeadTags();
  const marksSamples = items.some(isSampleLead) && !items.every(isSampleLead);
  const isInspecting = activeKey !== undefined;
  const isSmallWindow = useMediaQuery("(width < 80rem)");
  const columns = useMemo(
    () => leadColumns({ marksSamples, isInspecting, colorOf }),
    [marksSamples, isInspecting, colorOf],
  );
  const selectedHere = items.filter((lead) => selected.has(leadKey(lead))).length;
  const isFirstRun = list.isCurrent && total === 0 && !view.isFiltered;

  const edit = useLatestCallback(onEdit);
  const enterActive = useLatestCallback(onEnterActive);
  const select = useLatestCallback(view.setSelected);

  const rowProps = useCallback(
    (lead: PlaneLead): RowAttributes =>
      leadKey(lead) === activeKey
        ? {
            "aria-current": true,
            onKeyDown(event) {
              if (event.key === "Enter" && event.target === event.currentTarget) enterActive();
            },
          }
        : {},
    [activeKey, enterActive],
  );

  const rowActions = useCallback(
    (lead: PlaneLead): RowActionSet => {
      const key = leadKey(lead);
      const isSelected = selected.has(key);
      return {
        heading: leadName(lead),
        menuLabel: `Actions for ${leadName(lead)}`,
        menu: [
          { label: "Edit lead", icon: Pencil, onSelect: () => edit(lead) },
          { ...researchAction(lead), icon: Search },
          <SaveToFolderSubmenu key="save" item={leadSavedItem(lead)} />,
          "separator",
          {
            label: isSelected ? "Deselect" : "Select for bulk actions",
            icon: SquareCheck,
            onSelect: () => select(withKeys(selected, [key], !isSelected)),
          },
          <OpenOnAmazonMenuItem key="amazon" asin={lead.asin} />,
        ],
      };
    },
    [selected, edit, select],
  );

  return (
    <DataTable
      id="leads.pipeline"
      noun="lead"
      thing="your leads"
      caption="Leads. Select rows to apply bulk actions; open a row to edit it beside the list."
      selectPageLabel="Select all leads on this page"
      columns={columns}
      rows={items}
      rowKey={leadKey}
      rowLabel={(lead) => `lead ${leadName(lead)}`}
      rowProps={rowProps}
      rowActions={rowActions}
      onRowOpen={onOpen}
      onRowFocus={(lead) => activeKey && onOpen(lead)}
      selection="multi"
      selected={selected}
      onSelectionChange={(keys) => view.setSelected(keys)}
      bulkNote={
        selected.size > selectedHere &&
        `On this page: ${selectedHere} selected. The actions here only affect this page.`
      }
      bulkActions={(leads) => <LeadBulkBar leads={leads} onDeleted={view.clearSelection} />}
      manualSort
      naturalOrder
      sort={view.values.sort}
      onSortChange={(sort) => view.change({ sort: leadSortOf(sort) })}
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
      filtered={view.isFiltered || total > 0}
      toolbar={
        <LeadFilterBar
          view={view}
          list={list}
          isTight={isInspecting && isSmallWindow}
          describing={describing}
          onDescribing={setDescribing}
        />
      }
      note={
        ((describing && !isFirstRun) || list.truncated) && (
          <div className="grid grid-cols-1 gap-3">
            {describing && <DescribePanel view={view} />}
            {list.truncated && <p>{TRUNCATED}</p>}
          </div>
        )
      }
      empty={{
        firstRun: <NoLeadsYet plane={list.plane} source={list.source} />,
        noMatches:
          total > 0 ? (
            TRUNCATED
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
