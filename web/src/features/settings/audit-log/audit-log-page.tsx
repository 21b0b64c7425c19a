import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { formatInteger, plural } from "#shared/format.ts";
import { SplitView } from "#ui/page/split-view.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { isOwnerOrAdmin } from "#ui/roles.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState, NoAccess } from "#ui/status/states.tsx";
import { MissingMe } from "../missing-me.tsx";
import { SettingsFrame } from "../settings-frame.tsx";
import { AuditEventDetails } from "./audit-event-details.tsx";
import { AuditFilterForm } from "./audit-filter-form.tsx";
import { AuditTable } from "./audit-table.tsx";
import { type AuditLog, useAuditLog } from "./use-audit-log.ts";

export function AuditLogPage() {
  const { me } = useAuth();
  return (
    <SettingsFrame>
      {!me ? (
        <MissingMe thing="the audit log" rows={4} />
      ) : isOwnerOrAdmin(me.role) ? (
        <AuditLogPanel />
      ) : (
        <AdminsOnly />
      )}
    </SettingsFrame>
  );
}

const AdminsOnly = () => (
  <Surface as="div">
    <NoAccess message="The audit log is only available to organization owners and admins. Ask one of them if you need a record of activity." />
  </Surface>
);

function AuditLogPanel() {
  const log = useAuditLog();
  const { answer, error } = log.list;
  const [selected, setSelected] = useState<string | null>(null);
  if (isApiError(error) && error.kind === "forbidden") return <AdminsOnly />;

  const event = log.events.find(({ id }) => id === selected);
  return (
    <>
      <div className="flex items-baseline gap-3 sleek:hidden">
        <h2 className="font-semibold text-ink text-section">Events</h2>
        {answer && (
          <span className="text-ink-3 text-label">
            {formatInteger(log.total)} {plural(log.total, "event")}
          </span>
        )}
      </div>
      <AuditFilterForm log={log} />
      {log.events.length === 0 ? (
        <Surface as="div">
          <NoEvents log={log} />
        </Surface>
      ) : (
        <SplitView
          storageKey="audit-log"
          defaultWidth={360}
          inspectorLabel="Event details"
          onClose={() => setSelected(null)}
          list={<AuditTable log={log} selected={selected} onSelect={setSelected} />}
          inspector={event && <AuditEventDetails event={event} />}
        />
      )}
    </>
  );
}

function NoEvents({ log: { loading, list, filtered } }: { log: AuditLog }) {
  if (loading || list.updating) return <TableSkeleton rows={8} />;
  if (list.error) return <ErrorState thing="the audit log" error={list.error} onRetry={list.retry} />;
  return filtered ? (
    <EmptyState title="No events match these filters">
      Try a broader action category or a wider date range.
    </EmptyState>
  ) : (
    <EmptyState title="No audit events yet">
      Sign-ins, integration changes, exports and other sensitive actions will appear here.
    </EmptyState>
  );
}
