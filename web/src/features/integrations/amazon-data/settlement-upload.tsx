/*
 * Sends a dropped or chosen settlement file to the import endpoint at once, without a separate
 * submit step, and shows the outcome under the drop area. A single write object supplies the
 * progress, the error and the result, so the component keeps no state of its own. The result panel
 * turns the counts, settlement IDs and row errors of the answer into a summary. The steps for
 * finding the file are a separate export, placed by whoever renders them.
 */
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import { LARGE_FILE_MAX_BYTES } from "#core/api/limits.ts";
import type { SettlementImportResult } from "#core/api/records/business.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Spinner } from "#ui/status/spinner.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";

/**
 * The drop area is disabled while an import is pending, so a second file can't be started from it
 * until the first has been answered.
 */
export function SettlementUpload() {
  const upload = useWrite({
    send: endpoints.importSettlement,
    invalidates: affectedBy.money,
    // The message counts the inserted lines, not the lines read. A file whose lines are all
    // duplicates therefore reports zero, and the panel below explains where they went.
    successMessage: ({ inserted }) => `Imported ${formatCount(inserted, "settlement line")}`,
    errorMessage: false,
  });
  // The three blocks under the drop area are separate conditions, not branches of one choice. What
  // appears together depends on which fields of `upload` are set.
  return (
    <>
      <FileDrop
        accept=".txt,.tsv,.csv,text/plain,text/tab-separated-values"
        label="Drop a settlement report or browse"
        hint="The settlement report from Seller Central (tab-delimited .txt), up to 50 MB. Re-uploading the same file is safe: duplicates are skipped."
        maxBytes={LARGE_FILE_MAX_BYTES}
        disabled={upload.pending}
        onFile={(file) => upload.run(file)}
      />
      {upload.pending && (
        <p role="status" className="flex items-center gap-2">
          <Spinner />
          Importing…
        </p>
      )}
      {upload.error != null && <ErrorState dataName="the settlement report" error={upload.error} />}
      {upload.data && <ImportResult result={upload.data} />}
    </>
  );
}

/**
 * An import can finish and still have row errors, so the "Import finished" heading and the error
 * list can appear together. The settlement line is left out when there are no IDs. The error rows
 * are keyed by index because two rows can have the same message: `["bad date", "bad date"]`
 * becomes the entries `[0, "bad date"]` and `[1, "bad date"]`, with the keys "0" and "1".
 */
const ImportResult = ({
  result: { lines_read, inserted, duplicates_skipped, settlement_ids, errors },
}: {
  result: SettlementImportResult;
}) => (
  <div className="grid gap-3 rounded-card border border-line p-4">
    <StatusText tone="pass">Import finished</StatusText>
    <StatGrid>
      <StatCell label="Lines read">{formatInteger(lines_read)}</StatCell>
      <StatCell label="Inserted">{formatInteger(inserted)}</StatCell>
      <StatCell label="Duplicates skipped">{formatInteger(duplicates_skipped)}</StatCell>
    </StatGrid>
    {settlement_ids.length > 0 && (
      <p className="wrap-anywhere">
        Settlement {settlement_ids.length > 1 ? "IDs" : "ID"}: {settlement_ids.join(", ")}
      </p>
    )}
    {errors.length > 0 && (
      <div className="grid gap-1">
        <StatusText tone="fail">{formatCount(errors.length, "row error")}</StatusText>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it */}
        <ul tabIndex={0} aria-label="Row errors" className="max-h-40 overflow-y-auto text-label">
          <RowsInView as="li" rows={[...errors.entries()]} rowKey={([index]) => String(index)}>
            {([, error], rowProps) => <li {...rowProps}>{error}</li>}
          </RowsInView>
        </ul>
      </div>
    )}
  </div>
);

export const SettlementReportSteps = () => (
  <Disclosure summary="Where do I find this file?">
    <ol className="-mt-2 grid list-decimal gap-1 pl-9 [&_b]:font-medium [&_b]:text-ink">
      <li>
        In Seller Central, open <b>Reports → Payments</b>.
      </li>
      <li>
        Choose <b>All Statements</b> (or <b>Date Range Reports</b>).
      </li>
      <li>
        Download the settlement report as a <b>tab-delimited .txt</b> file.
      </li>
      <li>Upload it here. Uploading the same file twice is safe; duplicates are skipped.</li>
    </ol>
  </Disclosure>
);
