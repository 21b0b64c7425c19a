/*
 * Shows the chosen breakdown rows side by side in a sheet, with a table of figures, a chart over
 * time and a CSV download. CompareSheet passes the keys to the comparison query only while it is
 * open; the result then feeds CompareTable and CompareChart, and the segment switch sets which
 * series the chart draws. COMPARE_LAYOUT decides the wording and where the download button sits.
 * The button requests its own export for the same range, dimension and keys, rather than turning
 * the loaded data into CSV.
 */
import { Columns3, Download } from "lucide-react";
import { useState } from "react";
import { profitAnalyticsApi } from "#core/api/operations/business-analytics.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { useExport } from "#ui/hooks/use-export.ts";
import type { ProfitPeriod } from "#ui/money/profit-period.ts";
import { Sheet, SheetContent, SheetDescription, SheetHeader, SheetTitle } from "#ui/overlay/sheet.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import { getExportErrorMessage } from "../profit-exports.ts";
import { useProfitCompare } from "../use-profit-queries.ts";
import type { Dimension } from "./breakdown-rows.ts";
import { COMPARE_LAYOUT } from "./compare-layout.tsx";
import { CompareChart, CompareTable } from "./compare-views.tsx";
import type { CompareSeries } from "./comparison.ts";

/**
 * What identifies one comparison. The sheet forwards these props unchanged to the download button,
 * so the file is requested for the same rows as the table.
 */
interface ComparedRows {
  range: ProfitPeriod;
  dimension: Dimension;
  keys: readonly string[];
}

interface CompareSheetProps extends ComparedRows {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function CompareSheet({ open, onOpenChange, ...comparedRows }: CompareSheetProps) {
  const { range, dimension, keys } = comparedRows;
  // While closed, the hook receives no keys, so selecting rows behind the sheet does not ask it
  // for their comparison.
  const query = useProfitCompare(range, dimension.value, open ? keys : []);
  // Kept here, outside the query content, so the choice survives while another comparison loads.
  const [series, setSeries] = useState<CompareSeries>("revenue");
  const { isFull, loading } = COMPARE_LAYOUT;
  // Built once and placed in one of two spots below: above the table when isFull, otherwise beside
  // the series switch. Both are past the outdated and empty checks, so no download is offered in
  // those states.
  const downloadButton = <CsvDownloadButton {...comparedRows} />;
  // When the sheet opens again, the query first returns the previous comparison, which is for other rows.
  const isOutdated = open && query.isPlaceholderData;
  return (
    <Sheet open={open} onOpenChange={onOpenChange}>
      <SheetContent size="lg">
        <SheetHeader>
          <SheetTitle className="flex items-center gap-2">
            <Columns3 aria-hidden="true" className="size-4.5 text-ink-3 sleek:hidden" />
            Compare {dimension.noun}
          </SheetTitle>
          <SheetDescription>
            {COMPARE_LAYOUT.getDescription(isOutdated ? undefined : query.data?.period.label)}
          </SheetDescription>
        </SheetHeader>
        <div className="grid content-start gap-4 overflow-y-auto p-5 aura:p-6 text-ink-3 text-label">
          <QueryContent query={query} dataName="the comparison" loading={loading}>
            {(comparison) => {
              // The comparison passed in can be placeholder data, so this check has to come before
              // anything reads the items.
              if (isOutdated) return loading;
              if (comparison.items.length === 0) return COMPARE_LAYOUT.emptyContent;
              return (
                <>
                  {isFull && downloadButton}
                  <CompareTable comparison={comparison} noun={dimension.noun} />
                  <div className="mt-2 flex items-center justify-between gap-4">
                    {isFull && <h3 className="font-semibold text-ink text-subhead">Over the period</h3>}
                    <SegmentSwitch
                      label={COMPARE_LAYOUT.switchLabel}
                      options={COMPARE_LAYOUT.series}
                      value={series}
                      onChange={setSeries}
                    />
                    {!isFull && downloadButton}
                  </div>
                  <CompareChart comparison={comparison} noun={dimension.noun} series={series} />
                  {series === "profit" && <p>{COMPARE_LAYOUT.profitNote}</p>}
                  {isFull && <BulletList items={comparison.notes.slice(-2)} />}
                  <ProfitAsOfLine data={comparison} />
                </>
              );
            }}
          </QueryContent>
        </div>
      </SheetContent>
    </Sheet>
  );
}

function CsvDownloadButton({ range, dimension, keys }: ComparedRows) {
  const { isFull } = COMPARE_LAYOUT;
  const { run, pending, error } = useExport({
    send: () => profitAnalyticsApi.exportCsv("compare", range, { dimension: dimension.value, keys }),
    getFileName: () => "profit-compare.csv",
    // Yields false when isFull, because the failure is then shown as an alert beside the button;
    // otherwise the message goes to useExport.
    errorMessage: (error) => !isFull && getExportErrorMessage(error),
  });
  return (
    <div className="flex items-center justify-end gap-2 aura:pt-1">
      <Button
        size="xs"
        variant={isFull ? "quiet" : "plain"}
        aria-label={`Download ${isFull ? "this table" : "the comparison"} as CSV`}
        loading={pending}
        disabled={pending}
        onClick={() => run()}
      >
        <Download aria-hidden="true" /> CSV
      </Button>
      {isFull && error ? (
        <span role="alert" className="text-negative">
          {getExportErrorMessage(error, "Download failed")}
        </span>
      ) : null}
    </div>
  );
}
