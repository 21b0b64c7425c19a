/*
 * Covers work on a single product, such as analysis, fees, history, notes and eligibility,
 * together with the product search and the profit calculator. Search and eligibility come in
 * pairs, where a GET reads the stored answer and a POST asks for a new one. Several functions
 * accept an `AbortSignal`, so a caller can cancel a request whose input has since changed.
 */
import { apiClient } from "../client.ts";
import type {
  CalculatorAnswer,
  ProfitCalcRequest,
  ScenarioCalcRequest,
  ScenarioRow,
} from "../records/calculator.ts";
import type {
  AnalyzeInput,
  EligibilityCheckResult,
  NewProductNote,
  PastEligibilityCheck,
  ProductAnalysis,
  ProductAssistantAnswer,
  ProductAssistantQuestion,
  ProductHistory,
  ProductIdType,
  ProductNote,
  ProductSearchResult,
  RegatingSummary,
  RepriceQuery,
} from "../records/products.ts";
import { path } from "./path.ts";

export const calcProfit = (input: ProfitCalcRequest, signal?: AbortSignal) =>
  apiClient.post<CalculatorAnswer>("/calculator/profit", { body: input, signal });

export const calcScenarios = (input: ScenarioCalcRequest, signal?: AbortSignal) =>
  apiClient.post<ScenarioRow[]>("/calculator/scenarios", { body: input, signal });

/** The stored result of a search; one never made is "not run". */
export const searchProducts = (q: string, idType: ProductIdType = "AUTO", signal?: AbortSignal) =>
  apiClient.get<ProductSearchResult>("/products/search", { query: { q, id_type: idType }, signal });

/**
 * Makes the search whose result `searchProducts` reads. Use the same `idType` in both, as it is
 * sent with each request.
 */
export const runSearch = (q: string, idType: ProductIdType = "AUTO") =>
  apiClient.post<ProductSearchResult>("/products/search", { body: { q, id_type: idType } });

export const analyze = (asin: string, input: AnalyzeInput = {}) =>
  apiClient.post<ProductAnalysis>(path`/products/${asin}/analyze`, { body: input });

/**
 * Reads the analysis with GET and sends the repricing values in the query. `refee` sends the same
 * values in a POST body to `/fees`.
 */
export const product = (asin: string, query: RepriceQuery = {}, signal?: AbortSignal) =>
  apiClient.get<ProductAnalysis>(path`/products/${asin}`, { query, signal });

export const refee = (asin: string, input: RepriceQuery = {}, signal?: AbortSignal) =>
  apiClient.post<ProductAnalysis>(path`/products/${asin}/fees`, { body: input, signal });

export const history = (asin: string, days: number) =>
  apiClient.get<ProductHistory>(path`/products/${asin}/history`, { query: { days } });

export const compare = (input: object) => apiClient.post("/products/compare", { body: input });

export const finder = (filters: object) => apiClient.post("/products/finder", { body: filters });

export const notes = (asin: string) => apiClient.get<ProductNote[]>(path`/products/${asin}/notes`);

export const addNote = (asin: string, note: NewProductNote) =>
  apiClient.post(path`/products/${asin}/notes`, { body: note });

/**
 * `path` takes its first parameter as the record ID, so the client sees the ASIN as the record and
 * not the note.
 */
export const deleteNote = (asin: string, noteId: string) =>
  apiClient.delete(path`/products/${asin}/notes/${noteId}`);

export const askAssistant = (asin: string, question: ProductAssistantQuestion) =>
  apiClient.post<ProductAssistantAnswer>(path`/products/${asin}/assistant`, { body: question });

export const eligibilityHistory = (asin: string) =>
  apiClient.get<PastEligibilityCheck[]>(path`/products/${asin}/eligibility-history`);

export const regatingHistory = (asin: string, quickDays = 30) =>
  apiClient.get<RegatingSummary>(path`/products/${asin}/eligibility-history/regating`, {
    query: { quick_days: quickDays },
  });

/**
 * The ASINs are joined into one parameter: `["A1", "B2"]` becomes "A1,B2". An empty list gives an
 * empty string, so check for that before the call.
 */
export const eligibilityStored = (asins: string[]) =>
  apiClient.get<EligibilityCheckResult>("/products/eligibility", { query: { asins: asins.join(",") } });

/** Asks Amazon; with `fresh` even when a recent answer is at hand. */
export const eligibilityCheck = (asins: string[], fresh = false) =>
  apiClient.post<EligibilityCheckResult>("/products/eligibility/check", {
    body: fresh ? { asins, fresh } : { asins },
  });
