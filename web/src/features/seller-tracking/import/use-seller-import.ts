/*
 * Runs a bulk seller import from raw input to reviewed rows to a stored outcome. Each step feeds
 * the next: `readList` turns the inputs into a review, `checkCorrections` replaces that review
 * with a freshly checked one, and `importRows` sends the qualifying rows and stores the outcome.
 * The request hooks only talk to the API and shape its answers, while `useSellerImport` owns the
 * state and decides whether an answer may still change it. An unfinished list is also handed to
 * the draft guard, which can put the inputs and the review back.
 */
import { useRef, useState } from "react";
import { affectedBy, endpoints } from "#core/api/endpoints.ts";
import type {
  SellerImportPreview,
  SellerImportResult,
  TrackedSeller,
} from "#core/api/records/seller-tracking.ts";
import { useDraftGuard } from "#ui/form/draft-recovery.ts";
import { isSame } from "#ui/form/values.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { createErrorMessage } from "../prefs/pref-errors.ts";
import { useChangedPrefs } from "../prefs/use-changed-prefs.ts";
import { MAX_IMPORT_ENTRIES, splitImportTags } from "../seller-lists.ts";
import { useTrackedSellersByName } from "../use-tracked-sellers.ts";
import { type AlreadyTrackedRow, alreadyTrackedRows, trackingResultText } from "./import-outcome.ts";
import {
  type ImportReview,
  mergePreviews,
  needsAttention,
  type ReviewRow,
  restoreEdits,
  toImportText,
} from "./review-rows.ts";

export interface ImportOutcome {
  result: SellerImportResult;
  alreadyTracked: AlreadyTrackedRow[];
  isUpdated: boolean;
}

interface ImportInputs {
  text: string;
  file?: File;
  tags: string;
  updatesExisting: boolean;
}

/**
 * Serves both as the starting state and as the baseline that tells whether the user has entered
 * anything.
 */
const NO_INPUTS: ImportInputs = { text: "", tags: "", updatesExisting: false };

const usePreviewRequest = () =>
  useWrite({
    // Pasted text and a file can be given together: each gets its own preview request, one after
    // the other, and the previews are merged. Blank text is skipped, so whitespace alone sends
    // nothing.
    async send({ text, file }: ImportInputs) {
      const previews: SellerImportPreview[] = [];
      if (text.trim()) previews.push(await endpoints.importPreviewText(text));
      if (file) previews.push(await endpoints.importPreviewFile(file));
      return mergePreviews(previews);
    },
    errorMessage: "Couldn't read the list",
  });

const useRecheckRequest = () =>
  useWrite({
    async send(rows: ReviewRow[]) {
      const previews: SellerImportPreview[] = [];
      // Rows go out in batches of at most `MAX_IMPORT_ENTRIES`. If that limit were 100, 250 rows
      // would be sent as 100, 100 and 50. A failing batch rejects the whole recheck, so a partly
      // checked list never replaces the review.
      for (let start = 0; start < rows.length; start += MAX_IMPORT_ENTRIES) {
        const batch = rows.slice(start, start + MAX_IMPORT_ENTRIES);
        previews.push(await endpoints.importPreviewText(toImportText(batch)));
      }
      return restoreEdits(mergePreviews(previews), rows);
    },
    errorMessage: "Couldn't check the rows",
  });

interface ImportRequestOptions {
  rows: ReviewRow[];
  rowsToImport: ReviewRow[];
  inputs: ImportInputs;
  prefs: ReturnType<typeof useChangedPrefs>;
  /**
   * A function rather than a list, because it is called after the response arrives, when the
   * tracked sellers may have loaded or changed since the import began.
   */
  getTrackedSellers(): TrackedSeller[] | undefined;
}

const useImportRequest = ({ rows, rowsToImport, inputs, prefs, getTrackedSellers }: ImportRequestOptions) =>
  useWrite({
    async send(): Promise<ImportOutcome> {
      // Sends only the qualifying rows, with a missing name or note as null and missing tags as an
      // empty list. The preferences are null unless at least one was changed.
      const result = await endpoints.importSellers({
        rows: rowsToImport.map(({ input, name, tags, notes }) => ({
          input,
          name: name ?? null,
          tags: tags ?? [],
          notes: notes ?? null,
        })),
        known_asin: false,
        storefront: true,
        tags: splitImportTags(inputs.tags),
        prefs: prefs.changedKeys.size > 0 ? prefs.edits : null,
        update_existing: inputs.updatesExisting,
      });
      // The already tracked sellers are worked out from all reviewed rows, not just those sent.
      // `isUpdated` records the option this request used, so the success message can't disagree
      // with it.
      return {
        result,
        alreadyTracked: alreadyTrackedRows(rows, result, getTrackedSellers()),
        isUpdated: inputs.updatesExisting,
      };
    },
    invalidates: affectedBy.trackedSeller,
    successMessage: ({ result, alreadyTracked, isUpdated }) =>
      trackingResultText(result.created, alreadyTracked.length, isUpdated),
    errorMessage: createErrorMessage("Import failed"),
  });

