/*
 * Labels a figure with its source, using one table for the default text and the tone. Children
 * replace the text, but the tone still comes from the kind.
 */
import type { ReactNode } from "react";
import { StatusText, type Tone } from "../display/tone.tsx";

export type DataKind = "actual" | "public" | "estimate" | "history" | "licensed" | "unavailable";

const KINDS: Record<DataKind, { text: string; tone: Tone }> = {
  actual: { text: "Your account", tone: "pass" },
  public: { text: "Public marketplace data", tone: "neutral" },
  estimate: { text: "Calculated estimate", tone: "warn" },
  history: { text: "Zanquill observations", tone: "neutral" },
  licensed: { text: "Licensed data", tone: "neutral" },
  unavailable: { text: "Unavailable", tone: "unknown" },
};

interface DataKindBadgeProps {
  kind: DataKind;
  children?: ReactNode;
}

/** Shows where a figure comes from. */
export function DataKindBadge({ kind, children }: DataKindBadgeProps) {
  // The service may send kinds that this version doesn't know.
  const { text, tone } = KINDS[kind] ?? KINDS.unavailable;
  // The attribute keeps the kind as it was received, even if the text and tone fall back to those
  // of "unavailable".
  return (
    <StatusText tone={tone} data-kind={kind} className="whitespace-nowrap text-label">
      {children ?? text}
    </StatusText>
  );
}
