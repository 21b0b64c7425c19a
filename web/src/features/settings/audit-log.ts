/** The filters of the audit log. */
import type { AuditLogEntry, AuditLogFilter } from "#core/api/records/settings.ts";
import { type DateRange, parseCalendarDay } from "#ui/filter/date-range.ts";

export const AUDIT_PAGE_SIZE = 50;

/** These categories are always listed, even if the service has no actions for them. */
const AUDIT_ACTION_PREFIXES = ["lead.", "finance.", "integration."];

export interface AuditFilters extends DateRange {
  /** An action, or a category that ends with a dot. Empty for all actions. */
  action: string;
}

export const NO_FILTERS: AuditFilters = { action: "", from: null, to: null };

export function auditCategories(actions: readonly string[]): string[] {
  const knownCategories = actions
    .map((action) => /^[^.]+\./.exec(action)?.[0])
    .filter((category) => category !== undefined);
  return [...new Set([...AUDIT_ACTION_PREFIXES, ...knownCategories])].sort();
}

/** Returns the start or end of a day in the user's time zone. */
export function dayBoundaryIso(day: string | null, edge: "start" | "end"): string | null {
  const date = parseCalendarDay(day ?? "");
  if (edge === "start") date?.setHours(0, 0, 0, 0);
  else date?.setHours(23, 59, 59, 999);
  return date?.toISOString() ?? null;
}

export const toAuditLogFilter = ({ action, from, to }: AuditFilters): AuditLogFilter => ({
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
