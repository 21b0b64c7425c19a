/*
 * Lists approval records as a table, one row each, with the state, checklist progress, dates and
 * number of documents. It keeps no state: the caller filters the records, says which one is
 * selected and handles opening and editing. The table ties those callbacks to each record, so a
 * row calls them without arguments. A row offers its actions through a menu whose entries depend
 * on the user's role and on the record having a link.
 */
import { ExternalLink, ListChecks, Paperclip, Pencil } from "lucide-react";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { ContextMenuItem } from "#ui/overlay/context-menu.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { RowActions, RowMenuTrigger } from "#ui/table/row-actions.tsx";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import { Table, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { ApprovalDateCell, ApprovalStateBadge, ChecklistProgress } from "./approval-parts.tsx";
import {
  EXPIRY_WARNING_DAYS,
  getApprovalState,
  getScopeLabel,
  REMINDER_WARNING_DAYS,
} from "./approval-record.ts";

interface ApprovalsTableProps {
  /**
   * Shown in the order given. The table neither sorts nor filters them.
   */
  records: ApprovalRecord[];
  /**
   * Compared with each record's id. Null, or the id of a record that the filter hides, simply
   * marks no row.
   */
  selectedId: string | null;
  /**
   * Also called for the row that is already selected. The caller decides what that means; the
   * ungating page closes the record.
   */
  onOpen: (record: ApprovalRecord) => void;
  onEdit: (record: ApprovalRecord) => void;
}

/**
 * `TableRows` supplies the props that each row element needs, and the render function passes them
 * on together with the record. The date columns use the same warning periods as the detail view,
 * so a date is flagged in both places at once.
 */
export const ApprovalsTable = ({ records, selectedId, onOpen, onEdit }: ApprovalsTableProps) => (
  <Panel as="div" className="overflow-clip">
    <Table aria-label="Approval records" className="min-w-160">
      <TableHeader>
        <TableRow>
          <TableHead sticky>Covers</TableHead>
          <TableHead>State</TableHead>
          <TableHead>Checklist</TableHead>
          <TableHead>Expires</TableHead>
          <TableHead>Reminder</TableHead>
          <TableHead numeric priority="medium">
            Documents
          </TableHead>
          <TableHead numeric resizable={false}>
            {/* Aligns the heading with the times, which are followed by the row menus. */}
            <span className="pr-8">Updated</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableRows rows={records} rowKey={({ id }) => id} onRowOpen={onOpen}>
        {(record, rowProps) => (
          <ApprovalRecordRow
            record={record}
            rowProps={rowProps}
            isSelected={record.id === selectedId}
            onOpen={() => onOpen(record)}
            onEdit={() => onEdit(record)}
          />
        )}
      </TableRows>
    </Table>
  </Panel>
);

interface ApprovalRecordRowProps {
  record: ApprovalRecord;
  /**
   * These come from `TableRows` and have to end up on the `TableRow` element itself.
   */
  rowProps: RowElementProps;
  isSelected: boolean;
  onOpen: () => void;
  onEdit: () => void;
}

/**
 * The name is a real button, so a record can be opened from the keyboard and its pressed state is
 * announced. Its `title` carries the full name, because a long one is truncated in the cell.
 */
function ApprovalRecordRow({ record, rowProps, isSelected, onOpen, onEdit }: ApprovalRecordRowProps) {
  const canEdit = useCanEdit();
  // A record without a `documents` list counts as having 0 documents.
  const documentCount = record.documents?.length ?? 0;
  // Entries that don't apply stay in the array as falsy values: `canEdit &&` leaves `false` for a
  // viewer, and a missing link leaves `null`. The link is a real anchor rather than an `onSelect`
  // handler, so the browser treats it like any other link, and it needs its own key as an element
  // in an array.
  const menu = [
    { label: "Checklist and documents", icon: ListChecks, onSelect: onOpen },
    canEdit && { label: "Edit record", icon: Pencil, onSelect: onEdit },
    record.approval_link && (
      <ContextMenuItem key="link" asChild>
        <a href={record.approval_link} target="_blank" rel="noreferrer">
          <ExternalLink aria-hidden="true" />
          Open in Seller Central
        </a>
      </ContextMenuItem>
    ),
  ];
  // `RowActions` wraps the whole row so that a right-click anywhere on it can open the menu, while
  // `RowMenuTrigger` in the last cell offers the same menu as a button. `data-state` is
  // `undefined` for other rows, which makes React leave the attribute out. The document count has
  // a hidden word after it, so a screen reader hears "1 document" or "2 documents" instead of a
  // bare number.
  return (
    <RowActions actions={{ heading: record.scope_value, menu }}>
      <TableRow {...rowProps} data-state={isSelected ? "selected" : undefined}>
        <TableCell sticky>
          <button
            type="button"
            data-by-key=""
            aria-pressed={isSelected}
            title={record.scope_value}
            onClick={onOpen}
            className="block max-w-name truncate rounded-tag text-left font-medium text-ink"
          >
            {record.scope_value}
          </button>
          <span className="block text-ink-3 text-label">{getScopeLabel(record.scope)}</span>
        </TableCell>
        <TableCell>
          <ApprovalStateBadge state={getApprovalState(record)} className="in-data-snug:whitespace-normal" />
        </TableCell>
        <TableCell>
          <ChecklistProgress record={record} />
        </TableCell>
        <TableCell className="whitespace-normal">
          <ApprovalDateCell label="Expires" date={record.expires_on} warnWithin={EXPIRY_WARNING_DAYS} />
        </TableCell>
        <TableCell className="whitespace-normal">
          <ApprovalDateCell label="Reminder" date={record.remind_on} warnWithin={REMINDER_WARNING_DAYS} />
        </TableCell>
        <TableCell numeric priority="medium">
          <span className="flex items-center justify-end gap-1 text-ink-2">
            <Paperclip aria-hidden="true" className="size-3.5 text-ink-3" />
            {documentCount}
            <span className="sr-only">{documentCount === 1 ? " document" : " documents"}</span>
          </span>
        </TableCell>
        <TableCell numeric>
          <span data-by-key="" className="flex items-center justify-end gap-1 text-ink-2">
            <RelativeTime timestamp={record.updated_at} />
            <RowMenuTrigger label={`Actions for ${record.scope_value}`} />
          </span>
        </TableCell>
      </TableRow>
    </RowActions>
  );
}
