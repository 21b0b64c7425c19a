export type FindingSeverity = "critical" | "warning" | "info" | "unknown";

interface FindingMetric {
  key: string;
  label: string;
  value: string;
  /** Shows the value in the color of the severity. */
  emphasis?: boolean;
}

interface FindingChip {
  key: string;
  label: string;
  detail?: string;
  severity: FindingSeverity;
}

/** A problem, something to check or a note, with its reasons and evidence. */
export interface Finding {
  id: string;
  severity: FindingSeverity;
  eyebrow?: string;
  label?: string;
  title: string;
  metrics: FindingMetric[];
  chips: FindingChip[];
  source?: string;
  links: { href: string; label: string }[];
  why: string[];
  evidence: string[];
  limitations: string[];
}

const createCountFormatter = (one: string, many: string) => (count: number) =>
  `${count} ${count === 1 ? one : many}`;

export const SEVERITY_LABELS: Record<
  FindingSeverity,
  { label: string; formatCount: (count: number) => string }
> = {
  critical: { label: "Problem", formatCount: createCountFormatter("problem", "problems") },
  warning: { label: "To check", formatCount: createCountFormatter("to check", "to check") },
  info: { label: "Note", formatCount: createCountFormatter("note", "notes") },
  unknown: { label: "Unknown", formatCount: createCountFormatter("unknown", "unknown") },
};

/** Groups findings by severity, with problems first. Leaves out severities without findings. */
export const groupBySeverity = (findings: readonly Finding[]) =>
  (Object.keys(SEVERITY_LABELS) as FindingSeverity[])
    .map((severity) => ({ severity, items: findings.filter((finding) => finding.severity === severity) }))
    .filter(({ items }) => items.length > 0);
