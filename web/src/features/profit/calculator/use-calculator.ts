import { useCallback, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { WhatIfScenario } from "#core/api/records/profit.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { CALCULATOR_DEFAULTS, type CalculatorFormValues } from "./form-values.ts";
import { toProfitRequest, toScenarioRequest } from "./requests.ts";
import { useAnswer } from "./use-answer.ts";

const TYPING_PAUSE_MS = 400;

/** How the form relates to the results on the page. */
export interface FormState {
  /** Whether nothing has been calculated yet. */
  idle: boolean;
  /** Whether a field is invalid. */
  invalid: boolean;
  /** Whether the sale price is empty. */
  unpriced: boolean;
  /** Whether there are changes that haven't been sent yet. */
  typing: boolean;
}

/** Sends the last valid inputs to the service when the user stops typing. */
export function useCalculator(scenarios: readonly WhatIfScenario[]) {
  const [current, setCurrent] = useState<CalculatorFormValues | null>(CALCULATOR_DEFAULTS);
  const [lastValid, setLastValid] = useState(CALCULATOR_DEFAULTS);
  const asked = useDebouncedValue(lastValid, TYPING_PAUSE_MS);

  const takeValues = useCallback((values: CalculatorFormValues | null) => {
    setCurrent(values);
    if (values) setLastValid(values);
  }, []);

  const hasPrice = asked.sale_price !== "";
  const profit = useAnswer("profit", hasPrice ? toProfitRequest(asked) : null, endpoints.calcProfit);
  const outcomes = useAnswer(
    "scenarios",
    hasPrice ? toScenarioRequest(asked, scenarios) : null,
    endpoints.calcScenarios,
  );
  const form: FormState = {
    idle: !hasPrice && !profit.last,
    invalid: current === null,
    unpriced: lastValid.sale_price === "",
    typing: lastValid !== asked,
  };
  return { takeValues, form, profit, outcomes };
}
