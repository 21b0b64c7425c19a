/*
 * Sends profit and scenario calculations as POST requests flagged `isFetch`. `products.ts` exports
 * functions with the same names and paths but without this flag, so check which module an import
 * uses.
 */
import { apiClient } from "../client.ts";
import type {
  CalculatorAnswer,
  ProfitCalcRequest,
  ScenarioCalcRequest,
  ScenarioRow,
} from "../records/profit.ts";

export const calcProfit = (input: ProfitCalcRequest, signal?: AbortSignal) =>
  apiClient.post<CalculatorAnswer>("/calculator/profit", { body: input, signal, isFetch: true });

export const calcScenarios = (input: ScenarioCalcRequest, signal?: AbortSignal) =>
  apiClient.post<ScenarioRow[]>("/calculator/scenarios", { body: input, signal, isFetch: true });
