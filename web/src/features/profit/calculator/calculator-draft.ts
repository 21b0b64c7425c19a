import type { WhatIfScenario } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { createWorkspaceStore } from "#core/session/workspace-store.ts";
import type { CalculatorFormValues } from "./form-values.ts";

interface CalculatorDraft {
  /** Changes whenever the form is reset. */
  generation: number;
  /** The product that the form was filled from. */
  product?: ProductAnalysis;
  /** The user's changes to the initial values. */
  edits: Partial<CalculatorFormValues>;
  scenarios: WhatIfScenario[];
}

/** Keeps the user's inputs while they visit other pages, because the calculator has no Save button. */
export const calculatorDraft = createWorkspaceStore<CalculatorDraft>({
  generation: 0,
  edits: {},
  scenarios: [],
});

/**
 * Fills the form from `product`, or resets the form if there is none. Only keeps the user's changes if this is a newer
 * analysis of the same product.
 */
export function startCalculator(product?: ProductAnalysis): void {
  const draft = calculatorDraft.get();
  const { generation, scenarios } = draft;
  if (product && product.asin === draft.product?.asin) calculatorDraft.set({ ...draft, product });
  else calculatorDraft.set({ generation: generation + 1, product, edits: {}, scenarios });
}
