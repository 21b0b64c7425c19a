/** What the audit log asks, and what it writes to a file. */
import type { AuditLogEntry, AuditLogFilter } from "#core/api/records/settings.ts";
import { type DateRange, parseCalendarDay } from "#ui/filter/date-range.ts";

export const AUDIT_PAGE_SIZE = 50;

/** Offered even when the service knows no action of them. */
const AUDIT_ACTION_PREFIXES = ["lead.", "finance.", "integration."];

export interface AuditFilters extends DateRange {
  /** An action, or a category with its point; empty for all. */
  action: string;
}

export const NO_FILTERS: AuditFilters = { action: "", from: null, to: null };

export function auditCategories(actions: readonly string[]): string[] {
  const known = actions.flatMap((action) => /^[^.]+\./.exec(action) ?? []);
  return [...new Set([...AUDIT_ACTION_PREFIXES, ...known])].sort();
}

/** The first or the last moment of a local day. */
export function dayBoundaryIso(day: string | null, edge: "start" | "end"): string | null {
  const date = parseCalendarDay(day ?? "");
  if (edge === "start") date?.setHours(0, 0, 0, 0);
  else date?.setHours(23, 59, 59, 999);
  return date?.toISOString() ?? null;
}

export const auditFilter = ({ action, from, to }: AuditFilters): AuditLogFilter => ({
  action: action || null,
  since: dayBoundaryIso(from, "start"),
  until: dayBoundaryIso(to, "end"),
});

export const auditLogCsv = (
  events: readonly AuditLogEntry[],
): [header: string[], ...rows: (string | null)[][]] => [
  ["time", "who", "action", "target", "details"],
  ...events.map(({ created_at, actor, action, target, details }) => [
    created_at,
    actor,
    action,
    target,
    details && JSON.stringify(details),
  ]),
];
