/*
 * Turns a failed request into text for the user and shows it as a toast. toastListingError checks
 * for a missing Amazon connection first and leaves the other errors to listingErrorMessage.
 */
import { asString, getErrorDetail, isApiError, needsConnection } from "#core/api/api-error.ts";
import { showErrorToast } from "#ui/status/failure-toasts.ts";

export const isNotFoundError = (error: unknown) => isApiError(error) && error.status === 404;

export function listingErrorMessage(error: unknown, fallback = "Something went wrong"): string {
  if (!isApiError(error)) return error instanceof Error ? error.message : fallback;
  // The order of these checks matters: known codes get fixed advice, then the response's own
  // reason or detail wins over the general 403 text. A 403 that carries a reason therefore shows
  // that reason.
  const { code, role, reason } = getErrorDetail(error);
  if (code === "throttled")
    return "Amazon is busy (throttled) and Zanquill didn't retry. Try again in a moment.";
  if (code === "permission_missing")
    return `Amazon denied this: your Amazon connection needs the ${asString(role) || "Product Listing"} role. Reconnect Amazon after it's added.`;
  if (typeof reason === "string" && reason) return reason;
  if (typeof error.detail === "string" && error.detail) return error.detail;
  if (error.status === 403) return "Your role can't do this. Ask an admin or owner.";
  return error.reason || error.message || fallback;
}

export function toastListingError(error: unknown, fallback = "That didn't work"): void {
  const isConnectionMissing = needsConnection(error);
  showErrorToast(
    error,
    isConnectionMissing
      ? error.reason || "Connect your Amazon seller account to use listings."
      : listingErrorMessage(error, fallback),
  );
}
