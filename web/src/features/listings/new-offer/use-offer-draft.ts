/*
 * Holds the state of a new offer and runs its steps: saving a draft, validating, submitting and
 * checking a submission. Two reducers split the work: one for what is in the form, the other for
 * how far the offer has come with the service. The payload and errors are derived from the form on
 * every render, and comparing that payload with earlier ones tells what is unsaved or no longer
 * validated. Steps go through `runExclusively`, so one must finish before the next starts.
 */
import { useEffect, useReducer, useRef, useState } from "react";
import type { ListingSubmission, OfferPayload } from "#core/api/records/listings.ts";
import { useDraftRecovery } from "#ui/form/draft-recovery.ts";
import { createFieldElements } from "#ui/form/field-elements.ts";
import { isSame } from "#ui/form/values.ts";
import { useIsMounted } from "#ui/hooks/use-is-mounted.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { showOutcomeToast } from "#ui/status/failure-toasts.ts";
import { listingsMutations, useListingsMutation } from "../data/mutations.ts";
import { fetchBuyBoxPrice } from "../data/queries.ts";
import {
  buildOfferPayload,
  emptyOfferDraft,
  type OfferDraft,
  type OfferErrors,
  validateOfferDraft,
} from "../offer-draft.ts";
import { normalizeAsin } from "../offer-terms.ts";
import { useLowPriceConfirm } from "../use-low-price-confirm.tsx";
import { createFormState, type FieldName, formReducer } from "./form-state.ts";
import {
  getCheckMessage,
  getResultMessage,
  INITIAL_STATE,
  isOfferAccepted,
  type Message,
  type OfferEvent,
  type OfferMode,
  offerReducer,
} from "./lifecycle.ts";

interface OfferDraftOptions {
  asin?: string;
  onAccepted?: (submission: ListingSubmission) => void;
}

export type OfferFlow = ReturnType<typeof useOfferDraft>;

const showMessage = (message: Message | null) => message && showOutcomeToast("new-offer", ...message);

/**
 * Limits the errors to fields already revealed, so untouched fields don't complain. Blocking a
 * step uses the full set instead.
 */
function pickErrors(errors: OfferErrors, fields: readonly FieldName[]): OfferErrors {
  const pickedErrors: OfferErrors = {};
  for (const name of fields) if (errors[name]) pickedErrors[name] = errors[name];
  return pickedErrors;
}

