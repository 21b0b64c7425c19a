import { useState } from "react";
import { fileText } from "#core/api/read-csv.ts";
import type { ListingBatch } from "#core/api/records/listings.ts";
import { countOf, formatInteger } from "#shared/format.ts";
import { type AddressForm, useAddressState } from "#ui/hooks/use-address-state.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { tellOutcome } from "#ui/status/failure-toasts.ts";
import { toastListingError } from "../data/listing-errors.ts";
import { clearFailures, firstFailure, listingsMutations, useListingsMutation } from "../data/mutations.ts";

const ADDRESS: AddressForm<{ batch: string | null }> = {
  read: (query) => ({ batch: query.get("batch") || null }),
  write: (values) => values,
};

const WORDS = byLayout(
  {
    checked: ({ row_count, valid_count }: ListingBatch) =>
      `Checked ${countOf(row_count, "row")}: ${formatInteger(valid_count)} valid. Zanquill hasn't sent anything yet.`,
    submitted: "Batch sent",
    accepted: "accepted",
    warnsOfFailures: true,
  },
  {
    checked: ({ filename, row_count, valid_count }) =>
      `${filename || "File"} checked: ${formatInteger(valid_count)} of ${formatInteger(row_count)} rows valid.`,
    submitted: "Submitted",
    accepted: "accepted and processing",
    warnsOfFailures: false,
  },
);

function showBatchRunSummary({ id, counts }: ListingBatch, title: string): void {
  const { processing = 0, needs_attention = 0, failed = 0, not_sent = 0, unknown = 0 } = counts;
  const unsent = failed + not_sent;
  const inDoubt = unknown > 0 ? `, ${formatInteger(unknown)} with an unknown outcome: check them` : "";
  const kind = inDoubt ? "warning" : "success";
  tellOutcome(
    id,
    unsent > 0 && WORDS.warnsOfFailures ? "error" : kind,
    `${title}: ${formatInteger(processing)} ${WORDS.accepted}, ${formatInteger(needs_attention)} need attention, ${formatInteger(unsent)} failed or not sent${inDoubt}.`,
  );
}

export type BulkUpload = ReturnType<typeof useBulkUpload>;

/** Opens uploads, checks new ones, and sends or retries their rows. */
export function useBulkUpload() {
  const [{ batch: openId }, change] = useAddressState({ batch: null }, ADDRESS);
  const [templateId, setTemplateId] = useState<string | null>(null);
  const upload = useListingsMutation(listingsMutations.uploadBatch, {
    fallback: "Upload failed",
    says: WORDS.checked,
  });
  const runs = {
    submit: useListingsMutation(listingsMutations.submitBatch, {
      key: ["listings", "submit-batch"],
      fallback: "Submit failed",
      onSuccess: (batch) => showBatchRunSummary(batch, WORDS.submitted),
    }),
    retry: useListingsMutation(listingsMutations.retryBatch, {
      key: ["listings", "retry-batch"],
      fallback: "Retry failed",
      onSuccess: (batch) => showBatchRunSummary(batch, "Retry finished"),
    }),
  };
  const clear = () => clearFailures(upload, runs.submit, runs.retry);

  function open(batch: string | null): void {
    clear();
    change({ batch });
  }

  function check(file: File): void {
    clear();
    fileText(file).then(
      (csv) =>
        upload.run(
          { csv, filename: file.name, template_id: templateId },
          { onSuccess: ({ id }) => open(id) },
        ),
      (error) => toastListingError(error, "Upload failed"),
    );
  }

  return {
    openId,
    open,
    templateId,
    chooseTemplate: (id: string) => setTemplateId(id || null),
    check,
    checking: upload.pending,
    uploadError: upload.error,
    send(way: keyof typeof runs) {
      clear();
      if (openId) runs[way].run(openId);
    },
    sending: (["submit", "retry"] as const).find((way) => runs[way].running.some((id) => id === openId)),
    runError: firstFailure(...Object.values(runs).filter(({ input }) => input === openId)),
  };
}
