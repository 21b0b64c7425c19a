/*
 * Handles market research: subcategories, competing offers, keyword lists and search term reports.
 * Stored results are read with GET, and work that has to be started is a POST flagged `isFetch`.
 * For competition, both use the same path, so the HTTP method alone decides between reading the
 * last check and running a new one.
 */
import { apiClient } from "../client.ts";
import type {
  CompetitionResult,
  KeywordList,
  KeywordListInput,
  ListingKeywordAnalysis,
  SearchTermReport,
  SearchTermReportKind,
  SubcategoryQuery,
  SubcategoryResearch,
} from "../records/market.ts";
import { path } from "./path.ts";

export const subcategories = (query: SubcategoryQuery = {}) =>
  apiClient.get<SubcategoryResearch>("/subcategories", { query });

/** Returns the last stored check of a listing's offers. If there is none, the request fails with "not run". */
export const competition = (asin: string) =>
  apiClient.get<CompetitionResult>(path`/market/competition/${asin}`);

/**
 * Returns the same type as `competition`, so its answer can be shown without a second read.
 */
export const runCompetition = (asin: string) =>
  apiClient.post<CompetitionResult>(path`/market/competition/${asin}`, { isFetch: true });

export const keywordLists = () => apiClient.get<KeywordList[]>("/keywords/lists");

/**
 * Answers with the new ID alone, so the caller needs `keywordLists` to get the stored list.
 */
export const createKeywordList = (list: KeywordListInput) =>
  apiClient.post<{ id: string }>("/keywords/lists", { body: list });

export const updateKeywordList = (id: string, list: KeywordListInput) =>
  apiClient.put(path`/keywords/lists/${id}`, { body: list });

export const deleteKeywordList = (id: string) => apiClient.delete(path`/keywords/lists/${id}`);

export const analyzeListing = (asin: string, keywords: string[]) =>
  apiClient.post<ListingKeywordAnalysis>(path`/keywords/analyze/${asin}`, {
    body: { keywords },
    isFetch: true,
  });

export const searchTermReports = () => apiClient.get<SearchTermReport[]>("/keywords/reports");

/**
 * Without ASINs, an empty array is sent, so the field is present in the body for each kind of
 * report.
 */
export const requestSearchTermReport = (kind: SearchTermReportKind, asins: string[] = []) =>
  apiClient.post<SearchTermReport>("/keywords/reports", { body: { kind, asins }, isFetch: true });

/** Returns the reasons why some keyword data isn't available, by kind of data. */
export const keywordGaps = () => apiClient.get<Record<string, string>>("/keywords/unavailable");
