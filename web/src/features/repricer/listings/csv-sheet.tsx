/*
 * Walks the user through a bulk edit by CSV: choose or paste the text, check it on the server,
 * then apply it and see the results. No step is stored; it follows from whether a preview and an
 * apply result exist. The check keeps the input it was made from, and applying sends that same
 * input, so what is saved is what was checked. Starting over drops both the check and the result
 * but leaves the text in place.
 */
import { Download } from "lucide-react";
import { useState } from "react";
import { downloadBlob } from "#core/api/files.ts";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { RepricerCsvPreview } from "#core/api/records/repricer.ts";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useDraftGuard } from "#ui/form/draft-recovery.ts";
import {
  Sheet,
  SheetBody,
  SheetClose,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { TextControl } from "../parts/controls.tsx";
import { RepricerErrorAlert, SendingNote } from "../parts/notices.tsx";
import { readChosenFile } from "../parts/read-chosen-file.ts";
import { useRepricerPreview, useRepricerWrite } from "../parts/requests.ts";
import { CHANNELS } from "../parts/vocabulary.ts";
import { ResultCounts } from "./bulk-edit.tsx";
import { RepricerCsvPreviewTable } from "./csv-preview-table.tsx";

/**
 * Serves as both the downloadable template and the placeholder of the text box. The empty cell
 * after 30.00 is the map column, which shows that a value can be left out.
 */
const REPRICER_BULK_EDIT_CSV =
  "sku,min,max,map,cost,strategy,enabled,notes\nMY-SKU-1,12.00,30.00,,7.50,Buy Box match,yes,Spring restock\n";
/**
 * Applies to files given to the drop area; the pasted text isn't measured against it.
 */
const MAX_BYTES = 5_000_000;
/**
 * The order matters, because the step list works out which steps are done from the positions here.
 */
const STEPS = ["Upload", "Check the rows", "Apply", "Results"] as const;

const downloadRepricerCsvTemplate = () =>
  downloadBlob(new Blob([REPRICER_BULK_EDIT_CSV], { type: "text/csv" }), "repricer-bulk-edit.csv", {
    shouldRevokeNow: true,
  });

/** Closing the sheet resets everything except the channel. */
export function RepricerCsvSheet(sheetProps: { open: boolean; onOpenChange: (open: boolean) => void }) {
  // Lives outside `CsvEditor` so that it outlasts the editor, whose own state goes when the
  // sheet's content unmounts.
  const [channel, setChannel] = useState<RepricerChannel>("amazon");
  return (
    <Sheet {...sheetProps}>
      <SheetContent size="lg">
        <CsvEditor channel={channel} onChannelChange={setChannel} />
      </SheetContent>
    </Sheet>
  );
}

function CsvEditor({
  channel,
  onChannelChange,
}: {
  channel: RepricerChannel;
  onChannelChange: (channel: RepricerChannel) => void;
}) {
  const [csv, setCsv] = useState("");
  const preview = useRepricerPreview(repricerApi.csvPreview, "Couldn't read the CSV");
  const apply = useRepricerWrite({
    send: repricerApi.csvApply,
    // Counts successes only; the rows that failed are reported in the sheet's summary and table.
    successMessage: ({ result }) => `Updated ${result.ok} listings.`,
    errorMessage: "Bulk edit failed",
  });
  // Holds the checked data together with the `input` that produced it. The apply button sends this
  // input instead of reading `csv` and `channel` again.
  const latestPreview = preview.latest;
  const result = apply.data?.result;
  // The result is tested first because the preview is still there after applying. "Apply" is never
  // the current step: the list goes from "Check the rows" to "Results", and "Apply" is then marked
  // as done.
  let currentStep: (typeof STEPS)[number] = "Upload";
  if (result) currentStep = "Results";
  else if (latestPreview) currentStep = "Check the rows";
  // There is a draft to guard only while the text isn't blank and hasn't been applied. `setCsv`
  // lets the guard put a recovered text back.
  useDraftGuard("your CSV", csv.trim() && !result ? csv : undefined, setCsv);

  /** Discards the check, even if it's still running, so that the user can change the text or the channel. */
  function startOver() {
    preview.clear();
    // Without this reset, an old result would keep the sheet on "Results" with the Done button,
    // even though the preview is gone.
    apply.reset();
  }

  return (
    <>
      <SheetHeader>
        <SheetTitle>Bulk edit with a CSV</SheetTitle>
        <SheetDescription>
          Columns: sku, min, max, map, cost, strategy (its name), enabled (yes/no), notes. Empty cells keep
          the current value. You see every row checked before anything is saved. <SendingNote />
        </SheetDescription>
        <StepList currentStep={currentStep} />
      </SheetHeader>
      <SheetBody className="gap-4">
        <div className="flex items-center justify-between gap-3">
          <SegmentedFilter
            label="Channel"
            items={CHANNELS}
            value={channel}
            onChange={(next) => {
              // A check is made for one channel, so switching makes it invalid. Choosing the
              // current channel again must not throw the check away.
              if (next !== channel) startOver();
              onChannelChange(next);
            }}
          />
          <Button variant="plain" size="sm" onClick={downloadRepricerCsvTemplate}>
            <Download aria-hidden="true" />
            Template
          </Button>
        </div>
        {latestPreview ? (
          <>
            <p aria-live="polite" className="text-ink-2">
              {result ? (
                <ResultCounts ok={result.ok} failed={result.failed} failedLabel="not applied" />
              ) : (
                <PreviewSummary preview={latestPreview.data} />
              )}
            </p>
            <RepricerCsvPreviewTable preview={latestPreview.data} result={result} />
          </>
        ) : (
          <>
            <FileDrop
              label="Drop the CSV here or browse"
              accept=".csv,text/csv"
              maxBytes={MAX_BYTES}
              onFile={(file) =>
                readChosenFile(file, (text) => {
                  // Shows the file's text in the box, so it can still be edited if the check
                  // fails. The next call has to use `text`, because `csv` in this closure still
                  // holds the value from before the update.
                  setCsv(text);
                  preview.load({ csv: text, channel });
                })
              }
            />
            <TextControl
              label="Or paste it"
              rows={6}
              placeholder={REPRICER_BULK_EDIT_CSV}
              value={csv}
              onChange={(text) => {
                // Drops a check that is still running, since its answer would describe the text
                // from before this edit.
                if (preview.pending) startOver();
                setCsv(text);
              }}
            />
          </>
        )}
        <RepricerErrorAlert error={apply.error ?? preview.error} />
      </SheetBody>
      <SheetFooter>
        {!latestPreview && (
          <Button
            loading={preview.pending}
            disabled={!csv.trim() || preview.pending}
            onClick={() => preview.load({ csv, channel })}
          >
            Check the rows
          </Button>
        )}
        {latestPreview && !result && (
          <>
            <Button variant="plain" onClick={startOver}>
              Change the file
            </Button>
            <Button
              variant="primary"
              loading={apply.pending}
              disabled={latestPreview.data.valid === 0 || apply.pending}
              onClick={() => apply.run(latestPreview.input)}
            >
              Apply {latestPreview.data.valid} rows
            </Button>
          </>
        )}
        {result && (
          <SheetClose asChild>
            <Button variant="primary">Done</Button>
          </SheetClose>
        )}
      </SheetFooter>
    </>
  );
}

/**
 * Display only: the steps can't be clicked, and the current one is also marked for screen readers.
 */
const StepList = ({ currentStep }: { currentStep: (typeof STEPS)[number] }) => (
  <ol aria-label="Steps" className="mt-2 flex flex-wrap gap-x-5 text-label">
    {STEPS.map((step, index) => {
      const isCurrent = step === currentStep;
      // Compares positions: at "Results" (index 3), the steps with index 0 to 2 are done.
      const isDone = index < STEPS.indexOf(currentStep);
      const otherStyle = isDone ? "text-ink-2" : "text-ink-3";
      return (
        <li
          key={step}
          aria-current={isCurrent ? "step" : undefined}
          className={isCurrent ? "font-semibold text-ink" : otherStyle}
        >
          {index + 1}. {step}
        </li>
      );
    })}
  </ol>
);

/**
 * `recognised` is an object whose values are joined for display, with "none" if it has no entries.
 * The part about problems is left out when there are no invalid rows.
 */
const PreviewSummary = ({ preview: { valid, invalid, recognised } }: { preview: RepricerCsvPreview }) => (
  <>
    <span className={valid > 0 ? "text-positive" : "text-ink-3"}>{valid} ready</span>
    {invalid > 0 && <span className="text-negative"> · {invalid} with problems</span>}
    {` · Recognised columns: ${Object.values(recognised).join(", ") || "none"}`}
  </>
);
