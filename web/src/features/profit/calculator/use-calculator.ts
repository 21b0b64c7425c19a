import { useCallback, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { WhatIfScenario } from "#core/api/records/profit.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { CALCULATOR_DEFAULTS, type CalculatorFormValues } from "./form-values.ts";
import { toProfitRequest, toScenarioRequest } from "./requests.ts";
import { useAnswer } from "./use-answer.ts";

const TYPING_PAUSE_MS = 400;

/** How the answers on display stand to what is in the form. */
export interface FormState {
  /** Nothing has been asked yet. */
  idle: boolean;
  /** A field is invalid. */
  invalid: boolean;
  /** There is no sale price, or none any more. */
  unpriced: boolean;
  /** What was typed last hasn't been asked yet. */
  typing: boolean;
}

/** Asks the service once typing pauses, always with the last valid inputs. */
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