/** The form for a new offer, and the steps for saving, validating and submitting it. Each step sends one request. */
export function useOfferDraft({ asin, onAccepted }: OfferDraftOptions) {
  const [{ form, revealedFields, isTypeAutofilled }, dispatchForm] = useReducer(
    formReducer,
    asin,
    createFormState,
  );
  const [state, dispatchStep] = useReducer(offerReducer, INITIAL_STATE);
  const [fieldElements] = useState(createFieldElements);
  const saveDraft = useListingsMutation(listingsMutations.saveDraft);
  const updateDraft = useListingsMutation(listingsMutations.updateDraft);
  const offerMutation = useListingsMutation(listingsMutations.offer);
  const checkStatus = useListingsMutation(listingsMutations.checkStatus, { fallbackMessage: "Check failed" });

  const currency = useCurrency();
  const lowPriceConfirm = useLowPriceConfirm("Buy Box price", currency);

  const payload = buildOfferPayload(form);
  // A draft belongs to the ASIN it was saved for. After the ASIN is edited this is null, so saving
  // creates a new draft instead of overwriting the old one. Typing the first ASIN again brings the
  // id back.
  const draftId = state.asin === payload.asin ? state.draftId : null;
  const errors = validateOfferDraft(form);
  const visibleErrors = revealedFields === "all" ? errors : pickErrors(errors, revealedFields);
  // Null means that step hasn't happened yet, which counts as unchanged. A new offer is therefore
  // not dirty before its first save.
  const hasChangedSince = (earlierPayload: OfferPayload | null) =>
    earlierPayload !== null && !isSame(payload, earlierPayload);
  const isDirty = hasChangedSince(state.savedPayload);
  useUnsavedChanges(isDirty, "Offer draft");

  const busy = lowPriceConfirm.isReading ? "submit" : state.busy;
  // The baseline for edits is the last saved payload, or an empty draft for the initial ASIN if
  // nothing was saved.
  const originalPayload = state.savedPayload ?? buildOfferPayload(emptyOfferDraft(asin));
  // The user hasn't chosen a product type that was filled in automatically, so it doesn't count as an edit.
  const editedPayload = isTypeAutofilled
    ? { ...payload, product_type: originalPayload.product_type }
    : payload;
  // Unlike `isDirty`, this is also true for an offer that has never been saved.
  const hasUnsavedEdits = !isSame(editedPayload, originalPayload);
  // The guard is off while a step runs and once the offer is accepted, so `onAccepted` can leave
  // the page without a prompt.
  useLeaveGuard(hasUnsavedEdits && !busy && !isOfferAccepted(state.result), "this offer");

  // Don't restore the form if a step was running. Sending it again could create a second offer.
  useDraftRecovery(
    () => `new offer ${asin}`,
    () => (state.busy ? undefined : { form, state }),
    (restored) => {
      dispatchForm({ type: "resumed", form: restored.form });
      dispatchStep({ type: "resumed", state: restored.state });
    },
  );

  // Stays true until the result of a step is rendered, so that another click can't use outdated state.
  const isBusyRef = useRef(false);
  useEffect(() => {
    isBusyRef.current = state.busy !== null;
  }, [state]);
  const isMounted = useIsMounted();

  // The ref is set at once, whereas `state.busy` changes only with the next render, so a double
  // click in between sends one request. An exception anywhere in the action becomes a "failed"
  // event, and "ended" follows either way.
  function runExclusively(event: OfferEvent, action: () => Promise<unknown>): void {
    if (isBusyRef.current) return;
    isBusyRef.current = true;
    dispatchStep(event);
    void action()
      .catch((error) => dispatchStep({ type: "failed", error }))
      .finally(() => dispatchStep({ type: "ended" }));
  }

  // Only the "draft" mode chooses between updating and creating. Other modes pass `draft_id`
  // along, null if there is no draft for this ASIN.
  function sendOffer(mode: OfferMode): Promise<ListingSubmission> {
    if (mode !== "draft") return offerMutation.runAsync({ ...payload, mode, draft_id: draftId });
    return draftId ? updateDraft.runAsync({ id: draftId, body: payload }) : saveDraft.runAsync(payload);
  }

  // A submission with an unknown outcome blocks another submit, which could create a second offer,
  // but not the other modes. Errors stop every mode: all of them are revealed and focus moves to
  // the first field concerned. Only a submit goes through the price confirmation.
  function run(mode: OfferMode): void {
    if (mode === "submit" && state.unknownId) return;
    if (Object.keys(errors).length > 0) {
      dispatchForm({ type: "revealed" });
      fieldElements.focusFirst(Object.keys(errors));
      return;
    }
    const fetchReferencePrice = () => fetchBuyBoxPrice(form.asin, form.condition);
    if (mode === "submit")
      void lowPriceConfirm.confirm(form.price, fetchReferencePrice, () => startStep(mode));
    else startStep(mode);
  }

  // Uses the payload of the render in which `run` was called. The same object is recorded as
  // `sentPayload`, so edits made while the request is under way show up as changes afterwards.
  function startStep(mode: OfferMode): void {
    runExclusively({ type: "started", mode, asin: payload.asin }, async () => {
      const result = { mode, submission: await sendOffer(mode) };
      dispatchStep({ type: "answered", result, sentPayload: payload });
      showMessage(getResultMessage(result));
      if (isOfferAccepted(result) && isMounted()) onAccepted?.(result.submission);
    });
  }

  // Asks the service about a submission whose outcome is unknown, and does nothing without one. It
  // shares the busy lock with the other steps, so a check and a submit can't overlap.
  function check(): void {
    const { unknownId } = state;
    if (!unknownId) return;
    runExclusively({ type: "checking" }, async () => {
      const submission = await checkStatus.runAsync(unknownId);
      dispatchStep({ type: "checked", submission });
      showMessage(getCheckMessage(submission));
    });
  }

  return {
    ...state,
    busy,
    draftId,
    form,
    fieldElements,
    /** Null until the ASIN is complete. */
    asin: normalizeAsin(form.asin),
    set: (patch: Partial<OfferDraft>) => dispatchForm({ type: "typed", patch }),
    /** Fills in values for an ASIN, if the form still contains that ASIN. Changing the ASIN clears them. */
    fill: (asin: string, patch: Partial<OfferDraft>) => dispatchForm({ type: "filled", asin, patch }),
    visibleErrors,
    reveal: (fields: FieldName[]) => dispatchForm({ type: "revealed", fields }),
    dirty: isDirty,
    validationStale: hasChangedSince(state.validatedPayload),
    run,
    /** The confirmation dialog that `run` opens if the price is probably a typo. */
    confirmDialog: lowPriceConfirm.dialog,
    check,
    checkStatus,
  };
}
