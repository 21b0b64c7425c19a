import { useRef, useState } from "react";
import { after, endpoints } from "#core/api/endpoints.ts";
import type { SellerImportPreview, SellerImportResult } from "#core/api/records/seller-tracking.ts";
import { useTypedWork } from "#ui/form/cut-off-work.ts";
import { isSame } from "#ui/form/values.ts";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { unlessRefused } from "../prefs/refused-prefs.ts";
import { useChangedPrefs } from "../prefs/use-changed-prefs.ts";
import { MOST_IMPORT_ENTRIES, splitImportTags } from "../seller-lists.ts";
import { useTrackedSellersByName } from "../use-tracked-sellers.ts";
import { type AlreadyTrackedRow, alreadyTrackedRows, trackingResultText } from "./import-outcome.ts";
import {
  joinPreviews,
  needsAttention,
  type Review,
  type ReviewRow,
  textOf,
  withEdits,
} from "./review-rows.ts";

export interface ImportOutcome {
  result: SellerImportResult;
  already: AlreadyTrackedRow[];
  updated: boolean;
}

interface ImportInputs {
  text: string;
  file?: File;
  tags: string;
  updatesExisting: boolean;
}

const NO_INPUTS: ImportInputs = { text: "", tags: "", updatesExisting: false };

/**
 * Manages the three steps of an import: the list, its review and the result. `onResumed` is called if an unfinished
 * list is restored after the user signs in again.
 */
export function useSellerImport(isOpen: boolean, onResumed: () => void) {
  const [inputs, setInputs] = useState(NO_INPUTS);
  const prefs = useChangedPrefs("imported sellers");
  const [review, setReview] = useState<Review>();
  const [outcome, setOutcome] = useState<ImportOutcome>();
  const tracked = useTrackedSellersByName(isOpen && review !== undefined).data;
  const trackedNow = useLatestCallback(() => tracked);

  const hasWork = outcome === undefined && (review !== undefined || !isSame(inputs, NO_INPUTS));
  useTypedWork("your list of sellers", hasWork ? { inputs, review } : undefined, (left) => {
    setInputs(left.inputs);
    setReview(left.review);
    onResumed();
  });

  const rows = review?.rows ?? [];
  const { updatesExisting } = inputs;
  const toImport = rows.filter(
    ({ status }) => status === "ready" || (updatesExisting && status === "already_tracked"),
  );

  // This number increases after "Back" or a reset, so that responses for an earlier list are ignored.
  const round = useRef(0);
  function inThisRound<Answer>(take: (answer: Answer) => void) {
    const asked = round.current;
    return { onSuccess: (answer: Answer) => asked === round.current && take(answer) };
  }
  function back() {
    round.current++;
    setReview(undefined);
  }

  const preview = useWrite({
    async send({ text, file }: ImportInputs) {
      const answers: SellerImportPreview[] = [];
      if (text.trim()) answers.push(await endpoints.importPreviewText(text));
      if (file) answers.push(await endpoints.importPreviewFile(file));
      return joinPreviews(answers);
    },
    fails: "Couldn't read the list",
  });

  const check = useWrite({
    async send(sent: ReviewRow[]) {
      const answers: SellerImportPreview[] = [];
      for (let start = 0; start < sent.length; start += MOST_IMPORT_ENTRIES) {
        const part = sent.slice(start, start + MOST_IMPORT_ENTRIES);
        answers.push(await endpoints.importPreviewText(textOf(part)));
      }
      return withEdits(joinPreviews(answers), sent);
    },
    fails: "Couldn't check the rows",
  });

  const importing = useWrite({
    async send(): Promise<ImportOutcome> {
      const result = await endpoints.importSellers({
        rows: toImport.map(({ input, name, tags, notes }) => ({
          input,
          name: name ?? null,
          tags: tags ?? [],
          notes: notes ?? null,
        })),
        known_asin: false,
        storefront: true,
        tags: splitImportTags(inputs.tags),
        prefs: prefs.changed.size > 0 ? prefs.touched : null,
        update_existing: updatesExisting,
      });
      return { result, already: alreadyTrackedRows(rows, result, trackedNow()), updated: updatesExisting };
    },
    refreshes: after.trackedSeller,
    says: ({ result, already, updated }) => trackingResultText(result.created, already.length, updated),
    fails: unlessRefused("Import failed"),
  });

  const changeRows = (change: (rows: ReviewRow[]) => ReviewRow[]) =>
    setReview((now) => now && { ...now, rows: change(now.rows) });

  return {
    inputs,
    change: (changes: Partial<ImportInputs>) => setInputs((now) => ({ ...now, ...changes })),
    prefs,
    review,
    outcome,
    failure: importing.error,
    toImport: toImport.length,

    isReading: preview.pending,
    readList: () => preview.run(inputs, inThisRound(setReview)),
    isChecking: check.pending,
    checkCorrections: () => check.run(rows, inThisRound(setReview)),
    isImporting: importing.pending,
    importRows: () => importing.run(undefined, inThisRound(setOutcome)),

    editRow: useLatestCallback((key: number, changes: Partial<ReviewRow>) =>
      changeRows((all) => all.map((row) => (row.key === key ? { ...row, ...changes } : row))),
    ),
    dropRow: useLatestCallback((key: number) => changeRows((all) => all.filter((row) => row.key !== key))),
    dropUnfit: () => changeRows((all) => all.filter((row) => !needsAttention(row))),
    back,
    reset() {
      back();
      setInputs(NO_INPUTS);
      setOutcome(undefined);
      prefs.reset();
    },
  };
}

export type SellerImport = ReturnType<typeof useSellerImport>;
