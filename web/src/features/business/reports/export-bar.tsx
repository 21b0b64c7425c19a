/*
 * Offers the actions for a finished report: export as a file, save as PDF through the print
 * dialog, or save to a folder. Everything is taken from the snapshot, not from the form, so the
 * output matches the preview. The parent disables the bar while the two differ.
 */
import { Download, Printer } from "lucide-react";
import { endpoints } from "#core/api/endpoints.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatDate } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useExport } from "#ui/hooks/use-export.ts";
import { Toolbar } from "#ui/page/toolbar.tsx";
import { legacyReportSavedKey, reportSavedKey, type SavedReportItem } from "../report-definition.ts";
import type { ReportSnapshot } from "./use-report.ts";

const FORMATS = [
  { format: "csv", label: "Export CSV" },
  { format: "xlsx", label: "Export Excel" },
] as const;

/**
 * Sets the window's title, because it's the suggested name for the PDF file. The desktop shell restores the title
 * afterward.
 */
function printReport({ params, report: { title, subtitle, generated_at } }: ReportSnapshot): void {
  // Only reports without a period, such as inventory, get the date they were generated. Otherwise
  // this is false and the filter below removes it.
  const date = !params.period && formatDate(generated_at);
  // Colons aren't allowed in Windows file names.
  document.title = [title, subtitle, date].filter(Boolean).join(" · ").replaceAll(":", ",");
  window.print();
}

export function ExportBar({ snapshot, isDisabled }: { snapshot: ReportSnapshot; isDisabled?: boolean }) {
  const { type, params, report } = snapshot;
  // The hook tracks which format is pending: that button shows the spinner, while both are
  // disabled.
  const download = useExport({
    send: (format: "csv" | "xlsx") => endpoints.exportReport(type, params, format),
    getFileName: (format) => `zanquill-${type}.${format}`,
    errorMessage: "Export failed",
  });
  // Also the React key of the save button, so a different report starts with fresh button state.
  const key = reportSavedKey(type, params);
  // The data keeps the options as requested, including the order of the ASINs, which can't be
  // recovered from the key.
  const item: SavedReportItem = {
    entity_type: "report",
    entity_key: key,
    label: report.title,
    data: { type, params, version: 2 },
    shared: false,
  };
  const legacyKey = legacyReportSavedKey(type, params);
  return (
    <Toolbar label="Export this report" sticky className="justify-end gap-1.5 sleek:rounded-panel">
      <span className="mr-auto px-2.5 font-medium text-copy">Export this report</span>
      {FORMATS.map(({ format, label }) => (
        <Button
          key={format}
          size="sm"
          loading={download.pendingInputs.includes(format)}
          disabled={isDisabled || download.pending}
          onClick={() => download.run(format)}
        >
          <Download aria-hidden="true" />
          {label}
        </Button>
      ))}
      <Button size="sm" disabled={isDisabled} onClick={() => printReport(snapshot)}>
        <Printer aria-hidden="true" />
        Save as PDF
      </Button>
      <SaveToFolderButton
        key={key}
        disabled={isDisabled}
        item={item}
        existingKeys={legacyKey ? [legacyKey] : []}
      />
    </Toolbar>
  );
}
