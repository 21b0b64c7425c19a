import { useEffect, useReducer, useRef, useState } from "react";
import type { ListingSubmission, OfferPayload } from "#core/api/records/listings.ts";
import { useCutOffWork } from "#ui/form/cut-off-work.ts";
import { createPlaces } from "#ui/form/places.ts";
import { isSame } from "#ui/form/values.ts";
import { useIsShown } from "#ui/hooks/use-is-shown.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { tellOutcome } from "#ui/status/failure-toasts.ts";
import { listingsMutations, useListingsMutation } from "../data/mutations.ts";
import { readBuyBoxPrice } from "../data/queries.ts";
import { buildOfferPayload, type OfferDraft, type OfferErrors, validateOfferDraft } from "../offer-draft.ts";
import { normalizeAsin } from "../offer-terms.ts";
import { useLowPriceConfirm } from "../use-low-price-confirm.tsx";
import { type FieldName, nextForm, startForm } from "./form-state.ts";
import {
  answerMessage,
  checkMessage,
  isOfferAccepted,
  type Message,
  NEW_OFFER,
  nextStep,
  type OfferMode,
  type Step,
} from "./lifecycle.ts";

interface OfferStart {
  asin?: string;
  onAccepted?: (submission: ListingSubmission) => void;
}

export type OfferFlow = ReturnType<typeof useOfferDraft>;

const say = (message: Message | null) => message && tellOutcome("new-offer", ...message);

/** The form for a new offer, and the steps for saving, validating and submitting it. Each step sends one request. */
export function useOfferDraft({ asin, onAccepted }: OfferStart) {
  const [{ form, revealed }, edit] = useReducer(nextForm, asin, startForm);
  const [state, advance] = useReducer(nextStep, NEW_OFFER);
  const [places] = useState(createPlaces);
  const saveDraft = useListingsMutation(listingsMutations.saveDraft);
  const updateDraft = useListingsMutation(listingsMutations.updateDraft);
  const offer = useListingsMutation(listingsMutations.offer);
  const checkStatus = useListingsMutation(listingsMutations.checkStatus, { fallback: "Check failed" });

  const currency = useCurrency();
  const lowPrice = useLowPriceConfirm("Buy Box price", currency);

  const body = buildOfferPayload(form);
  const draftId = state.asin === body.asin ? state.draftId : null;
  const errors = validateOfferDraft(form);
  const shown: OfferErrors =
    revealed === "all"
      ? errors
      : Object.fromEntries(revealed.flatMap((name) => (errors[name] ? [[name, errors[name]]] : [])));
  const differsFrom = (other: OfferPayload | null) => other !== null && !isSame(body, other);
  const dirty = differsFrom(state.saved);
  useUnsavedChanges(dirty, "Offer draft");

  // Don't restore the form if a step was running. Sending it again could create a second offer.
  useCutOffWork(
    () => `new offer ${asin}`,
    () => (state.busy ? undefined : { form, state }),
    (left) => {
      edit({ type: "resumed", form: left.form });
      advance({ type: "resumed", state: left.state });
    },
  );

  // Stays true until the result of a step is rendered, so that another click can't use outdated state.
  const isBusy = useRef(false);
  useEffect(() => {
    isBusy.current = state.busy !== null;
  }, [state]);
  const isShown = useIsShown();

  function take(step: Step, work: () => Promise<unknown>): void {
    if (isBusy.current) return;
    isBusy.current = true;
    advance(step);
    void work()
      .catch((error) => advance({ type: "failed", error }))
      .finally(() => advance({ type: "ended" }));
  }

  function send(mode: OfferMode): Promise<ListingSubmission> {
    if (mode !== "draft") return offer.runAsync({ ...body, mode, draft_id: draftId });
    return draftId ? updateDraft.runAsync({ id: draftId, body }) : saveDraft.runAsync(body);
  }

  function run(mode: OfferMode): void {
    if (mode === "submit" && state.unknownId) return;
    if (Object.keys(errors).length > 0) {
      edit({ type: "revealed" });
      places.focusFirst(Object.keys(errors));
      return;
    }
    const readBuyBox = () => readBuyBoxPrice(form.asin, form.condition);
    if (mode === "submit") void lowPrice.confirm(form.price, readBuyBox, () => start(mode));
    else start(mode);
  }

  function start(mode: OfferMode): void {
    take({ type: "started", mode, asin: body.asin }, async () => {
      const answer = { mode, sub: await send(mode) };
      advance({ type: "answered", answer, sent: body });
      say(answerMessage(answer));
      if (isOfferAccepted(answer) && isShown()) onAccepted?.(answer.sub);
    });
  }

  function check(): void {
    const { unknownId } = state;
    if (!unknownId) return;
    take({ type: "checking" }, async () => {
      const sub = await checkStatus.runAsync(unknownId);
      advance({ type: "checked", sub });
      say(checkMessage(sub));
    });
  }

  return {
    ...state,
    busy: lowPrice.isReading ? "submit" : state.busy,
    draftId,
    form,
    places,
    /** Null until the ASIN is complete. */
    asin: normalizeAsin(form.asin),
    set: (patch: Partial<OfferDraft>) => edit({ type: "typed", patch }),
    /** Fills in values for an ASIN, if the form still contains that ASIN. Changing the ASIN clears them. */
    fill: (asin: string, patch: Partial<OfferDraft>) => edit({ type: "filled", asin, patch }),
    shown,
    reveal: (fields: FieldName[]) => edit({ type: "revealed", fields }),
    dirty,
    validationStale: differsFrom(state.validated),
    run,
    /** The confirmation dialog that `run` opens if the price is probably a typo. */
    question: lowPrice.dialog,
    check,
    checkStatus,
  };
}
