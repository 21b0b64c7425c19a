export type ApiErrorKind =
  | "capability_unavailable"
  | "rate_limited"
  | "unauthorized"
  | "forbidden"
  | "not_found"
  | "conflict"
  | "validation"
  | "server"
  | "network"
  | "unknown";

export interface FieldError {
  loc: (string | number)[];
  msg: string;
}

interface ApiErrorExtras {
  capability?: string;
  reason?: string;
  retryAfter?: number;
  fieldErrors?: FieldError[];
  detail?: unknown;
}

/** Every failed request throws this error. Its message is written for the user. */
export class ApiError extends Error {
  override readonly name = "ApiError";
  readonly kind: ApiErrorKind;
  /** The HTTP status, or 0 if there was no response. */
  readonly status: number;
  readonly capability?: string;
  readonly reason?: string;
  /** How many seconds to wait, if the service says so. */
  readonly retryAfter?: number;
  readonly fieldErrors?: FieldError[];
  /** The `detail` of the error response, exactly as sent. */
  readonly detail?: unknown;

  constructor(kind: ApiErrorKind, status: number, message: string, extras: ApiErrorExtras = {}) {
    super(message);
    this.kind = kind;
    this.status = status;
    this.capability = extras.capability;
    this.reason = extras.reason;
    this.retryAfter = extras.retryAfter;
    this.fieldErrors = extras.fieldErrors;
    this.detail = extras.detail;
  }
}

export const isApiError = (value: unknown): value is ApiError => value instanceof ApiError;

/**
 * Whether the service has rejected a write without changing anything. Errors about the session or the rate limit don't
 * count, because an earlier attempt may have succeeded.
 */
export const isRejectedWrite = (error: unknown): error is ApiError =>
  isApiError(error) &&
  error.status >= 400 &&
  error.status < 500 &&
  !["unauthorized", "rate_limited"].includes(error.kind);

/** Whether a request was canceled, as opposed to failing. */
export const isAbortError = (error: unknown): boolean => (error as Error | undefined)?.name === "AbortError";

/** Throws an abort error if a response is no longer needed, as if its request had been canceled. */
export function requireSameSession(isSameSession: () => boolean): void {
  if (!isSameSession()) throw new DOMException("The workspace was left.", "AbortError");
}

/**
 * Whether the error only means that the service has no stored result yet. The user can request one, so this isn't a
 * failure.
 */
export const isNotRun = (value: unknown): value is ApiError =>
  isApiError(value) && value.status === 404 && isRecord(value.detail) && value.detail.code === "not_run";

/** Whether the request needs an account or a provider that isn't connected. */
export const needsConnection = (value: unknown): value is ApiError =>
  isApiError(value) && value.kind === "capability_unavailable";

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export const asString = (value: unknown) => (typeof value === "string" ? value : undefined);

/** Returns the strings in a list, or an empty list for any other value. */
export const filterStrings = (value: unknown) =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === "string") : [];

const STATUS_ERRORS: Record<number, [ApiErrorKind, string]> = {
  401: ["unauthorized", "Your session has expired"],
  403: ["forbidden", "You don't have permission to do this"],
  404: ["not_found", "Not found"],
  409: ["conflict", "Conflict"],
};

function getStatusError(status: number): [ApiErrorKind, string] {
  if (status >= 500) return ["server", "The Zanquill API had a problem. Try again shortly."];
  return STATUS_ERRORS[status] ?? ["unknown", `Request failed (${status})`];
}

/** Converts an error response to an `ApiError`. */
export function toApiError(status: number, body: unknown, retryAfterHeader: string | null = null): ApiError {
  const detail = isRecord(body) ? body.detail : undefined;
  const detailFields = isRecord(detail) ? detail : {};
  const message = asString(detail) || asString(detailFields.reason);

  if (status === 424) {
    const capability =
      asString(detailFields.capability) ?? (detailFields.code === "keepa_unavailable" ? "keepa" : undefined);
    return new ApiError(
      "capability_unavailable",
      status,
      message || `The ${capability ?? "requested"} capability is not available`,
      { capability, reason: asString(detail) ?? asString(detailFields.reason), detail },
    );
  }
  if (status === 429) {
    const seconds = Number(retryAfterHeader);
    const retryAfter = Number.isFinite(seconds) && seconds > 0 ? seconds : undefined;
    return new ApiError("rate_limited", status, message || "Rate limit exceeded", { retryAfter, detail });
  }
  if (status === 400 || status === 422) return createValidationError(status, detail, message);

  const [kind, defaultMessage] = getStatusError(status);
  return new ApiError(kind, status, message || defaultMessage, { detail });
}

const isLocationPart = (part: unknown) => typeof part === "string" || typeof part === "number";

/** Formats the location of a field for users. For example, ["body", "extra_costs", 0] becomes "extra costs 1". */
const formatLocation = (loc: FieldError["loc"]) =>
  loc
    .filter((part) => part !== "body")
    .map((part) => (typeof part === "number" ? ` ${part + 1}` : `.${part.replaceAll("_", " ")}`))
    .join("")
    // Remove the separator in front of the first part.
    .slice(1);

function parseFieldErrors(detail: unknown): FieldError[] | undefined {
  if (!Array.isArray(detail)) return undefined;
  return detail.filter(isRecord).map(({ loc, msg }) => ({
    loc: Array.isArray(loc) ? loc.filter(isLocationPart) : [],
    msg: asString(msg) || "Invalid value",
  }));
}

function createValidationError(status: number, detail: unknown, message: string | undefined): ApiError {
  const fieldErrors = parseFieldErrors(detail);
  const isUrlInvalid = fieldErrors?.length && fieldErrors.every(({ loc: [source] }) => source === "path");
  if (isUrlInvalid) {
    return new ApiError(
      "not_found",
      404,
      "This link doesn't point to anything we can find. Check the address, or go back and open it again.",
      { detail },
    );
  }
  const fieldMessages = fieldErrors?.map(({ loc, msg }) => `${formatLocation(loc)}: ${msg}`).join("; ");
  return new ApiError("validation", status, message || fieldMessages || "The request was invalid", {
    fieldErrors,
    detail,
  });
}

export const getErrorDetail = (error: unknown) =>
  isApiError(error) && isRecord(error.detail) ? error.detail : {};

/** `at` is the place where the response doesn't match its type. */
export const createUnreadableError = (status: number, detail: { retryable: boolean; at?: string }) =>
  new ApiError(
    "server",
    status,
    "Zanquill couldn't read the API's answer. Try again shortly; if it keeps happening, contact support.",
    { detail: { code: "unreadable_response", ...detail } },
  );
