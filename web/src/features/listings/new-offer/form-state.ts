import { emptyOfferDraft, type OfferDraft } from "../offer-draft.ts";
import { normalizeAsin } from "../offer-terms.ts";

export type FieldName = keyof OfferDraft;

export interface FormState {
  form: OfferDraft;
  /** The fields whose errors are shown. */
  revealedFields: readonly FieldName[] | "all";
  /** The last complete ASIN. Values that were filled in automatically belong to it. */
  asin: string | null;
  isTypeAutofilled: boolean;
}

export type OfferFormEvent =
  | { type: "typed"; patch: Partial<OfferDraft> }
  /** Fills in what Amazon or the catalog has for this ASIN. */
  | { type: "filled"; patch: Partial<OfferDraft>; asin: string }
  | { type: "resumed"; form: OfferDraft }
  | { type: "revealed"; fields?: readonly FieldName[] };

export const createFormState = (asin?: string): FormState => ({
  form: emptyOfferDraft(asin),
  revealedFields: [],
  asin: normalizeAsin(asin),
  isTypeAutofilled: false,
});

const MANUAL_PRICE = { price_source: "manual", price_observed_at: null } as const;

export function formReducer(state: FormState, event: OfferFormEvent): FormState {
  if (event.type === "revealed") {
    const { revealedFields } = state;
    return {
      ...state,
      revealedFields: event.fields && revealedFields !== "all" ? [...revealedFields, ...event.fields] : "all",
    };
  }
  if (event.type === "resumed") return { ...createFormState(event.form.asin), form: event.form };
  const { patch } = event;
  const isAutofill = event.type === "filled";
  if (isAutofill && event.asin !== normalizeAsin(state.form.asin)) return state;

  const form = { ...state.form, ...patch, ...(!isAutofill && "price" in patch && MANUAL_PRICE) };
  const isTypeAutofilled = "product_type" in patch ? isAutofill : state.isTypeAutofilled;
  const asin = normalizeAsin(form.asin) ?? state.asin;
  if (asin === state.asin) return { ...state, form, isTypeAutofilled };

  // Clear what was filled in automatically for the previous ASIN.
  if (form.price_source !== "manual") Object.assign(form, MANUAL_PRICE, { price: "" });
  if (isTypeAutofilled) form.product_type = "";
  return { ...state, form, asin, isTypeAutofilled: false };
}
