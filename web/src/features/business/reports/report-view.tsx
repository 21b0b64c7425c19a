import "./report.css";
import { memo } from "react";
import type { Report, ReportSection } from "#core/api/records/business.ts";
import { Badge } from "#ui/badge.tsx";
import { Bullets } from "#ui/bullets.tsx";
import { formatDateTime } from "#ui/format.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Surface } from "#ui/surface.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { StatusText } from "#ui/tone.tsx";
import {
  formatReportCell,
  NUMERIC_REPORT_CELL_TYPES,
  reportCellType,
  truncationNote,
} from "../report-cells.ts";
import REPORT_PRINT_STYLE from "./report-print.css?inline";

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
  const { title, source, kind, columns = [], rows = [], notes = [] } = section;
  const cut = truncationNote(section);
  return (
    <section aria-label={title} className="space-y-2">
      <div className="flex break-after-avoid flex-wrap items-center justify-between gap-x-3 gap-y-1">
        <h3 className="font-semibold text-section">{title}</h3>
        {source && <Badge>Source: {source}</Badge>}
      </div>
      {cut && <p className="text-label text-warning">{cut}</p>}
      {kind !== "notes" &&
        columns.length > 0 &&
        (rows.length > 0 ? (
          <SectionTable section={section} />
        ) : (
          <p className="text-copy text-ink-3">{section.empty_message || "No rows for these options."}</p>
        ))}
      <Bullets items={notes} className="text-ink-2 text-label" />
    </section>
  );
}

function SectionTable({ section }: { section: ReportSection }) {
  const { title, kind, columns = [], rows = [] } = section;
  const isNumeric = (row: number, column: number) =>
    NUMERIC_REPORT_CELL_TYPES.includes(reportCellType(section, row, column));
  return (
    <Table density="compact" resizableColumns={false} aria-label={title}>
      <TableHeader>
        <TableRow>
          {columns.map((heading, column) => (
            <TableHead key={heading} numeric={isNumeric(0, column)}>
              {heading}
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        <RowsInView as="tr" rows={[...rows.keys()]} rowKey={String}>
          {(row, marks) => (
            <TableRow {...marks}>
              {columns.map((heading, column) => {
                const value = rows[row]?.[column];
                const text = formatReportCell(value, section, row, column);
                return (
                  <TableCell
                    key={heading}
                    numeric={isNumeric(row, column)}
                    title={text.length > 30 ? text : undefined}
                    className={mergeClasses(
                      kind === "metrics" && column === 0 && "font-medium",
                      (value ?? "") === "" && "text-ink-3",
                    )}
                  >
                    {text}
                  </TableCell>
                );
              })}
            </TableRow>
          )}
        </RowsInView>
      </TableBody>
    </Table>
  );
}
