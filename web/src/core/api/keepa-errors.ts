/*
 * Turns a caught value of unknown type into a token estimate or a text to show, checking the type
 * of every detail field before using it.
 */
import { asString, filterStrings, isApiError, isRecord } from "./api-error.ts";

/** Returns the number of Keepa tokens that the user must confirm, or null for any other error. */
export function keepaTokenEstimate(error: unknown): number | null {
  if (!isApiError(error) || error.status !== 409 || !isRecord(error.detail)) return null;
  const { code, estimate } = error.detail;
  return code === "confirm_tokens" && typeof estimate === "number" ? estimate : null;
}

export function keepaErrorText(error: unknown): string {
  if (!isApiError(error)) return "Something went wrong";
  if (!isRecord(error.detail)) return error.message;
  const waitSeconds = error.detail.retry_after_seconds;
  const reason = asString(error.detail.reason);
  const errors = filterStrings(error.detail.errors).join("; ");
  if (errors) return errors;
  // A wait of 0 falls through to the reason, so the text never says "Try again in 0 s". Rounding
  // up keeps the user from trying too early: 2.1 becomes 3.
  if (typeof waitSeconds === "number" && waitSeconds !== 0) {
    return `${reason || "Not enough Keepa tokens"}. Try again in ${Math.ceil(waitSeconds)} s`;
  }
  return reason || error.message;
}
