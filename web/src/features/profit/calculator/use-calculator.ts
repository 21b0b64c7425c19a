import { useCallback, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { WhatIfScenario } from "#core/api/records/profit.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { CALCULATOR_DEFAULTS, type CalculatorFormValues } from "./form-values.ts";
import { toProfitRequest, toScenarioRequest } from "./requests.ts";
import { useCalculation } from "./use-calculation.ts";

const TYPING_PAUSE_MS = 400;

/** How the form relates to the results on the page. */
export interface FormState {
  /** Whether nothing has been calculated yet. */
  isIdle: boolean;
  /** Whether a field is invalid. */
  isInvalid: boolean;
  /** Whether the sale price is empty. */
  isPriceMissing: boolean;
  /** Whether there are changes that haven't been sent yet. */
  isTyping: boolean;
}

/** Sends the last valid inputs to the service when the user stops typing. */
export function useCalculator(scenarios: readonly WhatIfScenario[]) {
  const [currentValues, setCurrentValues] = useState<CalculatorFormValues | null>(CALCULATOR_DEFAULTS);
  const [lastValidValues, setLastValidValues] = useState(CALCULATOR_DEFAULTS);
  const debouncedValues = useDebouncedValue(lastValidValues, TYPING_PAUSE_MS);

  const handleValidChange = useCallback((values: CalculatorFormValues | null) => {
    setCurrentValues(values);
    if (values) setLastValidValues(values);
  }, []);

  const hasPrice = debouncedValues.sale_price !== "";
  const profitCalculation = useCalculation(
    "profit",
    hasPrice ? toProfitRequest(debouncedValues) : null,
    endpoints.calcProfit,
  );
  const scenarioCalculation = useCalculation(
    "scenarios",
    hasPrice ? toScenarioRequest(debouncedValues, scenarios) : null,
    endpoints.calcScenarios,
  );
  const form: FormState = {
    isIdle: !hasPrice && !profitCalculation.lastResponse,
    isInvalid: currentValues === null,
    isPriceMissing: lastValidValues.sale_price === "",
    isTyping: lastValidValues !== debouncedValues,
  };
  return { handleValidChange, form, profitCalculation, scenarioCalculation };
}
