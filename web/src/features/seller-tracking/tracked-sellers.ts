/*
 * Holds the rules for naming a tracked seller, finding one in the list and wording the errors of
 * tracking requests, shared by the table and the dialogs.
 */
import { isApiError } from "#core/api/api-error.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";

/**
 * Uses || so that an empty name also falls through to the next one; the seller ID is the last
 * resort.
 */
export const sellerDisplayName = (seller: Pick<TrackedSeller, "display_name" | "keepa_name" | "seller_id">) =>
  seller.display_name || seller.keepa_name || seller.seller_id;

/** A seller without a marketplace matches any marketplace. */
export function findTrackedSeller(
  sellers: readonly TrackedSeller[] | null | undefined,
  target: { seller_id: string; marketplace_id?: string | null } | null | undefined,
): TrackedSeller | null {
  if (!target) return null;
  // IDs are compared without regard to case. Marketplaces only rule out a match when both sides
  // have one and they differ.
  const isTarget = ({ seller_id, marketplace_id }: TrackedSeller) =>
    seller_id.toUpperCase() === target.seller_id.toUpperCase() &&
    (!marketplace_id || !target.marketplace_id || marketplace_id === target.marketplace_id);
  return sellers?.find(isTarget) ?? null;
}

/**
 * Status 409 alone isn't enough; the message must also contain "already track", in any case, so
 * rewording it in the service affects this check.
 */
export const isAlreadyTrackedError = (error: unknown) =>
  isApiError(error) && error.status === 409 && /already track/i.test(error.message);

export const trackErrorText = (error: unknown) =>
  isApiError(error) ? error.message : "Something went wrong. Try again.";

/**
 * Prefers the error's reason to its message, and leaves the text for other errors to the caller.
 */
export const trackingErrorText = (error: unknown, defaultMessage: string) =>
  isApiError(error) ? error.reason || error.message : defaultMessage;

/** Returns each entry once, in uppercase, without checking its format. */
export const parseAsinList = (text: string): string[] => [...new Set(text.toUpperCase().match(/[^\s,;]+/g))];
