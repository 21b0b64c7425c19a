/*
 * Turns any thrown value into text for the user, preferring the most specific reason available.
 */
import { asString, getErrorDetail, isApiError } from "#core/api/api-error.ts";

export function shipmentErrorMessage(error: unknown, fallback = "Something went wrong"): string {
  if (!isApiError(error)) return (error instanceof Error && error.message) || fallback;
  const { code, role, reason } = getErrorDetail(error);
  if (code === "permission_missing")
    return `Amazon denied this: your app needs the ${asString(role) || "required"} role. Add it in Solution Provider Portal, then reconnect Amazon.`;
  // `||` also skips empty strings, so a blank reason falls through to the next source and finally
  // to `fallback`.
  return asString(reason) || error.reason || error.message || fallback;
}

/** Creates the `errorMessage` option of a write. */
export const createErrorFormatter = (fallback: string) => (error: unknown) =>
  shipmentErrorMessage(error, fallback);
