/*
 * Renders a finished report as one article: the header, then every section in the order received,
 * then the disclaimer. Each section decides for itself whether to show a table, a message about
 * missing rows or only notes. The same markup serves the screen and the printout, with some parts
 * limited to one of them.
 */
import "./report.css";
import { memo } from "react";
import type { Report, ReportSection } from "#core/api/records/business.ts";
import { formatDateTime } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { describeTruncation } from "../report-cells.ts";
import REPORT_PRINT_STYLE from "./report-print.css?inline";
import { SectionTable } from "./section-table.tsx";

/**
 * Memoized so that edits to the form don't render a long report again while the report object is
 * the same. The print styles are imported as text and placed inside the article, so they only
 * apply while a report is shown. Section titles are used as React keys and must therefore be
 * unique within a report.
 */
export const ReportView = memo(({ report }: { report: Report }) => (
  <Surface as="article" id="report-print" className="space-y-7">
    <style>{REPORT_PRINT_STYLE}</style>
    <header className="grid gap-1 text-ink-3 text-label">
      <h2 className="font-semibold text-ink text-title tracking-tight">{report.title}</h2>
      {report.subtitle && <p className="text-copy text-ink-2">{report.subtitle}</p>}
      <p>
        <span className="aura:mr-1 aura:rounded-tag aura:bg-well aura:px-1.5 aura:py-0.5 aura:text-ink-2 print:px-0!">
          Generated {formatDateTime(report.generated_at)}
        </span>
        <span className="aura:hidden"> ·</span> Data sources:{" "}
        {report.data_sources.join("; ") || "None listed"}
      </p>
      {report.is_sample && (
        <StatusText as="p" tone="warn">
          Sample data from the Demo Workspace, not real Amazon data.
        </StatusText>
      )}
      <p className="hidden print:block">Printed in full: every row of every section is included.</p>
    </header>
    {report.sections.map((section) => (
      <ReportSectionView key={section.title} section={section} />
    ))}
    <p className="border-rule border-t pt-4 text-ink-3 text-meta">{report.disclaimer}</p>
  </Surface>
));

function ReportSectionView({ section }: { section: ReportSection }) {
  const { title, source, kind, columns, rows, notes } = section;
  const truncation = describeTruncation(section);
  // A section without columns shows neither a table nor the message about missing rows, while
  // notes appear for every kind. Boolean() is needed because React would print a bare 0 for an
  // empty column list.
  return (
    <section aria-label={title} className="space-y-2">
      <div className="flex break-after-avoid flex-wrap items-center justify-between gap-x-3 gap-y-1">
        <h3 className="font-semibold text-section">{title}</h3>
        {source && <Badge>Source: {source}</Badge>}
      </div>
      {truncation && <p className="text-label text-warning">{truncation}</p>}
      {kind !== "notes" &&
        Boolean(columns?.length) &&
        (rows?.length ? (
          <SectionTable section={section} />
        ) : (
          <p className="text-copy text-ink-3">{section.empty_message || "No rows for these options."}</p>
        ))}
      <BulletList items={notes ?? []} className="text-ink-2 text-label" />
    </section>
  );
}
