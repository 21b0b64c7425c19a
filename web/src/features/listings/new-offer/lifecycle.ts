/*
 * Keeps the state of sending one new offer and words its outcome. `offerReducer` takes `started`
 * or `checking` first, then `answered`, `checked` or `failed`, and finally `ended`; the outcome
 * events leave `busy` set, so `ended` has to follow them. `draftId` and `unknownId` link the
 * steps, naming the submission to update and the one whose fate is open. `getResultMessage` and
 * `getCheckMessage` turn the returned submission into text.
 */
import { getErrorDetail } from "#core/api/api-error.ts";
import type { ListingSubmission, OfferPayload } from "#core/api/records/listings.ts";
import { isNotFoundError } from "../data/listing-errors.ts";
import { RESPONSE_LOST_MESSAGE } from "../parts/format.ts";
import { isAccepted } from "../parts/statuses.ts";

export type OfferMode = "draft" | "validate" | "submit";

interface OfferAnswer {
  mode: OfferMode;
  submission: ListingSubmission;
}

interface Lifecycle {
  /** The step that is running. */
  busy: OfferMode | null;
  /** The submission that the next step updates, unless the ASIN has changed. */
  draftId: string | null;
  /**
   * The ASIN that `draftId` goes with; `started` compares the new ASIN with it.
   */
  asin: string | null;
  /** The submission whose outcome is unknown. Only a status check can clear this. */
  unknownId: string | null;
  /** The SKU that the service reserved for this form. */
  reservedSku: string | null;
  result: OfferAnswer | null;
  error: unknown;
  /**
   * Replaced by an answer with status `draft`, `failed` or `needs_attention`; other answers leave
   * it as it was.
   */
  savedPayload: OfferPayload | null;
  /**
   * Replaced by each answer to a validation, whether or not Amazon found problems.
   */
  validatedPayload: OfferPayload | null;
}

export const INITIAL_STATE: Lifecycle = {
  busy: null,
  draftId: null,
  asin: null,
  unknownId: null,
  reservedSku: null,
  result: null,
  error: null,
  savedPayload: null,
  validatedPayload: null,
};

export type OfferEvent =
  | { type: "started"; mode: OfferMode; asin: string }
  | { type: "checking" }
  | { type: "answered"; result: OfferAnswer; sentPayload: OfferPayload }
  | { type: "checked"; submission: ListingSubmission }
  | { type: "failed"; error: unknown }
  | { type: "resumed"; state: Lifecycle }
  | { type: "ended" };

export function offerReducer(state: Lifecycle, event: OfferEvent): Lifecycle {
  switch (event.type) {
    case "started": {
      // For another ASIN the old id is dropped, so that the step doesn't overwrite the submission
      // of a different product.
      const draftId = event.asin === state.asin ? state.draftId : null;
      return { ...state, busy: event.mode, asin: event.asin, draftId, error: null, result: null };
    }
    case "checking":
      // `OfferMode` has no value for a status check, so it runs as `submit`. Unlike `started`, it
      // keeps the previous `result`.
      return { ...state, busy: "submit", error: null };
    case "answered": {
      const { mode, submission } = event.result;
      // In these statuses the request has reached Amazon or may have, so its id must not stay as
      // the draft to update.
      const isWithAmazon = ["processing", "completed", "unknown"].includes(submission.status);
      // An `unknownId` that is already set survives the answer: if it is "a" and submission "b"
      // comes back as `completed`, it stays "a".
      return {
        ...state,
        result: event.result,
        reservedSku: submission.sku,
        draftId: isWithAmazon ? null : submission.id,
        unknownId: state.unknownId ?? (submission.status === "unknown" ? submission.id : null),
        savedPayload: ["draft", "failed", "needs_attention"].includes(submission.status)
          ? event.sentPayload
          : state.savedPayload,
        validatedPayload: mode === "validate" ? event.sentPayload : state.validatedPayload,
      };
    }
    case "checked": {
      const { submission } = event;
      // The submission becomes the draft again if it failed, is still a draft or was answered with
      // `INVALID`, so that the next step updates it. `mode` is "submit" so that `isOfferAccepted`
      // can apply to a checked submission.
      return {
        ...state,
        result: { mode: "submit", submission },
        unknownId: submission.status === "unknown" ? submission.id : null,
        asin: submission.asin,
        draftId:
          submission.status === "failed" || submission.status === "draft" || isRejected(submission)
            ? submission.id
            : null,
      };
    }
    case "failed": {
      const { error } = event;
      // Someone has deleted the draft, so the next step creates a new one.
      if (isNotFoundError(error)) return { ...state, error, draftId: null, reservedSku: null };
      const id = failedSubmissionId(error);
      // Without a submission id the error can't be tied to a submission, so both ids stay as they
      // are.
      if (!id) return { ...state, error };
      // With `outcome_unknown` the request may have taken effect, so the id is kept for a status
      // check and not offered as a draft. With other codes the next step updates that submission.
      return getErrorDetail(error).code === "outcome_unknown"
        ? { ...state, error, unknownId: state.unknownId ?? id }
        : { ...state, error, draftId: id };
    }
    case "resumed":
      return event.state;
    case "ended":
      return { ...state, busy: null };
  }
}

const isRejected = (submission: ListingSubmission) => submission.amazon_status === "INVALID";

function failedSubmissionId(error: unknown): string | null {
  // The value is checked at run time, and anything but a string counts as no id.
  const id = getErrorDetail(error).submission_id;
  return typeof id === "string" ? id : null;
}

export const isOfferAccepted = (result: OfferAnswer | null): result is OfferAnswer & { mode: "submit" } =>
  result?.mode === "submit" && isAccepted(result.submission);

export type Message = [kind: "success" | "info" | "warning" | "error", text: string];

const NOT_ACCEPTED_MESSAGE: Message = ["error", "Amazon didn't accept the offer. See the issues."];

export function getResultMessage({ mode, submission }: OfferAnswer): Message {
  if (mode === "draft")
    return ["success", `Draft saved as ${submission.sku}. Zanquill sent nothing to Amazon.`];
  // Comes before the tests for acceptance and validation, which would report an unanswered request
  // as refused or faulty.
  if (submission.status === "unknown") return ["warning", RESPONSE_LOST_MESSAGE];
  if (mode === "submit")
    return isAccepted(submission)
      ? ["success", `Amazon accepted ${submission.sku}. It's processing now.`]
      : NOT_ACCEPTED_MESSAGE;
  return submission.preview_status === "VALID"
    ? ["success", "Amazon validated the offer. Nothing changed at Amazon."]
    : ["error", "Amazon found problems with this offer. Nothing changed at Amazon."];
}

export function getCheckMessage(submission: ListingSubmission): Message | null {
  // `null` means that the check settled nothing, so there is no outcome to announce.
  if (submission.status === "unknown") return null;
  if (submission.status === "failed")
    return ["info", "Amazon has no such listing: the request wasn't applied. You can send it again."];
  return isRejected(submission)
    ? NOT_ACCEPTED_MESSAGE
    : ["success", `Amazon has ${submission.sku}: nothing needs sending again.`];
}
