import { Columns3, Download } from "lucide-react";
import { useState } from "react";
import { profitAnalyticsApi } from "#core/api/operations/business-analytics.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { Bullets } from "#ui/display/bullets.tsx";
import { useExport } from "#ui/hooks/use-export.ts";
import type { ProfitPeriod } from "#ui/money/profit-period.ts";
import { Sheet, SheetContent, SheetDescription, SheetHeader, SheetTitle } from "#ui/overlay/sheet.tsx";
import { Answered } from "#ui/status/answered.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import { exportFailureText } from "../profit-exports.ts";
import { useProfitCompare } from "../use-profit-queries.ts";
import type { Dimension } from "./breakdown-rows.ts";
import { COMPARE } from "./compare-manner.tsx";
import { CompareChart, CompareTable } from "./compare-views.tsx";
import type { CompareSeries } from "./comparison.ts";

interface Compared {
  range: ProfitPeriod;
  dimension: Dimension;
  keys: readonly string[];
}

interface CompareSheetProps extends Compared {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function CompareSheet({ open, onOpenChange, ...compared }: CompareSheetProps) {
  const { range, dimension, keys } = compared;
  const query = useProfitCompare(range, dimension.value, open ? keys : []);
  const [series, setSeries] = useState<CompareSeries>("revenue");
  const { isFull, loading } = COMPARE;
  const download = <CsvDownloadButton {...compared} />;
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
            {COMPARE.description(isOutdated ? undefined : query.data?.period.label)}
          </SheetDescription>
        </SheetHeader>
        <div className="grid content-start gap-4 overflow-y-auto p-5 aura:p-6 text-ink-3 text-label">
          <Answered query={query} thing="the comparison" loading={loading}>
            {(answer) => {
              if (isOutdated) return loading;
              if (answer.items.length === 0) return COMPARE.nothing;
              return (
                <>
                  {isFull && download}
                  <CompareTable answer={answer} noun={dimension.noun} />
                  <div className="mt-2 flex items-center justify-between gap-4">
                    {isFull && <h3 className="font-semibold text-ink text-subhead">Over the period</h3>}
                    <SegmentSwitch
                      label={COMPARE.switchLabel}
                      options={COMPARE.series}
                      value={series}
                      onChange={setSeries}
                    />
                    {!isFull && download}
                  </div>
                  <CompareChart answer={answer} noun={dimension.noun} series={series} />
                  {series === "profit" && <p>{COMPARE.profitNote}</p>}
                  {isFull && <Bullets items={answer.notes.slice(-2)} />}
                  <ProfitAsOfLine answer={answer} />
                </>
              );
            }}
          </Answered>
        </div>
      </SheetContent>
    </Sheet>
  );
}

function CsvDownloadButton({ range, dimension, keys }: Compared) {
  const { isFull } = COMPARE;
  const { run, pending, error } = useExport({
    send: () => profitAnalyticsApi.exportCsv("compare", range, { dimension: dimension.value, keys }),
    name: () => "profit-compare.csv",
    fails: (error) => !isFull && exportFailureText(error),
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
          {exportFailureText(error, "Download failed")}
        </span>
      ) : null}
    </div>
  );
}
