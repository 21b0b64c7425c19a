import { emptyOfferDraft, type OfferDraft } from "../offer-draft.ts";
import { normalizeAsin } from "../offer-terms.ts";

export type FieldName = keyof OfferDraft;

export interface FormState {
  form: OfferDraft;
  /** The fields whose errors are shown. */
  revealed: readonly FieldName[] | "all";
  /** The last complete ASIN. Values that were filled in automatically belong to it. */
  asin: string | null;
  isTypeFilledIn: boolean;
}

export type FormEvent =
  | { type: "typed"; patch: Partial<OfferDraft> }
  /** Fills in what Amazon or the catalog has for this ASIN. */
  | { type: "filled"; patch: Partial<OfferDraft>; asin: string }
  | { type: "resumed"; form: OfferDraft }
  | { type: "revealed"; fields?: readonly FieldName[] };

export const startForm = (asin?: string): FormState => ({
  form: emptyOfferDraft(asin),
  revealed: [],
  asin: normalizeAsin(asin),
  isTypeFilledIn: false,
});

const TYPED_PRICE = { price_source: "manual", price_observed_at: null } as const;

export function nextForm(state: FormState, event: FormEvent): FormState {
  if (event.type === "revealed") {
    const { revealed } = state;
    return {
      ...state,
      revealed: event.fields && revealed !== "all" ? [...revealed, ...event.fields] : "all",
    };
  }
  if (event.type === "resumed") return { ...startForm(event.form.asin), form: event.form };
  const { patch } = event;
  const isFilled = event.type === "filled";
  if (isFilled && event.asin !== normalizeAsin(state.form.asin)) return state;

  const form = { ...state.form, ...patch, ...(!isFilled && "price" in patch && TYPED_PRICE) };
  const isTypeFilledIn = "product_type" in patch ? isFilled : state.isTypeFilledIn;
  const asin = normalizeAsin(form.asin) ?? state.asin;
  if (asin === state.asin) return { ...state, form, isTypeFilledIn };

  if (form.price_source !== "manual") Object.assign(form, TYPED_PRICE, { price: "" });
  if (isTypeFilledIn) form.product_type = "";
  return { ...state, form, asin, isTypeFilledIn: false };
}
