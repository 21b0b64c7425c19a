/*
 * Puts the ungating page together: it loads the approval records, shows them as a filterable list
 * with the selected one beside it, and opens the editor sheet. `UngatingPage` owns the query and
 * the editor, while `ApprovalList` owns the filter and the selection and exists only once there
 * are records. Whatever changes the selection goes through `selectRecord`, which first lets the
 * user keep a document they haven't uploaded yet. Edits aren't applied to the list by hand; new
 * data comes in through the query.
 */
import { useQuery } from "@tanstack/react-query";
import { Plus } from "lucide-react";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import { confirmClose } from "#core/session/leaving.ts";
import { Button } from "#ui/controls/button.tsx";
import { useToday } from "#ui/hooks/use-age.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { ClosingPartContext, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { getRowNavigation, SplitView } from "#ui/page/split-view.tsx";
import { SubNav, UNGATING_SUB_NAV } from "#ui/page/sub-nav.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { ApprovalEditorSheet } from "./approval-editor-sheet.tsx";
import { ApprovalFilters } from "./approval-filters.tsx";
import { type ApprovalFilter, filterApprovals, getScopeLabel } from "./approval-record.ts";
import { ApprovalRecordDetail } from "./approval-record-detail.tsx";
import { ApprovalsTable } from "./approvals-table.tsx";
import { InvoiceRouteGuide } from "./invoice-route-guide.tsx";

export function UngatingPage() {
  const canEdit = useCanEdit();
  const {
    data: records,
    error,
    refetch,
  } = useQuery({ queryKey: qk.approvals, queryFn: endpoints.approvals });
  // With a record the sheet edits it, and without one it creates a new approval. Closing replaces
  // the whole object, so the last edited record can't turn up in the next new form.
  const [editor, setEditor] = useState<{ open: boolean; record?: ApprovalRecord }>({ open: false });
  // Gives `false` for users who can't edit, which React renders as nothing. Without a variant the
  // button is the small one used in the empty state.
  const renderTrackButton = (label: string, variant?: "primary") =>
    canEdit && (
      <Button variant={variant} size={variant ? "md" : "sm"} onClick={() => setEditor({ open: true })}>
        <Plus aria-hidden="true" />
        {label}
      </Button>
    );

  // The order of the checks matters. An error is shown only while there are no records at all, so
  // a failed reload leaves the loaded list on screen, and the skeleton appears only when there is
  // neither data nor an error.
  function renderRecords() {
    if (!records && error) return <ErrorState dataName="your approvals" error={error} onRetry={refetch} />;
    if (!records) return <TableSkeleton rows={5} />;
    if (records.length > 0)
      return <ApprovalList records={records} onEdit={(record) => setEditor({ open: true, record })} />;
    return (
      <EmptyState title="No approvals tracked yet" actions={renderTrackButton("Track your first approval")}>
        When a product shows <strong className="font-medium text-ink">Restricted</strong> in research, add its
        brand, category or ASIN here. You get a checklist of the usual steps, expiry reminders and a place to
        keep invoices and letters of authorization.
      </EmptyState>
    );
  }
  return (
    <>
      <PageHeader
        title="Ungating"
        description="Your records of brand, category and product approvals: steps left, documents and expiry dates."
        about="Keep track of the brands, categories and products you've asked Amazon to approve you for. Choose a record to see its checklist and documents beside the list; each row's ⋯ button (or a right-click) shows its actions."
        primaryAction={renderTrackButton("Track an approval", "primary")}
        tabs={<SubNav label="Ungating views" items={UNGATING_SUB_NAV} />}
      />
      <div className="grid gap-3">
        <p role="note" aria-label="How approvals work" className="max-w-[110ch] text-ink-2 text-label">
          <strong className="font-medium text-ink">
            You apply in Seller Central; this page only keeps your records.
          </strong>{" "}
          Zanquill never creates documents or submits applications. Upload only genuine invoices and letters
          you received from suppliers or the brand.
        </p>
        {renderRecords()}
      </div>
      <ApprovalEditorSheet {...editor} onClose={() => setEditor({ open: false })} />
    </>
  );
}

interface ViewState {
  filter: ApprovalFilter;
  selectedId: string | null;
}

/** A link can select a record, but the URL doesn't change when the user selects another one. */
const URL_FORMAT: UrlFormat<ViewState> = {
  // A link ending in `?record=42` opens with record 42 selected. Without the parameter `get`
  // returns null, so nothing is selected.
  read: (query) => ({ selectedId: query.get("record") }),
  write: () => ({}),
};

function ApprovalList({
  records,
  onEdit,
}: {
  /**
   * The complete, unfiltered list, and never empty, because the page shows its own empty state
   * instead.
   */
  records: ApprovalRecord[];
  onEdit: (record: ApprovalRecord) => void;
}) {
  // The filter and the selection change separately: each call of `changeView` names just the part
  // that changes.
  const [{ filter, selectedId }, changeView] = useUrlState<ViewState>(
    { filter: "all", selectedId: null },
    URL_FORMAT,
  );
  /** If the user is adding a document to a record, asks the user before closing the record. */
  const closingPart = useClosingPart((query) => query.get("record") !== selectedId);
  // Closing the panel, stepping to another row and clicking a row all end here. If the user
  // chooses to stay, the selection isn't changed and the started document is kept.
  async function selectRecord(id: string | null) {
    if (await confirmClose(closingPart)) changeView({ selectedId: id });
  }
  // The current day is passed in because the "expiring" filter depends on it as well as on the
  // records.
  const visibleRecords = filterApprovals(records, filter, useToday());
  // Searches all records rather than the visible ones, so a record stays open when a filter hides
  // its row. If the record has been deleted, or a link names an unknown id, this is undefined and
  // the inspector stays empty.
  const selectedRecord = records.find(({ id }) => id === selectedId);

  // The detail view is keyed by the record's id, so choosing another record mounts a fresh one and
  // a half-filled document form isn't carried over. The context hands `closingPart` to the forms
  // inside, which ties their unsaved work to the question asked in `selectRecord`. Clicking the
  // selected row again passes null and closes it.
  return (
    <>
      <ApprovalFilters records={records} filter={filter} onChange={(next) => changeView({ filter: next })} />
      <SplitView
        storageKey="ungating"
        defaultWidth={460}
        inspectorLabel={selectedRecord ? `Approval: ${selectedRecord.scope_value}` : "Approval"}
        caption={selectedRecord && getScopeLabel(selectedRecord.scope)}
        onClose={() => selectRecord(null)}
        {...getRowNavigation(
          visibleRecords.map(({ id }) => id),
          selectedId,
          selectRecord,
        )}
        list={
          visibleRecords.length === 0 ? (
            <EmptyState title="Nothing in this state">Pick another state to see more records.</EmptyState>
          ) : (
            <ApprovalsTable
              records={visibleRecords}
              selectedId={selectedId}
              onOpen={({ id }) => selectRecord(id === selectedId ? null : id)}
              onEdit={onEdit}
            />
          )
        }
        inspector={
          selectedRecord && (
            <ClosingPartContext value={closingPart}>
              <ApprovalRecordDetail
                key={selectedRecord.id}
                record={selectedRecord}
                onEdit={() => onEdit(selectedRecord)}
              />
              <InvoiceRouteGuide />
            </ClosingPartContext>
          )
        }
      />
    </>
  );
}
