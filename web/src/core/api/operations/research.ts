/*
 * Sends the product research requests: search, analysis, fees, history, comparison, notes and the
 * assistant. Each function only builds a path with a query or body and hands it to the shared
 * `apiClient`, so no state is kept here and the caller gets the client's result directly. Reads
 * use GET, and each POST except the one that adds a note passes `isFetch`.
 */
import { apiClient } from "../client.ts";
import type {
  AnalyzeInput,
  NewProductNote,
  ProductAnalysis,
  ProductAssistantAnswer,
  ProductAssistantQuestion,
  ProductHistory,
  ProductIdType,
  ProductNote,
  ProductSearchResult,
  RepriceQuery,
} from "../records/research.ts";
import { path } from "./path.ts";

/** Returns the stored result of a search. If there is none, the request fails with "not run". */
export const searchProducts = (q: string, idType: ProductIdType = "AUTO", signal?: AbortSignal) =>
  apiClient.get<ProductSearchResult>("/products/search", { query: { q, id_type: idType }, signal });

/**
 * Posts to the address that `searchProducts` reads, with the same two values in the body instead
 * of the query. Use it when that read fails with "not run".
 */
export const runSearch = (q: string, idType: ProductIdType = "AUTO") =>
  apiClient.post<ProductSearchResult>("/products/search", { body: { q, id_type: idType }, isFetch: true });

export const analyze = (asin: string, input: AnalyzeInput = {}) =>
  apiClient.post<ProductAnalysis>(path`/products/${asin}/analyze`, { body: input, isFetch: true });

export const product = (asin: string, query: RepriceQuery = {}, signal?: AbortSignal) =>
  apiClient.get<ProductAnalysis>(path`/products/${asin}`, { query, signal });

/**
 * Takes the same `RepriceQuery` as `product`, but posts it as a body. The answer has the type of a
 * whole analysis, not just the fees.
 */
export const refee = (asin: string, input: RepriceQuery = {}, signal?: AbortSignal) =>
  apiClient.post<ProductAnalysis>(path`/products/${asin}/fees`, { body: input, signal, isFetch: true });

export const history = (asin: string, days: number) =>
  apiClient.get<ProductHistory>(path`/products/${asin}/history`, { query: { days } });

export const compare = (input: object) => apiClient.post("/products/compare", { body: input, isFetch: true });

export const finder = (filters: object) =>
  apiClient.post("/products/finder", { body: filters, isFetch: true });

export const notes = (asin: string) => apiClient.get<ProductNote[]>(path`/products/${asin}/notes`);

export const addNote = (asin: string, note: NewProductNote) =>
  apiClient.post(path`/products/${asin}/notes`, { body: note });

/**
 * The path needs both ids, because a note is addressed beneath its product.
 */
export const deleteNote = (asin: string, noteId: string) =>
  apiClient.delete(path`/products/${asin}/notes/${noteId}`);

export const askAssistant = (asin: string, question: ProductAssistantQuestion) =>
  apiClient.post<ProductAssistantAnswer>(path`/products/${asin}/assistant`, {
    body: question,
    isFetch: true,
  });
