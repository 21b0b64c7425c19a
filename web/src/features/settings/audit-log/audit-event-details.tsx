/*
 * Renders one audit event for the inspector: its action as the heading, the main fields as a list,
 * and the recorded details as indented JSON.
 */
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import { formatDateTime } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";

/**
 * `details` may be null or an empty object. `Object.keys(details ?? {})` has length 0 for both, so
 * both give the sentence about no other details and not a box with `null` or `{}` in it.
 */
export const AuditEventDetails = ({
  event: { action, created_at, actor, target, details },
}: {
  event: AuditLogEntry;
}) => (
  <>
    <h3 className="break-all font-semibold text-ink text-subhead">{action}</h3>
    <KeyValueList className="wrap-anywhere">
      <KeyValueRow label="Time">{formatDateTime(created_at)}</KeyValueRow>
      <KeyValueRow label="Who">{actor}</KeyValueRow>
      <KeyValueRow label="Target">{target ?? "None"}</KeyValueRow>
    </KeyValueList>
    <div>
      <PanelSubhead as="h4">Recorded details</PanelSubhead>
      {Object.keys(details ?? {}).length > 0 ? (
        <pre className="overflow-x-auto whitespace-pre-wrap wrap-anywhere rounded-card bg-well p-3 font-mono text-ink-2 text-label">
          {JSON.stringify(details, null, 2)}
        </pre>
      ) : (
        <p className="text-copy text-ink-3">No other details recorded.</p>
      )}
    </div>
  </>
);
