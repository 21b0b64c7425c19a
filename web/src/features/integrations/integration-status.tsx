/*
 * Maps the status string of an integration to a label, a tone and a sort position, all from one
 * ordered list. The chip renders the label and tone, and code that sorts can use the position, so
 * moving an entry changes the sort order too.
 */
import { humanizeLabel } from "#shared/format.ts";
import { Badge, TONE_BADGES } from "#ui/display/badge.tsx";
import type { Tone } from "#ui/display/tone.tsx";

/** Integrations are sorted by status, in this order. */
const STATUSES: readonly { status: string; label: string; tone: Tone }[] = [
  { status: "connected", label: "Connected", tone: "pass" },
  { status: "available", label: "Ready to connect", tone: "info" },
  { status: "demo", label: "Sample data", tone: "warn" },
  { status: "awaiting_credentials", label: "Needs setup", tone: "warn" },
  { status: "needs_review", label: "Needs legal review", tone: "warn" },
  { status: "blocked_license", label: "Not licensed", tone: "fail" },
  { status: "unsupported_api", label: "Manual only", tone: "unknown" },
  { status: "disabled", label: "Turned off", tone: "unknown" },
];

/**
 * The position is the index in the list: "connected" gives 0 and "disabled" gives 7. A status that
 * isn't listed, such as "paused", gets a humanized label, the unknown tone and 8, so it sorts
 * last.
 */
export function integrationStatusInfo(status: string): { label: string; tone: Tone; order: number } {
  const index = STATUSES.findIndex((known) => known.status === status);
  if (index < 0) return { label: humanizeLabel(status), tone: "unknown", order: STATUSES.length };
  const { label, tone } = STATUSES[index]!;
  return { label, tone, order: index };
}

export function IntegrationStatusChip({ status }: { status: string }) {
  const { label, tone } = integrationStatusInfo(status);
  return (
    <Badge variant={TONE_BADGES[tone]} data-status={status}>
      {label}
    </Badge>
  );
}
