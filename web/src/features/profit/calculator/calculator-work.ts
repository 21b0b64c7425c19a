import type { WhatIfScenario } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { createSeatStore } from "#core/session/seat-store.ts";
import type { CalculatorFormValues } from "./form-values.ts";

interface CalculatorWork {
  /** Rises with each form that begins anew. */
  generation: number;
  /** The product that the form was filled from. */
  product?: ProductAnalysis;
  /** What was typed over the values that the form began with. */
  edits: Partial<CalculatorFormValues>;
  scenarios: WhatIfScenario[];
}

/** There is nothing to save in the calculator, so what stands in it stays when the page is left. */
export const calculatorWork = createSeatStore<CalculatorWork>({ generation: 0, edits: {}, scenarios: [] });

/** A newer analysis of the same product leaves what was typed. */
export function startCalculator(product?: ProductAnalysis): void {
  const work = calculatorWork.get();
  const { generation, scenarios } = work;
  if (product && product.asin === work.product?.asin) calculatorWork.set({ ...work, product });
  else calculatorWork.set({ generation: generation + 1, product, edits: {}, scenarios });
}
