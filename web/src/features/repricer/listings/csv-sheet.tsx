import { Download } from "lucide-react";
import { useState } from "react";
import { downloadBlob } from "#core/api/files.ts";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { RepricerCsvPreview } from "#core/api/records/repricer.ts";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { Button } from "#ui/controls/button.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useTypedWork } from "#ui/form/cut-off-work.ts";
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
import { Tally } from "./bulk-edit.tsx";
import { RepricerCsvPreviewTable } from "./csv-preview-table.tsx";

const REPRICER_BULK_EDIT_CSV =
  "sku,min,max,map,cost,strategy,enabled,notes\nMY-SKU-1,12.00,30.00,,7.50,Buy Box match,yes,Spring restock\n";
const MOST_BYTES = 5_000_000;
const STEPS = ["Upload", "Check the rows", "Apply", "Results"];

const downloadRepricerCsvTemplate = () =>
  downloadBlob(new Blob([REPRICER_BULK_EDIT_CSV], { type: "text/csv" }), "repricer-bulk-edit.csv", {
    releasesAtOnce: true,
  });

/** Closing the sheet resets everything except the channel. */
export function RepricerCsvSheet(sheet: { open: boolean; onOpenChange: (open: boolean) => void }) {
  const [channel, setChannel] = useState<RepricerChannel>("amazon");
  return (
    <Sheet {...sheet}>
      <SheetContent size="lg">
        <CsvEdit channel={channel} onChannel={setChannel} />
      </SheetContent>
    </Sheet>
  );
}

function CsvEdit({
  channel,
  onChannel,
}: {
  channel: RepricerChannel;
  onChannel: (channel: RepricerChannel) => void;
}) {
  const [csv, setCsv] = useState("");
  const check = useRepricerPreview(repricerApi.csvPreview, "Couldn't read the CSV");
  const apply = useRepricerWrite({
    send: repricerApi.csvApply,
    says: ({ result }) => `Updated ${result.ok} listings.`,
    fails: "Bulk edit failed",
  });
  const checked = check.shown;
  const result = apply.answer?.result;
  useTypedWork("your CSV", csv.trim() && !result ? csv : undefined, setCsv);

  /** Discards the check, even if it's still running, so that the user can change the text or the channel. */
  function startOver() {
    check.drop();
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
        <Steps current={result ? 3 : checked ? 1 : 0} />
      </SheetHeader>
      <SheetBody className="gap-4">
        <div className="flex items-center justify-between gap-3">
          <SegmentedFilter
            label="Channel"
            items={CHANNELS}
            value={channel}
            onChange={(next) => {
              if (next !== channel) startOver();
              onChannel(next);
            }}
          />
          <Button variant="plain" size="sm" onClick={downloadRepricerCsvTemplate}>
            <Download aria-hidden="true" />
            Template
          </Button>
        </div>
        {checked ? (
          <>
            <p aria-live="polite" className="text-ink-2">
              {result ? (
                <Tally ok={result.ok} failed={result.failed} words="not applied" />
              ) : (
                <CheckLine preview={checked.answer} />
              )}
            </p>
            <RepricerCsvPreviewTable preview={checked.answer} result={result} />
          </>
        ) : (
          <>
            <FileDrop
              label="Drop the CSV here or browse"
              accept=".csv,text/csv"
              maxBytes={MOST_BYTES}
              onFile={(file) =>
                readChosenFile(file, (text) => {
                  setCsv(text);
                  check.ask({ csv: text, channel });
                })
              }
            />
            <TextControl
              label="Or paste it"
              rows={6}
              placeholder={REPRICER_BULK_EDIT_CSV}
              value={csv}
              onChange={(text) => {
                if (check.pending) startOver();
                setCsv(text);
              }}
            />
          </>
        )}
        <RepricerErrorAlert error={apply.error ?? check.error} />
      </SheetBody>
      <SheetFooter>
        {!checked && (
          <Button
            loading={check.pending}
            disabled={!csv.trim() || check.pending}
            onClick={() => check.ask({ csv, channel })}
          >
            Check the rows
          </Button>
        )}
        {checked && !result && (
          <>
            <Button variant="plain" onClick={startOver}>
              Change the file
            </Button>
            <Button
              variant="primary"
              loading={apply.pending}
              disabled={checked.answer.valid === 0 || apply.pending}
              onClick={() => apply.run(checked.input)}
            >
              Apply {checked.answer.valid} rows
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

const Steps = ({ current }: { current: number }) => (
  <ol aria-label="Steps" className="mt-2 flex flex-wrap gap-x-5 text-label">
    {STEPS.map((step, place) => (
      <li
        key={step}
        aria-current={place === current ? "step" : undefined}
        className={
          place === current ? "font-semibold text-ink" : place < current ? "text-ink-2" : "text-ink-3"
        }
      >
        {place + 1}. {step}
      </li>
    ))}
  </ol>
);

const CheckLine = ({ preview: { valid, invalid, recognised } }: { preview: RepricerCsvPreview }) => (
  <>
    <span className={valid > 0 ? "text-positive" : "text-ink-3"}>{valid} ready</span>
    {invalid > 0 && <span className="text-negative"> · {invalid} with problems</span>}
    {` · Recognised columns: ${Object.values(recognised).join(", ") || "none"}`}
  </>
);
