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

export function startCalculator(product?: ProductAnalysis): void {
  const { generation, scenarios } = calculatorWork.get();
  calculatorWork.set({ generation: generation + 1, product, edits: {}, scenarios });
}
