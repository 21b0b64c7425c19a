/*
 * Provides the shared frame, note style and figure grid that the report's sections are built from.
 */
import type { ReactNode } from "react";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";

interface IpRiskReportSectionProps {
  /** The ID of the heading. */
  id: string;
  title: string;
  /**
   * Only undefined leaves the element out; null would still render an empty span beside the title.
   */
  aside?: ReactNode;
  children: ReactNode;
}

/**
 * The heading can take the focus from code but not with the Tab key. The section list relies on
 * this, and on the heading being inside a `section` element, to jump here.
 */
export const IpRiskReportSection = ({ id, title, aside, children }: IpRiskReportSectionProps) => (
  <section aria-labelledby={id} className="grid scroll-mt-4 gap-3 border-rule border-t pt-5">
    <div className="flex items-baseline justify-between gap-3">
      <h3 id={id} tabIndex={-1} className="font-semibold text-subhead outline-none">
        {title}
      </h3>
      {aside !== undefined && <span className="text-ink-3 text-label">{aside}</span>}
    </div>
    {children}
  </section>
);

export const ReportNote = ({ children }: { children: ReactNode }) => <p className="text-ink-2">{children}</p>;

/** Shows figures with their labels. Missing figures are shown as "Unknown". */
export function IpRiskFigures({ figures }: { figures: Record<string, string | null | undefined> }) {
  const entries = Object.entries(figures);
  // Picks the column count that leaves no ragged last row where possible: 6 figures fill two rows
  // of three, while 7 don't divide by 3 and use four columns.
  const fillsThreeColumns = entries.length % 3 === 0;
  return (
    <dl
      className={`grid grid-cols-2 gap-x-4 gap-y-3 ${fillsThreeColumns ? "@xl:grid-cols-3" : "@xl:grid-cols-4"}`}
    >
      {entries.map(([label, value]) => (
        <div key={label}>
          <dt className="text-ink-3 text-label">{label}</dt>
          <dd className="font-medium">{value || <PlainUnknownValue />}</dd>
        </div>
      ))}
    </dl>
  );
}
