import { Download } from "lucide-react";
import { downloadBlob } from "#core/api/files.ts";
import type { ListingBatchSummary } from "#core/api/records/listings.ts";
import { dotted, formatInteger, formatRelativeTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { FileDrop } from "#ui/controls/file-drop.tsx";
import { TimedText } from "#ui/display/relative-time.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { PlainTable } from "#ui/table/plain-table.tsx";
import { useListingPermissions } from "../data/permissions.ts";
import { useListingBatches, useSkuTemplates } from "../data/queries.ts";
import { Code } from "../parts/badges.tsx";
import { ChoiceField, formatChoices } from "../parts/choice-field.tsx";
import { ListingErrorAlert, ListingRoleNotice, Note, Working } from "../parts/notices.tsx";
import { LISTINGS_BULK_COLUMNS, LISTINGS_BULK_TEMPLATE_CSV } from "./columns.ts";
import type { BulkUpload } from "./use-bulk-upload.ts";

type PanelProps = { bulk: BulkUpload };

const MOST_BYTES = 1024 ** 2;
const MOST_RECENT = 12;
const DROP_LABEL = "Drop a CSV here or browse";
const VIEWER_NOTICE = (
  <ListingRoleNotice>
    Uploading needs an analyst, admin or owner. You can view earlier uploads.
  </ListingRoleNotice>
);

const sizeAndAge = ({ row_count, created_at }: ListingBatchSummary) =>
  dotted(`${formatInteger(row_count)} rows`, formatRelativeTime(created_at));

export const TemplateButton = ({ fileName }: { fileName: string }) => (
  <Button
    onClick={() => downloadBlob(new Blob([LISTINGS_BULK_TEMPLATE_CSV], { type: "text/csv" }), fileName)}
  >
    <Download aria-hidden="true" />
    Download template
  </Button>
);

const ColumnGuide = () => (
  <Disclosure summary="Which columns?">
    <PlainTable
      caption="Bulk upload columns"
      density="compact"
      rows={LISTINGS_BULK_COLUMNS}
      columns={[
        { header: "Column", cell: ([column]) => <Code>{column}</Code> },
        { header: "Needed", cell: ([, needed]) => needed },
        { header: "What it is", cell: ([, , meaning]) => meaning, className: "whitespace-normal text-ink-2" },
        { header: "Example", cell: ([, , , example]) => <Code>{example}</Code> },
      ]}
    />
  </Disclosure>
);

export function SleekUploadPanel({ bulk }: PanelProps) {
  const { canDraft } = useListingPermissions();
  const formats = useSkuTemplates().data ?? [];
  const isLow = Boolean(bulk.openId);
  return (
    <Panel
      title={isLow ? "Upload another CSV" : "Upload a CSV"}
      description="Only asin and price are required; leave sku empty to make one from a SKU format. The template download has every column."
      bodyClassName={isLow ? "grid content-start gap-2" : "grid content-start gap-4"}
    >
      {canDraft ? (
        <>
          <div
            className={isLow ? "grid items-end gap-3 @3xl/main:grid-cols-[16rem_minmax(0,1fr)]" : "contents"}
          >
            {formats.length > 0 && (
              <ChoiceField
                label="SKU format for rows without a SKU"
                hint={isLow ? undefined : "Blank uses your default format."}
                none="Default format"
                choices={formatChoices(formats, false)}
                value={bulk.templateId}
                onChange={bulk.chooseTemplate}
                className="max-w-80"
              />
            )}
            <FileDrop
              accept=".csv,text/csv,.txt"
              maxBytes={MOST_BYTES}
              label={DROP_LABEL}
              hint="One offer per row, with a header row. Up to 1 MB."
              isLow={isLow}
              disabled={bulk.checking}
              onFile={bulk.check}
            />
          </div>
          <ColumnGuide />
          {bulk.checking && <Working>Checking every row…</Working>}
          <ListingErrorAlert error={bulk.uploadError} />
        </>
      ) : (
        VIEWER_NOTICE
      )}
    </Panel>
  );
}

export function RecentUploads({ bulk }: PanelProps) {
  const { data: batches, error, refetch } = useListingBatches();
  return (
    <Panel title="Recent uploads">
      {!batches ? (
        error ? (
          <ErrorState error={error} thing="your uploads" onRetry={refetch} />
        ) : (
          <TableSkeleton rows={3} />
        )
      ) : batches.length === 0 ? (
        <Note>None yet. Each CSV you upload is kept here with its checked rows.</Note>
      ) : (
        <fieldset
          aria-label="Recent uploads"
          className={mergeClasses(
            "-m-2 grid min-w-0 gap-0.5 overflow-y-auto",
            bulk.openId ? "max-h-25" : "max-h-72",
          )}
        >
          {batches.slice(0, MOST_RECENT).map((batch) => (
            <button
              key={batch.id}
              type="button"
              aria-pressed={batch.id === bulk.openId}
              onClick={() => bulk.open(batch.id)}
              className="grid rounded-ctl px-2 py-1.5 text-left -outline-offset-2 transition-colors hover:bg-hover aria-pressed:bg-well"
            >
              <span className="truncate font-medium text-copy text-ink">{batch.filename || "Upload"}</span>
              <span className="text-ink-2 text-label">
                <TimedText of={() => sizeAndAge(batch)} />
              </span>
            </button>
          ))}
        </fieldset>
      )}
    </Panel>
  );
}

export function AuraUploadPanel({ bulk }: PanelProps) {
  const { canDraft } = useListingPermissions();
  const formats = useSkuTemplates().data ?? [];
  const { data: batches, error, refetch } = useListingBatches();
  const isLow = Boolean(bulk.openId);
  const uploads = batches?.map((batch) => ({
    value: batch.id,
    label: dotted(batch.filename || "Untitled", sizeAndAge(batch)),
  }));
  return (
    <Panel
      title="Upload a CSV"
      description="One offer per row. Leave the SKU blank to generate it from a SKU format; the price, condition and fulfillment are required."
      actions={<TemplateButton fileName="listings-bulk-template.csv" />}
      bodyClassName={isLow ? "grid gap-2" : "grid gap-4"}
    >
      <div
        className={
          isLow
            ? "grid items-end gap-3 @2xl/main:grid-cols-[minmax(0,1fr)_28rem]"
            : "grid gap-5 @2xl/main:grid-cols-[minmax(0,1fr)_20rem]"
        }
      >
        <FileDrop
          accept=".csv,text/csv"
          maxBytes={MOST_BYTES}
          label={bulk.checking ? "Checking the file…" : DROP_LABEL}
          hint="Up to 1 MB. Checking a file never contacts Amazon."
          isLow={isLow}
          disabled={!canDraft || bulk.checking}
          onFile={bulk.check}
        />
        <div className={isLow ? "grid grid-cols-2 gap-3" : "grid content-start gap-4"}>
          <ChoiceField
            label="SKU format for blank SKUs"
            hint={isLow ? undefined : "A row's own template column wins over this."}
            none="Workspace default"
            choices={formatChoices(formats)}
            value={bulk.templateId}
            onChange={bulk.chooseTemplate}
          />
          {!batches && error ? (
            <ErrorState error={error} thing="your uploads" onRetry={refetch} />
          ) : (
            <ChoiceField
              label="Recent uploads"
              none="Choose an upload"
              choices={uploads ?? []}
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