/**
 * Manages the three steps of an import: the list, its review and the result. `onRestored` is called if an unfinished
 * list is restored after the user signs in again.
 */
export function useSellerImport(isOpen: boolean, onRestored: () => void) {
  const [inputs, setInputs] = useState(NO_INPUTS);
  const prefs = useChangedPrefs("imported sellers");
  const [review, setReview] = useState<ImportReview>();
  const [outcome, setOutcome] = useState<ImportOutcome>();
  // Loaded only once there is a review in an open import, as nothing before that step needs the
  // list.
  const trackedSellers = useTrackedSellersByName({ enabled: isOpen && review !== undefined }).data;
  const getTrackedSellers = useLatestCallback(() => trackedSellers);

  // A review counts as a draft even if the inputs are untouched. Once there is an outcome, nothing
  // is left to recover.
  const hasDraft = outcome === undefined && (review !== undefined || !isSame(inputs, NO_INPUTS));
  useDraftGuard("your list of sellers", hasDraft ? { inputs, review } : undefined, (draft) => {
    setInputs(draft.inputs);
    setReview(draft.review);
    onRestored();
  });

  const rows = review?.rows ?? [];
  const { updatesExisting } = inputs;
  // With one ready row, one already tracked row and one in another status, this gives 1 row, or 2
  // if existing sellers are to be updated.
  const rowsToImport = rows.filter(
    ({ status }) => status === "ready" || (updatesExisting && status === "already_tracked"),
  );

  // This number increases after "Back" or a reset, so that responses for an earlier list are ignored.
  const listVersion = useRef(0);
  // The version is captured when the request starts. If it starts at 0 and `goBack` raises the
  // version to 1, the response compares 0 with 1 and is dropped. The request itself isn't
  // cancelled.
  function onSuccessIfCurrent<Data>(callback: (data: Data) => void) {
    const startVersion = listVersion.current;
    return { onSuccess: (data: Data) => startVersion === listVersion.current && callback(data) };
  }
  // Keeps the inputs, so the user can adjust the list and read it again.
  function goBack() {
    listVersion.current++;
    setReview(undefined);
  }

  const previewRequest = usePreviewRequest();
  const recheckRequest = useRecheckRequest();
  const importRequest = useImportRequest({ rows, rowsToImport, inputs, prefs, getTrackedSellers });

  // Without a review this leaves the state undefined, so an edit that arrives late can't bring a
  // discarded review back.
  const updateRows = (update: (rows: ReviewRow[]) => ReviewRow[]) =>
    setReview((current) => current && { ...current, rows: update(current.rows) });

  return {
    inputs,
    changeInputs: (changes: Partial<ImportInputs>) => setInputs((current) => ({ ...current, ...changes })),
    prefs,
    review,
    outcome,
    error: importRequest.error,
    importCount: rowsToImport.length,

    isReading: previewRequest.pending,
    readList: () => previewRequest.run(inputs, onSuccessIfCurrent(setReview)),
    isChecking: recheckRequest.pending,
    checkCorrections: () => recheckRequest.run(rows, onSuccessIfCurrent(setReview)),
    isImporting: importRequest.pending,
    importRows: () => importRequest.run(undefined, onSuccessIfCurrent(setOutcome)),

    editRow: useLatestCallback((key: number, changes: Partial<ReviewRow>) =>
      updateRows((all) => all.map((row) => (row.key === key ? { ...row, ...changes } : row))),
    ),
    dropRow: useLatestCallback((key: number) => updateRows((all) => all.filter((row) => row.key !== key))),
    dropProblemRows: () => updateRows((all) => all.filter((row) => !needsAttention(row))),
    goBack,
    // Going back also raises the list version, so a response still under way can't refill the
    // state cleared here.
    reset() {
      goBack();
      setInputs(NO_INPUTS);
      setOutcome(undefined);
      prefs.reset();
    },
  };
}

export type SellerImport = ReturnType<typeof useSellerImport>;
