/*
 * Shows a stored eligibility status as a coloured label. Anything except `eligible` and
 * `restricted`, including null and a missing value, becomes Unknown, so the table lookup always
 * finds an entry.
 */
import type { LeadEligibility } from "#core/api/records/sourcing.ts";
import { StatusText, type Tone } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";

const ELIGIBILITY_BADGES: Record<LeadEligibility, { label: string; tone: Tone }> = {
  eligible: { label: "Eligible", tone: "pass" },
  restricted: { label: "Restricted", tone: "fail" },
  unknown: { label: "Unknown", tone: "unknown" },
};

interface EligibilityBadgeProps {
  status?: string | null;
  size?: "sm" | "md";
  className?: string;
}

/** Shows a product's eligibility, as stored in its analysis or lead. */
export function EligibilityBadge({ status, size = "sm", className }: EligibilityBadgeProps) {
  // The comparisons also narrow a free string to a key of the table. `approval_required`, for
  // example, becomes `unknown`, and `data-status` carries that result, not the original.
  const knownStatus = status === "eligible" || status === "restricted" ? status : "unknown";
  const { label, tone } = ELIGIBILITY_BADGES[knownStatus];
  return (
    <StatusText
      tone={tone}
      data-status={knownStatus}
      className={mergeClasses(
        "whitespace-nowrap",
        size === "sm" ? "text-small" : "inline-flex h-7 items-center text-body",
        className,
      )}
    >
      {label}
    </StatusText>
  );
}
