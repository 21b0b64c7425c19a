import { type ApiErrorKind, getErrorDetail, isApiError } from "#core/api/api-error.ts";

export interface ErrorClass {
  kind: "outage" | "refused" | "setup" | "connect" | "rate_limited" | "signed_out" | "not_found";
  retryable: boolean;
  /** The missing data source or service. Only for "setup" and "connect". */
  capability?: string;
  message: string;
}

export interface ErrorDescription {
  title: string;
  message: string;
  status?: number;
  requestId?: string;
}

const UNEXPECTED_MESSAGE = "An unexpected error occurred.";

/** Error codes for a data source that is disabled, unlicensed or has no credentials yet. */
const SETUP_CODE_PATTERN =
  /(^|_)(not_configured|unconfigured|awaiting_credentials|disabled|not_enabled|no_licence|no_license|blocked_license)$/;

/**
 * Returns the error's message, except for a `TypeError`. A `TypeError` means that our own code couldn't handle a
 * response, so its message wouldn't help the user.
 */
export const getErrorMessage = (error: unknown) =>
  error instanceof Error && !(error instanceof TypeError) ? error.message : UNEXPECTED_MESSAGE;

function requestIdOf(error: unknown): string | undefined {
  const { request_id, requestId } = getErrorDetail(error);
  return [request_id, requestId].find((id): id is string => typeof id === "string" && id !== "");
}

const CLASS_BY_KIND: Record<ApiErrorKind, [ErrorClass["kind"], retryable: boolean]> = {
  capability_unavailable: ["connect", false],
  rate_limited: ["rate_limited", true],
  unauthorized: ["signed_out", false],
  not_found: ["not_found", false],
  forbidden: ["refused", false],
  validation: ["refused", false],
  conflict: ["refused", false],
  network: ["outage", true],
  server: ["outage", true],
  unknown: ["outage", true],
};

/** Decides which kind of error screen to show. The service's error codes take precedence over the HTTP status. */
export function classifyApiError(error: unknown): ErrorClass {
  if (!isApiError(error)) return { kind: "outage", retryable: true, message: getErrorMessage(error) };

  const { message, capability } = error;
  const reason = error.reason || message;
  const { code, retryable: retryableDetail } = getErrorDetail(error);

  if (code === "demo_workspace") return { kind: "refused", retryable: false, message: reason };
  if (typeof code === "string" && SETUP_CODE_PATTERN.test(code)) {
    return { kind: "setup", retryable: false, capability, message: reason };
  }

  const [kind, retryable] = CLASS_BY_KIND[error.kind];
  if (kind === "connect") return { kind, retryable, capability, message: reason };
  if (error.kind === "server" && retryableDetail === false) {
    return { kind: "refused", retryable: false, message };
  }
  if (error.kind === "unknown" && typeof retryableDetail === "boolean") {
    return { kind, retryable: retryableDetail, message };
  }
  return { kind, retryable, message };
}

export function describeError(
  error: unknown,
  { dataName, recordType }: { dataName?: string; recordType?: string } = {},
): ErrorDescription {
  const status = isApiError(error) ? error.status : undefined;
  const requestId = requestIdOf(error);
  if (recordType && isApiError(error) && (error.kind === "not_found" || status === 404)) {
    return {
      title: `This ${recordType} doesn't exist or was deleted`,
      message: `Check the link, or go back to the list and open it again. The ${recordType} may also belong to another workspace.`,
      status,
      requestId,
    };
  }
  return {
    title: dataName ? `Couldn't load ${dataName}` : "Something went wrong",
    message: getErrorMessage(error),
    status,
    requestId,
  };
}
