/*
 * Picks the text to show for a failed request, from the most specific source to the most general.
 */
import { getErrorDetail, isApiError } from "#core/api/api-error.ts";

export function repricerErrorMessage(error: unknown, fallback = "Something went wrong"): string {
  if (!isApiError(error)) return error instanceof Error ? error.message : fallback;
  const { detail } = error;
  const { code, reason } = getErrorDetail(error);
  if (code === "throttled")
    return "Amazon is busy (throttled) and Zanquill didn't retry. Try again in a moment.";
  if (code === "command_already_run")
    return "Zanquill already sent this action once and won't send it again.";
  // Comes after the throttling check, so a throttled error with the reason "Busy" still gets the
  // fixed text, but before the connection codes, whose text is only a default.
  if (typeof reason === "string" && reason) return reason;
  if (code === "price_writer_not_configured" || code === "not_connected")
    return "Connect your Amazon seller account (Integrations → Amazon) to change prices.";
  if (typeof detail === "string" && detail) return detail;
  if (error.status === 403) return "Your role can't do this. Ask an admin or owner.";
  return error.reason || error.message || fallback;
}
