/*
 * Holds the rules for reading an approval record, without any rendering: labels and badges,
 * checklist progress, day counts and the list filters. The service's data isn't trusted to match
 * the types, so unknown scopes and states and malformed steps are turned into something that can
 * be shown. The filters build on the same functions as the display, so a record is filtered under
 * the state that its badge shows.
 */
import type {
  ApprovalRecord,
  ApprovalScope,
  ApprovalState,
  ChecklistStep,
} from "#core/api/records/eligibility.ts";
import { DAY_MS } from "#shared/durations.ts";
import { humanizeLabel } from "#shared/format.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import type { Tone } from "#ui/display/tone.tsx";

const SCOPE_LABELS: Record<ApprovalScope, string> = {
  asin: "ASIN",
  brand: "Brand",
  category: "Category",
};

/**
 * The fallback is reachable despite the type, because the service can send a scope that isn't
 * listed here: "sub_brand" is shown as "Sub brand".
 */
export const getScopeLabel = (scope: ApprovalScope): string => SCOPE_LABELS[scope] ?? humanizeLabel(scope);

/**
 * `satisfies` checks that each entry is a real state, but not that the list is complete. A state
 * missing here would be treated as unknown by `getApprovalState`.
 */
export const APPROVAL_STATES = [
  "not_started",
  "gathering_documents",
  "submitted",
  "approved",
  "denied",
  "expired",
] as const satisfies ApprovalState[];

/**
 * The `Record` type makes a new state fail to compile until it has a badge.
 */
export const APPROVAL_STATE_BADGES: Record<ApprovalState, { label: string; tone: Tone }> = {
  not_started: { label: "Not started", tone: "unknown" },
  gathering_documents: { label: "Gathering documents", tone: "warn" },
  submitted: { label: "Submitted", tone: "neutral" },
  approved: { label: "Approved", tone: "pass" },
  denied: { label: "Denied", tone: "fail" },
  expired: { label: "Expired", tone: "fail" },
};

/** The page starts to warn about a date this many days before it. */
export const EXPIRY_WARNING_DAYS = 30;
export const REMINDER_WARNING_DAYS = 7;

/**
 * An unknown state such as "x" counts as "not_started", both on the badge and in the filters.
 */
export const getApprovalState = (record: ApprovalRecord): ApprovalState =>
  findKnownValue(APPROVAL_STATES, record.state) ?? "not_started";

/**
 * Returns one step for each entry and never drops one, because callers address steps by index. A
 * null entry gets the label "null", and anything but a literal `true` counts as not done.
 */
export const normalizeChecklist = (
  steps?: readonly ({ label?: unknown; done?: unknown } | null)[] | null,
): ChecklistStep[] =>
  (steps ?? []).map((step) => ({
    label: typeof step?.label === "string" ? step.label : JSON.stringify(step),
    done: step?.done === true,
  }));

export function getChecklistProgress(record: ApprovalRecord) {
  const steps = normalizeChecklist(record.checklist);
  return { done: steps.filter((step) => step.done).length, total: steps.length };
}

/** Returns only the date, because the service may add a time. */
export const removeTime = (date?: string | null) => date?.slice(0, 10) ?? "";

/** Counts days in the user's time zone. The result is rounded, because a day can have 23 or 25 hours. */
export function daysUntil(date?: string | null, today = new Date()): number | null {
  const day = removeTime(date);
  // A missing date has become an empty string by now, and is rejected here together with other
  // formats.
  if (!/^\d{4}-\d\d-\d\d$/.test(day)) return null;
  // `setHours` changes the date it is called on, so it works on a copy of the caller's `today`.
  const startOfToday = new Date(today).setHours(0, 0, 0, 0);
  // Without the time, JavaScript would read the date as midnight UTC rather than local midnight,
  // and the count could be a day off.
  const days = (new Date(`${day}T00:00`).getTime() - startOfToday) / DAY_MS;
  // A date can fit the pattern and still not exist: "2026-13-01" gives NaN, which becomes null.
  return Number.isNaN(days) ? null : Math.round(days);
}

/**
 * Both ends are included. On March 11, an expiry on March 11 (0 days) or April 10 (30 days)
 * matches, but March 10 (-1) and April 11 (31) don't.
 */
function isExpiringSoon(record: ApprovalRecord, today: Date): boolean {
  const days = daysUntil(record.expires_on, today);
  return days !== null && days >= 0 && days <= EXPIRY_WARNING_DAYS;
}

export type ApprovalFilter = "all" | "expiring" | ApprovalState;

/**
 * Returns a new array in every case, so a caller can reorder the result without touching the
 * cached records.
 */
export function filterApprovals(records: readonly ApprovalRecord[], filter: ApprovalFilter, today: Date) {
  if (filter === "all") return [...records];
  if (filter === "expiring") return records.filter((record) => isExpiringSoon(record, today));
  return records.filter((record) => getApprovalState(record) === filter);
}
