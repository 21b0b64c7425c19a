/*
 * Sends questions and searches to the AI endpoints and reads the usage status.
 */
import { apiClient } from "../client.ts";
import type {
  AiUsageStatus,
  ChatAnswer,
  ChatQuestion,
  NlSearchQuery,
  NlSearchResult,
  ProposedAction,
} from "../records/assistant.ts";

/**
 * The caller can abort a pending question through the signal.
 */
export const aiChat = (question: ChatQuestion, signal?: AbortSignal) =>
  apiClient.post<ChatAnswer>("/ai/chat", { body: question, signal, isFetch: true });

/**
 * Sends the proposed action itself back. Unlike aiChat, it isn't marked as a fetch.
 */
export const aiConfirm = (action: ProposedAction) =>
  apiClient.post<{ answer: string }>("/ai/chat/confirm", { body: { action } });

export const aiNlSearch = (query: NlSearchQuery) =>
  apiClient.post<NlSearchResult>("/ai/nl-search", { body: query, isFetch: true });

export const aiStatus = () => apiClient.get<AiUsageStatus>("/ai/status");
