/*
 * Keeps the state behind the bulk upload page and runs its three writes: upload, submit and retry.
 * The open upload's id lives in the URL, so a reload can open the same one, while the chosen SKU
 * format is plain component state. A file passes from check through readTextFile to the upload,
 * and the id in the response is opened; send then works on that open id.
 */
import { useState } from "react";
import { readTextFile } from "#core/api/read-csv.ts";
import type { ListingBatch } from "#core/api/records/listings.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { type UrlFormat, useUrlState } from "#ui/hooks/use-url-state.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { showOutcomeToast } from "#ui/status/failure-toasts.ts";
import { toastListingError } from "../data/listing-errors.ts";
import { clearErrors, findFirstError, listingsMutations, useListingsMutation } from "../data/mutations.ts";

/**
 * An empty batch parameter is read as null, the same as a missing one.
 */
const URL_FORMAT: UrlFormat<{ batch: string | null }> = {
  read: (query) => ({ batch: query.get("batch") || null }),
  write: (values) => values,
};

const MESSAGES = byLayout(
  {
    getCheckedMessage: ({ row_count, valid_count }: ListingBatch) =>
      `Checked ${formatCount(row_count, "row")}: ${formatInteger(valid_count)} valid. Zanquill hasn't sent anything yet.`,
    submittedTitle: "Batch sent",
    acceptedLabel: "accepted",
    showsFailuresAsErrors: true,
  },
  {
    getCheckedMessage: ({ filename, row_count, valid_count }) =>
      `${filename || "File"} checked: ${formatInteger(valid_count)} of ${formatInteger(row_count)} rows valid.`,
    submittedTitle: "Submitted",
    acceptedLabel: "accepted and processing",
    showsFailuresAsErrors: false,
  },
);

/**
 * With counts of 8 processing, 1 failed, 1 not_sent and 1 unknown, unsentCount is 2. Sleek then
 * shows an error toast, and Aura a warning because of the unknown row. A count missing from the
 * batch is taken as 0.
 */
function showBatchRunSummary({ id, counts }: ListingBatch, title: string): void {
  const { processing = 0, needs_attention = 0, failed = 0, not_sent = 0, unknown = 0 } = counts;
  const unsentCount = failed + not_sent;
  const hasUnknownOutcomes = unknown > 0;
  const unknownNote = hasUnknownOutcomes
    ? `, ${formatInteger(unknown)} with an unknown outcome: check them`
    : "";
  const toastKindWithoutErrors = hasUnknownOutcomes ? "warning" : "success";
  const isError = unsentCount > 0 && MESSAGES.showsFailuresAsErrors;
  showOutcomeToast(
    id,
    isError ? "error" : toastKindWithoutErrors,
    `${title}: ${formatInteger(processing)} ${MESSAGES.acceptedLabel}, ${formatInteger(needs_attention)} need attention, ${formatInteger(unsentCount)} failed or not sent${unknownNote}.`,
  );
}

export type BulkUpload = ReturnType<typeof useBulkUpload>;

/** Opens uploads, checks new ones, and sends or retries their rows. */
export function useBulkUpload() {
  const [{ batch: openId }, setUrlState] = useUrlState({ batch: null }, URL_FORMAT);
  const [templateId, setTemplateId] = useState<string | null>(null);
  const upload = useListingsMutation(listingsMutations.uploadBatch, {
    fallbackMessage: "Upload failed",
    successMessage: MESSAGES.getCheckedMessage,
  });
  const batchMutations = {
    submit: useListingsMutation(listingsMutations.submitBatch, {
      key: ["listings", "submit-batch"],
      fallbackMessage: "Submit failed",
      onSuccess: (batch) => showBatchRunSummary(batch, MESSAGES.submittedTitle),
    }),
    retry: useListingsMutation(listingsMutations.retryBatch, {
      key: ["listings", "retry-batch"],
      fallbackMessage: "Retry failed",
      onSuccess: (batch) => showBatchRunSummary(batch, "Retry finished"),
    }),
  };
  const resetErrors = () => clearErrors(upload, batchMutations.submit, batchMutations.retry);

  function open(batchId: string | null): void {
    resetErrors();
    setUrlState({ batch: batchId });
  }

  function check(file: File): void {
    resetErrors();
    // The second callback handles only a failed read. A failed upload is reported by the mutation
    // itself.
    readTextFile(file).then(
      (csv) =>
        upload.run(
          { csv, filename: file.name, template_id: templateId },
          { onSuccess: ({ id }) => open(id) },
        ),
      (error) => toastListingError(error, "Upload failed"),
    );
  }

  // pendingAction and runError compare each write's input with openId, so a run or failure that
  // belongs to another upload isn't shown on this one.
  return {
    openId,
    open,
    templateId,
    selectTemplate: (id: string) => setTemplateId(id || null),
    check,
    isChecking: upload.pending,
    uploadError: upload.error,
    // The keys of batchMutations are the action names. Without an open upload, nothing is sent.
    send(action: keyof typeof batchMutations) {
      resetErrors();
      if (openId) batchMutations[action].run(openId);
    },
    pendingAction: (["submit", "retry"] as const).find((action) =>
      batchMutations[action].pendingInputs.some((id) => id === openId),
    ),
    runError: findFirstError(...Object.values(batchMutations).filter(({ input }) => input === openId)),
  };
}
