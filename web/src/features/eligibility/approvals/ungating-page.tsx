import { useQuery } from "@tanstack/react-query";
import { Plus } from "lucide-react";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import { mayClose } from "#core/session/leaving.ts";
import { Button } from "#ui/controls/button.tsx";
import { type AddressForm, useAddressState } from "#ui/hooks/use-address-state.ts";
import { useToday } from "#ui/hooks/use-age.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { InClosingPart, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { rowSteps, SplitView } from "#ui/page/split-view.tsx";
import { SubNav, UNGATING_SUB_NAV } from "#ui/page/sub-nav.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { ApprovalEditorSheet } from "./approval-editor-sheet.tsx";
import { ApprovalFilters } from "./approval-filters.tsx";
import { type ApprovalFilter, filterApprovals, scopeLabel } from "./approval-record.ts";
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
  const [editor, setEditor] = useState<{ open: boolean; record?: ApprovalRecord }>({ open: false });
  const trackButton = (label: string, variant?: "primary") =>
    canEdit && (
      <Button variant={variant} size={variant ? "md" : "sm"} onClick={() => setEditor({ open: true })}>
        <Plus aria-hidden="true" />
        {label}
      </Button>
    );

  return (
    <>
      <PageHeader
        title="Ungating"
        description="Your records of brand, category and product approvals: steps left, documents and expiry dates."
        about="Keep track of the brands, categories and products you've asked Amazon to approve you for. Choose a record to see its checklist and documents beside the list; each row's ⋯ button (or a right-click) shows its actions."
        primaryAction={trackButton("Track an approval", "primary")}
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
        {!records ? (
          error ? (
            <ErrorState thing="your approvals" error={error} onRetry={refetch} />
          ) : (
            <TableSkeleton rows={5} />
          )
        ) : records.length === 0 ? (
          <EmptyState title="No approvals tracked yet" actions={trackButton("Track your first approval")}>
            When a product shows <strong className="font-medium text-ink">Restricted</strong> in research, add
            its brand, category or ASIN here. You get a checklist of the usual steps, expiry reminders and a
            place to keep invoices and letters of authorization.
          </EmptyState>
        ) : (
          <ApprovalList records={records} onEdit={(record) => setEditor({ open: true, record })} />
        )}
      </div>
      <ApprovalEditorSheet {...editor} onClose={() => setEditor({ open: false })} />
    </>
  );
}

interface View {
  filter: ApprovalFilter;
  selected: string | null;
}

/** A link can select a record, but the URL doesn't change when the user selects another one. */
const ADDRESS: AddressForm<View> = {
  read: (query) => ({ selected: query.get("record") }),
  write: () => ({}),
};

function ApprovalList({
  records,
  onEdit,
}: {
  records: ApprovalRecord[];
  onEdit: (record: ApprovalRecord) => void;
}) {
  const [{ filter, selected }, change] = useAddressState<View>({ filter: "all", selected: null }, ADDRESS);
  /** If the user is adding a document to a record, asks the user before closing the record. */
  const details = useClosingPart((query) => query.get("record") !== selected);
  const select = async (id: string | null) => (await mayClose(details)) && change({ selected: id });
  const shown = filterApprovals(records, filter, useToday());
  const record = records.find(({ id }) => id === selected);

  return (
    <>
      <ApprovalFilters records={records} filter={filter} onChange={(next) => change({ filter: next })} />
      <SplitView
        storageKey="ungating"
        defaultWidth={460}
        inspectorLabel={record ? `Approval: ${record.scope_value}` : "Approval"}
        caption={record && scopeLabel(record.scope)}
        onClose={() => select(null)}
        {...rowSteps(
          shown.map(({ id }) => id),
          selected,
          select,
        )}
        list={
          shown.length === 0 ? (
            <EmptyState title="Nothing in this state">Pick another state to see more records.</EmptyState>
          ) : (
            <ApprovalsTable
              records={shown}
              selected={selected}
              onOpen={({ id }) => select(id === selected ? null : id)}
              onEdit={onEdit}
            />
          )
        }
        inspector={
          record && (
            <InClosingPart value={details}>
              <ApprovalRecordDetail key={record.id} record={record} onEdit={() => onEdit(record)} />
              <InvoiceRouteGuide />
            </InClosingPart>
          )
        }
      />
    </>
  );
}
