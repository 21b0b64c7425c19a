/*
 * Provides the small pieces that display an approval: its state, a date with a warning, and its
 * checklist progress. They only read what they are given, and the day and step counts come from
 * the helpers in approval-record.ts.
 */
import type { ApprovalRecord, ApprovalState } from "#core/api/records/eligibility.ts";
import { formatCount, formatDate } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { useTimeBasedValue } from "#ui/hooks/use-age.ts";
import { APPROVAL_STATE_BADGES, daysUntil, getChecklistProgress, removeTime } from "./approval-record.ts";

export const ApprovalStateBadge = ({ state, className }: { state: ApprovalState; className?: string }) => (
  <StatusText tone={APPROVAL_STATE_BADGES[state].tone} data-state={state} className={className}>
    {APPROVAL_STATE_BADGES[state].label}
  </StatusText>
);

interface ApprovalDateCellProps {
  /**
   * Read out by screen readers before the date, but not visible.
   */
  label: string;
  date: string | null;
  /** The cell starts to warn about the date this many days before it. */
  warnWithin: number;
}

/**
 * With a limit of 30, -1 day gives "fail", 0 and 30 give "warn", and 31 gives "neutral".
 */
function getDateTone(days: number, warnWithin: number) {
  if (days < 0) return "fail";
  return days <= warnWithin ? "warn" : "neutral";
}

export function ApprovalDateCell({ label, date, warnWithin }: ApprovalDateCellProps) {
  const days = useTimeBasedValue(() => daysUntil(date));
  // Compares with null explicitly, because 0 days is a real value that means today.
  if (days === null) return <span className="whitespace-nowrap text-ink-3">Not set</span>;
  // The tone also decides the text: a neutral date stands alone, while the others add "passed" or
  // the days left.
  const tone = getDateTone(days, warnWithin);
  return (
    <StatusText tone={tone} className={tone === "neutral" ? "font-normal" : undefined}>
      <span className="sr-only">{label} </span>
      <span className="whitespace-nowrap">{formatDate(removeTime(date))}</span>
      {tone !== "neutral" && (
        <>
          {" "}
          <span className="whitespace-nowrap">
            ({tone === "fail" ? "passed" : `in ${formatCount(days, "day")}`})
          </span>
        </>
      )}
    </StatusText>
  );
}

/**
 * Shows the progress as a bar and as text. With 3 of 4 steps done, the bar is 75% wide. With no
 * steps, the width expression stops at the total of 0, which avoids dividing by zero and gives 0%.
 */
export function ChecklistProgress({ record }: { record: ApprovalRecord }) {
  const { done, total } = getChecklistProgress(record);
  return (
    <span title="Checklist steps done" className="flex items-center gap-2 whitespace-nowrap">
      <span
        role="progressbar"
        aria-label={`Checklist progress for ${record.scope_value}`}
        aria-valuemin={0}
        aria-valuemax={total}
        aria-valuenow={done}
        aria-valuetext={`${done} of ${total} steps done`}
        className="h-1 w-12 in-data-snug:w-7 shrink-0 overflow-hidden rounded-pill bg-track"
      >
        <span
          className="block h-full bg-accent transition-[width]"
          style={{ width: `${total && (done / total) * 100}%` }}
        />
      </span>
      <span className="text-ink-2">{total > 0 ? `${done} of ${total}` : "No steps"}</span>
    </span>
  );
}
