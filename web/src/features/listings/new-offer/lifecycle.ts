import { detailOf } from "#core/api/api-error.ts";
import type { ListingSubmission, OfferPayload } from "#core/api/records/listings.ts";
import { isNotStored } from "../data/listing-errors.ts";
import { isAccepted } from "../parts/statuses.ts";
import { ANSWER_LOST } from "../parts/words.ts";

export type OfferMode = "draft" | "validate" | "submit";

interface OfferAnswer {
  mode: OfferMode;
  sub: ListingSubmission;
}

interface Lifecycle {
  busy: OfferMode | null;
  /** The submission that the next step updates, unless the ASIN has changed. */
  draftId: string | null;
  asin: string | null;
  /** The submission whose outcome is unknown. Only a status check can clear this. */
  unknownId: string | null;
  /** The SKU that the service reserved for this form. */
  ownSku: string | null;
  result: OfferAnswer | null;
  error: unknown;
  saved: OfferPayload | null;
  validated: OfferPayload | null;
}

export const NEW_OFFER: Lifecycle = {
  busy: null,
  draftId: null,
  asin: null,
  unknownId: null,
  ownSku: null,
  result: null,
  error: null,
  saved: null,
  validated: null,
};

export type Step =
  | { type: "started"; mode: OfferMode; asin: string }
  | { type: "checking" }
  | { type: "answered"; answer: OfferAnswer; sent: OfferPayload }
  | { type: "checked"; sub: ListingSubmission }
  | { type: "failed"; error: unknown }
  | { type: "resumed"; state: Lifecycle }
  | { type: "ended" };

export function nextStep(state: Lifecycle, step: Step): Lifecycle {
  switch (step.type) {
    case "started": {
      const draftId = step.asin === state.asin ? state.draftId : null;
      return { ...state, busy: step.mode, asin: step.asin, draftId, error: null, result: null };
    }
    case "checking":
      return { ...state, busy: "submit", error: null };
    case "answered": {
      const { mode, sub } = step.answer;
      return {
        ...state,
        result: step.answer,
        ownSku: sub.sku,
        draftId: ["processing", "completed", "unknown"].includes(sub.status) ? null : sub.id,
        unknownId: state.unknownId ?? (sub.status === "unknown" ? sub.id : null),
        saved: ["draft", "failed", "needs_attention"].includes(sub.status) ? step.sent : state.saved,
        validated: mode === "validate" ? step.sent : state.validated,
      };
    }
    case "checked": {
      const { sub } = step;
      return {
        ...state,
        result: { mode: "submit", sub },
        unknownId: sub.status === "unknown" ? sub.id : null,
        asin: sub.asin,
        draftId: sub.status === "failed" || sub.status === "draft" || isRejected(sub) ? sub.id : null,
      };
    }
    case "failed": {
      const { error } = step;
      // Someone has deleted the draft, so the next step creates a new one.
      if (isNotStored(error)) return { ...state, error, draftId: null, ownSku: null };
      const id = failedSubmissionId(error);
      if (!id) return { ...state, error };
      return detailOf(error).code === "outcome_unknown"
        ? { ...state, error, unknownId: state.unknownId ?? id }
        : { ...state, error, draftId: id };
    }
    case "resumed":
      return step.state;
    case "ended":
      return { ...state, busy: null };
  }
}

const isRejected = (sub: ListingSubmission) => sub.amazon_status === "INVALID";

function failedSubmissionId(error: unknown): string | null {
  const id = detailOf(error).submission_id;
  return typeof id === "string" ? id : null;
}

export const isOfferAccepted = (result: OfferAnswer | null): result is OfferAnswer & { mode: "submit" } =>
  result?.mode === "submit" && isAccepted(result.sub);

export type Message = [kind: "success" | "info" | "warning" | "error", text: string];

const NOT_ACCEPTED: Message = ["error", "Amazon didn't accept the offer. See the issues."];

export function answerMessage({ mode, sub }: OfferAnswer): Message {
  if (mode === "draft") return ["success", `Draft saved as ${sub.sku}. Zanquill sent nothing to Amazon.`];
  if (sub.status === "unknown") return ["warning", ANSWER_LOST];
  if (mode === "submit")
    return isAccepted(sub) ? ["success", `Amazon accepted ${sub.sku}. It's processing now.`] : NOT_ACCEPTED;
  return sub.preview_status === "VALID"
    ? ["success", "Amazon validated the offer. Nothing changed at Amazon."]
    : ["error", "Amazon found problems with this offer. Nothing changed at Amazon."];
}

export function checkMessage(sub: ListingSubmission): Message | null {
  if (sub.status === "unknown") return null;
  if (sub.status === "failed")
    return ["info", "Amazon has no such listing: the request wasn't applied. You can send it again."];
  return isRejected(sub) ? NOT_ACCEPTED : ["success", `Amazon has ${sub.sku}: nothing needs sending again.`];
}
