import type { ReactNode } from "react";
import { getTintedBoxClasses } from "../status/callout.tsx";

interface KpiCalloutProps {
  title?: ReactNode;
  tone?: "info" | "caution";
  children?: ReactNode;
}

/** A note next to figures. Unlike a `Callout`, it doesn't interrupt screen readers. */
export const KpiCallout = ({ title, tone = "info", children }: KpiCalloutProps) => (
  <div role="note" data-tone={tone} className={`${getTintedBoxClasses(tone)} text-copy text-ink-2`}>
    {title && <p className="font-semibold text-ink">{title}</p>}
    {children}
  </div>
);
