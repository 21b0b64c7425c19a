/*
 * Sends the requests for review campaigns, the review requests they deal with, orders and the
 * blocklist. Each function maps its arguments to one call of the shared `apiClient` and keeps
 * nothing between calls. Campaigns and requests are addressed by their own id, while
 * `requestReview` is addressed by an order id.
 */
import { apiClient } from "../client.ts";
import type {
  ReviewActionResult,
  ReviewBlock,
  ReviewBlockResult,
  ReviewCampaign,
  ReviewCampaignInput,
  ReviewCampaignPreview,
  ReviewOrderList,
  ReviewOrderQuery,
  ReviewOverview,
  ReviewRequestList,
  ReviewRequestQuery,
} from "../records/reviews.ts";
import { path } from "./path.ts";

export const reviewOverview = () => apiClient.get<ReviewOverview>("/reviews/overview");

export const reviewCampaigns = () => apiClient.get<ReviewCampaign[]>("/reviews/campaigns");

export const createReviewCampaign = (campaign: ReviewCampaignInput) =>
  apiClient.post<{ id: string }>("/reviews/campaigns", { body: campaign });

/**
 * Takes the same input as `createReviewCampaign`, so a form can send one object to either. The
 * signal lets a caller abandon a preview when the input changes.
 */
export const previewReviewCampaign = (campaign: ReviewCampaignInput, signal?: AbortSignal) =>
  apiClient.post<ReviewCampaignPreview>("/reviews/campaigns/preview", {
    body: campaign,
    signal,
    isFetch: true,
  });

/**
 * Only the fields present in `changes` go into the body.
 */
export const updateReviewCampaign = (id: string, changes: Partial<ReviewCampaignInput>) =>
  apiClient.patch(path`/reviews/campaigns/${id}`, { body: changes });

/**
 * Sends no body, since the path alone names the campaign and the new state. Like pausing, it
 * passes `isIdempotent`, which creating a campaign does not.
 */
export const activateReviewCampaign = (id: string) =>
  apiClient.post(path`/reviews/campaigns/${id}/activate`, { isIdempotent: true });

export const pauseReviewCampaign = (id: string) =>
  apiClient.post(path`/reviews/campaigns/${id}/pause`, { isIdempotent: true });

export const deleteReviewCampaign = (id: string) => apiClient.delete(path`/reviews/campaigns/${id}`);

export const reviewRequests = (query: ReviewRequestQuery = {}) =>
  apiClient.get<ReviewRequestList>("/reviews/requests", { query });

/**
 * Takes the id of an existing request, not of an order. Unlike `recheckReviewRequest`, it does not
 * pass `isFetch`.
 */
export const retryReviewRequest = (id: string) =>
  apiClient.post<ReviewActionResult>(path`/reviews/requests/${id}/retry`);

/** Asks Amazon again whether a review can still be requested for this order. */
export const recheckReviewRequest = (id: string) =>
  apiClient.post<ReviewActionResult>(path`/reviews/requests/${id}/recheck`, { isFetch: true });

export const reviewOrders = (query: ReviewOrderQuery = {}) =>
  apiClient.get<ReviewOrderList>("/reviews/orders", { query });

export const requestReview = (orderId: string) =>
  apiClient.post<ReviewActionResult>(path`/reviews/orders/${orderId}/request`);

export const reviewBlocklist = () => apiClient.get<ReviewBlock[]>("/reviews/blocklist");

/**
 * Takes many orders at once but one note for all of them. An empty note is sent as null, just like
 * a missing one.
 */
export const addReviewBlocks = (orderIds: string[], note?: string) =>
  apiClient.post<ReviewBlockResult>("/reviews/blocklist", {
    body: { order_ids: orderIds, note: note || null },
  });

export const removeReviewBlock = (id: string) => apiClient.delete(path`/reviews/blocklist/${id}`);
