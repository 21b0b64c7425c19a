import { humanizeLabel } from "#shared/format.ts";
import { Badge, TONE_BADGES } from "#ui/display/badge.tsx";
import type { Tone } from "#ui/display/tone.tsx";

/** Integrations are sorted by status, in this order. */
const STATUSES: readonly [status: string, label: string, tone: Tone][] = [
  ["connected", "Connected", "pass"],
  ["available", "Ready to connect", "info"],
  ["demo", "Sample data", "warn"],
  ["awaiting_credentials", "Needs setup", "warn"],
  ["needs_review", "Needs legal review", "warn"],
  ["blocked_license", "Not licensed", "fail"],
  ["unsupported_api", "Manual only", "unknown"],
  ["disabled", "Turned off", "unknown"],
];

export function integrationStatusInfo(status: string): { label: string; tone: Tone; order: number } {
  const order = STATUSES.findIndex(([knownStatus]) => knownStatus === status);
  const [, label = humanizeLabel(status), tone = "unknown"] = STATUSES[order] ?? [];
  return { label, tone, order: order < 0 ? STATUSES.length : order };
}

export function IntegrationStatusChip({ status }: { status: string }) {
  const { label, tone } = integrationStatusInfo(status);
  return (
    <Badge variant={TONE_BADGES[tone]} data-status={status}>
      {label}
    </Badge>
  );
}
