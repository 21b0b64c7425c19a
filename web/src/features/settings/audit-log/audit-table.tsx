/*
 * Renders one page of audit events with their row actions, and the pager below. The selection
 * belongs to the parent: opening a row, the button in the row and the menu item all go through
 * `toggleDetails`, which reports the new ID to `onSelect`. Rows, filters and total come from the
 * shared log object.
 */
import { PanelRight } from "lucide-react";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import { formatDateTime } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { formatPageRange, Pager } from "#ui/table/pager.tsx";
import { type RowActionSet, RowButtons } from "#ui/table/row-actions.tsx";
import { AUDIT_PAGE_SIZE } from "../audit-log.ts";
import { ROW_OPTIONS } from "../parts/rows.ts";
import type { AuditLog } from "./use-audit-log.ts";

/**
 * In the Who and Target columns, `w-1/2` with `max-w-0` shares out the spare width and lets long
 * text be cut instead of widening the table. Their `title` functions supply the full text.
 */
const COLUMNS: DataTableColumn<AuditLogEntry>[] = [
  {
    id: "details",
    header: <span className="sr-only">Details</span>,
    label: "Details",
    className: "w-px",
    // No row data is passed here, as the buttons are described by `getRowActions` below.
    cell: () => <RowButtons />,
  },
  {
    id: "time",
    header: "Time",
    className: "text-ink-2",
    cell: ({ created_at }) => (
      <time
        dateTime={created_at}
        className="block @max-2xl/table:w-22 @max-2xl/table:whitespace-normal @max-2xl/table:text-label"
      >
        {formatDateTime(created_at)}
      </time>
    ),
  },
  {
    id: "who",
    header: "Who",
    truncate: true,
    className: "w-1/2 min-w-16 max-w-0",
    title: ({ actor }) => actor,
    cell: ({ actor }) => actor,
  },
  { id: "action", header: "Action", cell: ({ action }) => <Badge variant="outline">{action}</Badge> },
  {
    id: "target",
    header: "Target",
    truncate: true,
    className: "w-1/2 min-w-16 max-w-0",
    title: ({ target }) => target ?? undefined,
    cell: ({ target }) => target ?? <MutedText>None</MutedText>,
  },
];

interface AuditTableProps {
  log: AuditLog;
  /** The ID of the event whose details are open. */
  selectedId: string | null;
  /**
   * Receives null when the details are to be closed.
   */
  onSelect: (id: string | null) => void;
}

export function AuditTable({ log: { events, total, list, filters }, selectedId, onSelect }: AuditTableProps) {
  // Uses the filters of the rows on screen, not the page asked for, so the text stays true while
  // another page loads. Pages count from 0: on the second page the offset is 1 * 50 = 50, and with
  // a total of 120 there is a next page, because 50 + 50 < 120.
  const offset = list.shownFilters.page * AUDIT_PAGE_SIZE;
  // Opening the row that is already selected closes its details.
  const toggleDetails = ({ id }: AuditLogEntry) => onSelect(id === selectedId ? null : id);

  function getRowActions(event: AuditLogEntry): RowActionSet {
    const { id, action } = event;
    // Shared by the menu item and the button, so their labels and effect can't drift apart. The
    // button adds a name with the action in it, because it shows only an icon.
    const details = {
      label: id === selectedId ? "Hide details" : "Show details",
      onSelect: () => toggleDetails(event),
    };
    return {
      heading: action,
      menu: [details, { label: `Only show ${action}`, onSelect: () => filters.set({ action }) }],
      buttons: [
        {
          ...details,
          name: `${details.label} for ${action}`,
          icon: PanelRight,
          iconOnly: true,
          pressed: id === selectedId,
        },
      ],
    };
  }

  // Focus alone doesn't open the details: while `selectedId` is null, `onRowFocus` stops at the
  // `&&`. The pager gets the page asked for, while its text describes the rows shown, and it is
  // disabled during an update.
  return (
    <div data-scroll-anchor="" className="grid gap-3">
      <DataTable
        id="audit-log"
        caption="Audit log events, newest first"
        noun="event"
        rows={events}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        density={ROW_OPTIONS.density}
        refetching={list.updating}
        rowActions={getRowActions}
        rowProps={({ id }) => ({ "aria-current": id === selectedId || undefined })}
        onRowOpen={toggleDetails}
        // While the details are open, they show the entry in the focused row.
        onRowFocus={({ id }) => selectedId && onSelect(id)}
      />
      <Pager
        label="Audit log pages"
        page={filters.values.page}
        hasNext={offset + AUDIT_PAGE_SIZE < total}
        disabled={list.updating}
        onPage={filters.setPage}
      >
        Showing {formatPageRange(offset, events.length, total)}
      </Pager>
    </div>
  );
}
