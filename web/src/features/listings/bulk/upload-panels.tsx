/*
 * Draws the controls for choosing a CSV and reopening earlier uploads, for both layouts. The
 * panels keep no upload state of their own: they read bulk, which the page creates, and call its
 * check, open and selectTemplate. A chosen file goes straight to bulk.check; once the check
 * succeeds, bulk.openId changes and the panels switch to a compact form. The user's role decides
 * who may upload, but earlier uploads can be opened without that right.
 */
import { Download } from "lucide-react";
import { downloadBlob } from "#core/api/files.ts";
import type { ListingBatchSummary } from "#core/api/records/listings.ts";
import { formatInteger, formatRelativeTime, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { PlainTable } from "#ui/table/plain-table.tsx";
import { useListingPermissions } from "../data/permissions.ts";
import { useListingBatches, useSkuTemplates } from "../data/queries.ts";
import { Code } from "../parts/badges.tsx";
import { ChoiceField, getFormatOptions } from "../parts/choice-field.tsx";
import { ListingErrorAlert, ListingRoleNotice, Note, ProgressMessage } from "../parts/notices.tsx";
import { LISTINGS_BULK_COLUMNS, LISTINGS_BULK_TEMPLATE_CSV } from "./columns.ts";
import type { BulkUpload } from "./use-bulk-upload.ts";

type PanelProps = { bulk: BulkUpload };

/**
 * 1024 ** 2 is 1,048,576 bytes. Both panels state this limit as “1 MB” in their hints, so change
 * those texts along with it.
 */
const MAX_FILE_BYTES = 1024 ** 2;
/**
 * Counts from the start of the list in the order the API returns it; nothing here sorts. It limits
 * RecentUploads only, while the chooser in Aura offers every upload in the list.
 */
const MAX_RECENT_UPLOADS = 12;
const DROP_LABEL = "Drop a CSV here or browse";
/**
 * One element shared by both panels: Sleek shows it instead of the form, Aura below its disabled
 * file drop.
 */
const VIEWER_NOTICE = (
  <ListingRoleNotice>
    Uploading needs an analyst, admin or owner. You can view earlier uploads.
  </ListingRoleNotice>
);

/**
 * The relative time goes out of date as the clock moves on, so RecentUploads passes this to
 * TimeDependentText as a function instead of a finished string.
 */
const describeUpload = ({ row_count, created_at }: ListingBatchSummary) =>
  joinWithDots(`${formatInteger(row_count)} rows`, formatRelativeTime(created_at));

/**
 * Builds the file from the template constant on each click. The caller picks the file name, and
 * the two layouts pass different ones.
 */
export const DownloadTemplateButton = ({ fileName }: { fileName: string }) => (
  <Button
    onClick={() => downloadBlob(new Blob([LISTINGS_BULK_TEMPLATE_CSV], { type: "text/csv" }), fileName)}
  >
    <Download aria-hidden="true" />
    Download template
  </Button>
);

/**
 * Takes its rows from columns.ts, so an entry added to the guide there appears in both panels
 * without a change here.
 */
const ColumnGuide = () => (
  <Disclosure summary="Which columns?">
    <PlainTable
      caption="Bulk upload columns"
      density="compact"
      rows={LISTINGS_BULK_COLUMNS}
      columns={[
        { header: "Column", cell: ({ name }) => <Code>{name}</Code> },
        { header: "Needed", cell: ({ needed }) => needed },
        { header: "What it is", cell: ({ meaning }) => meaning, className: "whitespace-normal text-ink-2" },
        { header: "Example", cell: ({ example }) => <Code>{example}</Code> },
      ]}
    />
  </Disclosure>
);

/**
 * Without canDraft, neither the file drop nor the format chooser is rendered. With it, a file is
 * checked as soon as it is chosen, using the format selected at that moment, so the format has to
 * be picked first. The drop is disabled during a check, so that a second file can't be started
 * while the first is pending.
 */
export function SleekUploadPanel({ bulk }: PanelProps) {
  const { canDraft } = useListingPermissions();
  // Falls back to an empty list while the formats load or if loading fails. The chooser is then
  // hidden, but uploading still works: templateId stays null unless a format was selected earlier.
  const formats = useSkuTemplates().data ?? [];
  // An open upload turns on the compact form. The wrapper then becomes a grid that can take two
  // columns; otherwise “contents” removes its box, and the chooser and the drop sit directly in
  // the panel's own grid.
  const isCompact = Boolean(bulk.openId);
  return (
    <Panel
      title={isCompact ? "Upload another CSV" : "Upload a CSV"}
      description="Only asin and price are required; leave sku empty to make one from a SKU format. The template download has every column."
      bodyClassName={isCompact ? "grid content-start gap-2" : "grid content-start gap-4"}
    >
      {canDraft ? (
        <>
          <div
            className={
              isCompact ? "grid items-end gap-3 @3xl/main:grid-cols-[16rem_minmax(0,1fr)]" : "contents"
            }
          >
            {formats.length > 0 && (
              <ChoiceField
                label="SKU format for rows without a SKU"
                hint={isCompact ? undefined : "Blank uses your default format."}
                emptyLabel="Default format"
                options={getFormatOptions(formats, { marksDefault: false })}
                value={bulk.templateId}
                onChange={bulk.selectTemplate}
                className="max-w-80"
              />
            )}
            <FileDrop
              accept=".csv,text/csv,.txt"
              maxBytes={MAX_FILE_BYTES}
              label={DROP_LABEL}
              hint="One offer per row, with a header row. Up to 1 MB."
              isCompact={isCompact}
              disabled={bulk.isChecking}
              onFile={bulk.check}
            />
          </div>
          <ColumnGuide />
          {bulk.isChecking && <ProgressMessage>Checking every row…</ProgressMessage>}
          <ListingErrorAlert error={bulk.uploadError} />
        </>
      ) : (
        VIEWER_NOTICE
      )}
    </Panel>
  );
}

/**
 * useListingBatches is a hook even though it is called inside a prop, so it has to run on every
 * render and can't be moved into a condition. The button of the open upload is marked with
 * aria-pressed, which also drives its highlight. While an upload is open, the list's height limit
 * drops from max-h-72 to max-h-25, and the rest scrolls.
 */
export const RecentUploads = ({ bulk }: PanelProps) => (
  <Panel title="Recent uploads">
    <QueryContent query={useListingBatches()} dataName="your uploads" loading={<TableSkeleton rows={3} />}>
      {(batches) =>
        batches.length === 0 ? (
          <Note>None yet. Each CSV you upload is kept here with its checked rows.</Note>
        ) : (
          <fieldset
            aria-label="Recent uploads"
            className={mergeClasses(
              "-m-2 grid min-w-0 gap-0.5 overflow-y-auto",
              bulk.openId ? "max-h-25" : "max-h-72",
            )}
          >
            {batches.slice(0, MAX_RECENT_UPLOADS).map((batch) => (
              <button
                key={batch.id}
                type="button"
                aria-pressed={batch.id === bulk.openId}
                onClick={() => bulk.open(batch.id)}
                className="grid rounded-ctl px-2 py-1.5 text-left -outline-offset-2 transition-colors hover:bg-hover aria-pressed:bg-well"
              >
                <span className="truncate font-medium text-copy text-ink">{batch.filename || "Upload"}</span>
                <span className="text-ink-2 text-label">
                  <TimeDependentText getText={() => describeUpload(batch)} />
                </span>
              </button>
            ))}
          </fieldset>
        )
      }
    </QueryContent>
  </Panel>
);

/**
 * Unlike in Sleek, a user without canDraft still gets the whole panel: the file drop is disabled,
 * but recent uploads can be selected. Upload errors are shown by the page, not here.
 */
export function AuraUploadPanel({ bulk }: PanelProps) {
  const { canDraft } = useListingPermissions();
  const formats = useSkuTemplates().data ?? [];
  // The error box replaces the uploads chooser only when there is no list at all. If a later
  // refetch fails, batches still holds the earlier data and the chooser stays.
  const { data: batches, error, refetch } = useListingBatches();
  const isCompact = Boolean(bulk.openId);
  // Stays undefined until the list has loaded, and the chooser gets an empty list meanwhile. A
  // batch without a file name is labelled “Untitled”, followed by its row count and age.
  const uploadOptions = batches?.map((batch) => ({
    value: batch.id,
    label: joinWithDots(batch.filename || "Untitled", describeUpload(batch)),
  }));
  // The uploads chooser turns an empty id into null in its onChange, and bulk.open(null) then
  // closes the current upload.
  return (
    <Panel
      title="Upload a CSV"
      description="One offer per row. Leave the SKU blank to generate it from a SKU format; the price, condition and fulfillment are required."
      actions={<DownloadTemplateButton fileName="listings-bulk-template.csv" />}
      bodyClassName={isCompact ? "grid gap-2" : "grid gap-4"}
    >
      <div
        className={
          isCompact
            ? "grid items-end gap-3 @2xl/main:grid-cols-[minmax(0,1fr)_28rem]"
            : "grid gap-5 @2xl/main:grid-cols-[minmax(0,1fr)_20rem]"
        }
      >
        <FileDrop
          accept=".csv,text/csv"
          maxBytes={MAX_FILE_BYTES}
          label={bulk.isChecking ? "Checking the file…" : DROP_LABEL}
          hint="Up to 1 MB. Checking a file never contacts Amazon."
          isCompact={isCompact}
          disabled={!canDraft || bulk.isChecking}
          onFile={bulk.check}
        />
        <div className={isCompact ? "grid grid-cols-2 gap-3" : "grid content-start gap-4"}>
          <ChoiceField
            label="SKU format for blank SKUs"
            hint={isCompact ? undefined : "A row's own template column wins over this."}
            emptyLabel="Workspace default"
            options={getFormatOptions(formats)}
            value={bulk.templateId}
            onChange={bulk.selectTemplate}
          />
          {!batches && error ? (
            <ErrorState error={error} dataName="your uploads" onRetry={refetch} />
          ) : (
            <ChoiceField
              label="Recent uploads"
              emptyLabel="Choose an upload"
              options={uploadOptions ?? []}
              value={bulk.openId}
              onChange={(id) => bulk.open(id || null)}
            />
          )}
        </div>
      </div>
      <ColumnGuide />
      {!canDraft && VIEWER_NOTICE}
    </Panel>
  );
}
