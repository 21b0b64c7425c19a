/*
 * Builds the bulk upload page in two layouts, Sleek and Aura. Each layout calls useBulkUpload once
 * and hands the result to its upload panel and to BatchView, so both work on the same open upload.
 * Choosing a file or a recent upload leads to a new bulk.openId, and that id decides whether
 * checked rows or an empty state appear below the panel.
 */
import { byLayout } from "#ui/layout/by-layout.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { useListingBatches } from "../data/queries.ts";
import { ListingErrorAlert } from "../parts/notices.tsx";
import { ListingsPageFrame } from "../parts/page-frame.tsx";
import { BatchView } from "./batch-view.tsx";
import {
  AuraUploadPanel,
  DownloadTemplateButton,
  RecentUploads,
  SleekUploadPanel,
} from "./upload-panels.tsx";
import { useBulkUpload } from "./use-bulk-upload.ts";

function SleekBulkPage() {
  const bulk = useBulkUpload();
  // The list is read here only for its loading state, so “No upload open” doesn't appear before
  // the recent uploads have loaded. An open id skips this wait and shows BatchView at once.
  const { isLoading } = useListingBatches();
  return (
    <ListingsPageFrame
      title="Bulk upload"
      description="Create many offers from one CSV. Uploading only checks the rows; nothing reaches Amazon until an admin submits the valid ones."
      actions={<DownloadTemplateButton fileName="listings-template.csv" />}
    >
      <div className="grid gap-4">
        <div className="grid gap-4 @2xl/main:grid-cols-[minmax(0,1fr)_16rem]">
          <SleekUploadPanel bulk={bulk} />
          <RecentUploads bulk={bulk} />
        </div>
        {bulk.openId ? (
          <BatchView bulk={bulk} />
        ) : (
          !isLoading && (
            <EmptyState title="No upload open">
              Upload a CSV above, or choose a recent upload, to see its rows checked one by one before
              anything is sent.
            </EmptyState>
          )
        )}
      </div>
    </ListingsPageFrame>
  );
}

function AuraBulkPage() {
  const bulk = useBulkUpload();
  // One alert covers both kinds of error: uploadError wins, and runError shows only when there is
  // no upload error. In Sleek, the upload panel shows the upload error itself.
  return (
    <ListingsPageFrame
      title="Bulk upload"
      description="Create many offers from one CSV: upload, check every row here (no Amazon request), then submit the valid rows. Each row is one request to Amazon, sent once."
    >
      <div className="grid gap-4">
        <AuraUploadPanel bulk={bulk} />
        <ListingErrorAlert error={bulk.uploadError ?? bulk.runError} />
        {bulk.openId ? (
          <BatchView bulk={bulk} />
        ) : (
          <EmptyState title="No upload chosen">
            Upload a CSV, or pick one of your recent uploads to see its rows and results.
          </EmptyState>
        )}
      </div>
    </ListingsPageFrame>
  );
}

export const BulkUploadPage = byLayout(SleekBulkPage, AuraBulkPage);
