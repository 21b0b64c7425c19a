import type { WhatIfScenario } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { createSeatStore } from "#core/session/seat-store.ts";
import type { CalculatorFormValues } from "./form-values.ts";

interface CalculatorWork {
  /** Changes whenever the form is reset. */
  generation: number;
  /** The product that the form was filled from. */
  product?: ProductAnalysis;
  /** The user's changes to the initial values. */
  edits: Partial<CalculatorFormValues>;
  scenarios: WhatIfScenario[];
}

/** Keeps the user's inputs while they visit other pages, because the calculator has no Save button. */
export const calculatorWork = createSeatStore<CalculatorWork>({ generation: 0, edits: {}, scenarios: [] });

/**
 * Fills the form from `product`, or resets the form if there is none. Only keeps the user's changes if this is a newer
 * analysis of the same product.
 */
export function startCalculator(product?: ProductAnalysis): void {
  const work = calculatorWork.get();
  const { generation, scenarios } = work;
  if (product && product.asin === work.product?.asin) calculatorWork.set({ ...work, product });
  else calculatorWork.set({ generation: generation + 1, product, edits: {}, scenarios });
}
