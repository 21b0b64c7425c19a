/*
 * Puts the audit log page together: a role check first, then the filters, the event list and an
 * inspector for the selected event. `AuditLogPanel` makes the one `useAuditLog` call and hands its
 * result to the form, the table and the fallback, so they work from the same filters and rows. The
 * panel itself holds only the ID of the selected event.
 */
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { formatInteger, pluralize } from "#shared/format.ts";
import { SplitView } from "#ui/page/split-view.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState, NoAccess } from "#ui/status/states.tsx";
import { SettingsFrame } from "../settings-frame.tsx";
import { UserRecordPlaceholder } from "../user-record-placeholder.tsx";
import { AuditEventDetails } from "./audit-event-details.tsx";
import { AuditFilterForm } from "./audit-filter-form.tsx";
import { AuditTable } from "./audit-table.tsx";
import { type AuditLog, useAuditLog } from "./use-audit-log.ts";

export const AuditLogPage = () => (
  <SettingsFrame>
    <AuditLogContent />
  </SettingsFrame>
);

/**
 * `AuditLogPanel` is mounted only for owners and admins, so its requests aren't sent for other
 * roles. A missing record leads to the placeholder and not to the notice, because it says nothing
 * about the role.
 */
function AuditLogContent() {
  const { me } = useAuth();
  if (!me) return <UserRecordPlaceholder dataName="the audit log" rows={4} />;
  return isOwnerOrAdmin(me.role) ? <AuditLogPanel /> : <AdminsOnlyNotice />;
}

const AdminsOnlyNotice = () => (
  <Surface as="div">
    <NoAccess message="The audit log is only available to organization owners and admins. Ask one of them if you need a record of activity." />
  </Surface>
);

function AuditLogPanel() {
  const log = useAuditLog();
  const { data, error } = log.list;
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // The service can still refuse a user whose loaded role passed the check above. This return has
  // to stay below the hook calls, since React needs the same hooks on every render.
  if (isApiError(error) && error.kind === "forbidden") return <AdminsOnlyNotice />;

  // The ID is looked up among the loaded rows. If a new page or filter drops the row, `event` is
  // undefined and the inspector has no content, although `selectedId` is kept.
  const event = log.events.find(({ id }) => id === selectedId);
  return (
    <>
      <div className="flex items-baseline gap-3 sleek:hidden">
        <h2 className="font-semibold text-ink text-section">Events</h2>
        {data && (
          <span className="text-ink-3 text-label">
            {formatInteger(log.total)} {pluralize(log.total, "event")}
          </span>
        )}
      </div>
      <AuditFilterForm log={log} />
      {log.events.length === 0 ? (
        <Surface as="div">
          <AuditLogFallback log={log} />
        </Surface>
      ) : (
        <SplitView
          storageKey="audit-log"
          defaultWidth={360}
          inspectorLabel="Event details"
          onClose={() => setSelectedId(null)}
          list={<AuditTable log={log} selectedId={selectedId} onSelect={setSelectedId} />}
          inspector={event && <AuditEventDetails event={event} />}
        />
      )}
    </>
  );
}

/**
 * The order of the checks matters. An update in progress comes before the error, so an old error
 * isn't shown during it, and the error comes before the empty states, because a failed first load
 * has no events either.
 */
function AuditLogFallback({ log: { isLoading, list, isFiltered } }: { log: AuditLog }) {
  if (isLoading || list.updating) return <TableSkeleton rows={8} />;
  if (list.error) return <ErrorState dataName="the audit log" error={list.error} onRetry={list.retry} />;
  return isFiltered ? (
    <EmptyState title="No events match these filters">
      Try a broader action category or a wider date range.
    </EmptyState>
  ) : (
    <EmptyState title="No audit events yet">
      Sign-ins, integration changes, exports and other sensitive actions will appear here.
    </EmptyState>
  );
}
