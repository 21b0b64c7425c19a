import { hasUserMessage, RESPONSE_TOO_LARGE } from "#shared/limits.ts";
import { createResponseCheck } from "./answer-shapes.ts";
import {
  ApiError,
  type ApiErrorKind,
  asString,
  createUnreadableError,
  isAbortError,
  isApiError,
  isRecord,
  isRejectedWrite,
  requireSameSession,
  toApiError,
} from "./api-error.ts";
import { API_CONFIG } from "./config.ts";
import { parseDataMode, setDataMode } from "./data-mode.ts";
import { fileNameFromDisposition } from "./files.ts";
import { createLostWrites, newIdempotencyKey, summarizeForm } from "./idempotency.ts";
import type { Path } from "./operations/path.ts";
import { clearSaves, sendInOrder } from "./save-queue.ts";

export { ApiError, type ApiErrorKind, type FieldError, isApiError, isNotRun } from "./api-error.ts";
export { API_CONFIG } from "./config.ts";
export { newIdempotencyKey } from "./idempotency.ts";

export interface ApiAuthProvider {
  getToken: () => string | null | undefined;
  getOrganizationId: () => string | null | undefined;
  /** Changes whenever the session or the chosen workspace changes. */
  getGeneration?: () => number;
  onUnauthorized?: (error: ApiError) => void;
}

/** For a request about a record, use a `Path`, which also contains the record's ID. */
type PathOrUrl = string | Path;
type QueryValue = string | number | boolean | null | undefined;
type Query = Record<string, QueryValue | readonly QueryValue[]>;

export interface RequestOptions {
  /** Null, undefined and empty values are left out. A list is sent as a repeated parameter. */
  query?: object;
  body?: unknown;
  /** Sent instead of `body`. */
  form?: FormData;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** Sends the request without a session or workspace. */
  anonymous?: boolean;
  /**
   * For a POST that only previews, checks or fetches something. It doesn't wait for saves, and saves don't wait for it.
   */
  isFetch?: boolean;
  /**
   * For a POST that sets a value, like a PUT, and can safely be repeated. Any other POST creates, sends or spends
   * something, so it must not happen twice.
   */
  isIdempotent?: boolean;
  /** The IDs of the records that this request changes, if they aren't in the path. */
  recordIds?: readonly string[];
  /**
   * Whether this request sends stored data to Amazon. If an earlier save of the same record failed, the request isn't
   * sent.
   */
  isSentToAmazon?: boolean;
  /** Whether `{}` is a valid response to this write. */
  canReturnEmpty?: boolean;
  /** Used instead of the chosen workspace, for work that continues after the user has left it. */
  workspaceId?: string | null;
}

export interface FileResponse {
  blob: Blob;
  filename: string | null;
}

export interface ApiFetchInit {
  method: string;
  headers: Record<string, string>;
  body?: string | FormData;
  signal?: AbortSignal;
  cache: "no-store";
}

type ApiFetch = (url: string, init: ApiFetchInit) => Promise<Response>;

type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

/**
 * The workspace and session in which a request started. If the service defers the request, the polls for its job use
 * them too.
 */
interface Scope {
  organizationId?: string | null;
  generation?: number;
}

interface JobHandle {
  job_id: string;
  status_url: string;
}

/** How long to wait for a deferred job: 15 minutes. */
const JOB_TIMEOUT_MS = 900_000;
/** After this time, a repeated request counts as a new one, even if the response to the first one was lost. */
const RESEND_WINDOW_MS = 300_000;
const PROBE_TIMEOUT_MS = 5000;
/** If a poll for a job fails with one of these errors, the next poll may succeed. */
const TEMPORARY_ERRORS: ApiErrorKind[] = ["network", "rate_limited", "server"];
/** The service may send errors with these statuses without a `detail`. */
const STATUSES_WITHOUT_DETAIL = [401, 429];
const TOO_LARGE_MESSAGE =
  "This is more than Zanquill can load at once. Trying again won't help, so please contact support.";

let auth: ApiAuthProvider = { getToken: () => null, getOrganizationId: () => null };
let apiFetch: ApiFetch = (url, init) => fetch(url, init);
let lostWrites = createLostWrites();
let sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

export function setAuthProvider(provider: ApiAuthProvider): void {
  auth = provider;
}

/** Sets the functions that send requests and wait between polls for a job. */
export function setApiFetch(transport: ApiFetch, wait = sleep): void {
  apiFetch = transport;
  sleep = wait;
  lostWrites = createLostWrites();
  clearSaves();
}

/**
 * A request for a workspace other than the chosen one gets no `generation`, because its response must not change the
 * chosen workspace's state.
 */
const createScope = (organizationId = auth.getOrganizationId()): Scope => ({
  organizationId,
  generation: organizationId === auth.getOrganizationId() ? auth.getGeneration?.() : undefined,
});

function buildUrl(path: string, query: object = {}): string {
  const params = new URLSearchParams();
  for (const [key, value] of Object.entries(query as Query)) {
    for (const item of Array.isArray(value) ? value : [value]) {
      if (item !== undefined && item !== null && item !== "") params.append(key, String(item));
    }
  }
  const separator = path.includes("?") ? "&" : "?";
  return `${API_CONFIG.apiUrl}${API_CONFIG.apiPrefix}${path}${params.size ? separator + params : ""}`;
}

function buildHeaders(options: RequestOptions, { organizationId }: Scope) {
  const headers: Record<string, string> = { Accept: "application/json", ...options.headers };
  if (!options.anonymous) {
    const token = auth.getToken();
    if (token) headers.Authorization = `Bearer ${token}`;
    if (organizationId) headers["X-Organization-Id"] = organizationId;
  }
  if (!options.form && options.body !== undefined) headers["Content-Type"] = "application/json";
  return headers;
}

async function apiRequest(
  method: Method,
  path: string,
  options: RequestOptions,
  scope: Scope,
): Promise<Response> {
  const { body, form, signal, anonymous } = options;
  let response: Response;
  try {
    response = await apiFetch(buildUrl(path, options.query), {
      method,
      headers: buildHeaders(options, scope),
      body: form ?? (body === undefined ? undefined : JSON.stringify(body)),
      signal,
      cache: "no-store",
    });
  } catch (failure) {
    throw await toTransportError(failure, signal);
  }

  const isSameSession = auth.getGeneration?.() === scope.generation;
  const dataMode = parseDataMode(response.headers.get("x-zanquill-data-mode"));
  if (dataMode && isSameSession) setDataMode(dataMode);
  if (response.ok) return response;

  const { status, headers } = response;
  const content = parseJson(await response.text());
  // The response may come from a gateway, a firewall or a network's sign-in page instead of the service.
  const isFromService =
    (isRecord(content) && "detail" in content) || STATUSES_WITHOUT_DETAIL.includes(status);
  if (status < 500 && !isFromService) throw createUnreadableError(0, { retryable: true });
  const error = toApiError(status, content, headers.get("Retry-After"));
  if (error.kind === "unauthorized" && !anonymous && isSameSession) auth.onUnauthorized?.(error);
  throw error;
}

/** Rejects if the service can't be reached. A running service responds to this request immediately. */
function probeService(signal?: AbortSignal): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(reject, PROBE_TIMEOUT_MS);
    apiFetch(`${API_CONFIG.apiUrl}/health`, { method: "HEAD", headers: {}, signal, cache: "no-store" })
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

async function toTransportError(error: unknown, signal?: AbortSignal): Promise<unknown> {
  if (isAbortError(error)) return error;
  if (hasUserMessage(error)) {
    const message = error.message === RESPONSE_TOO_LARGE ? TOO_LARGE_MESSAGE : error.message;
    return new ApiError("unknown", 0, message, { detail: { retryable: false } });
  }
  try {
    await probeService(signal);
  } catch (probeFailure) {
    if (isAbortError(probeFailure)) return probeFailure;
    return new ApiError(
      "network",
      0,
      `Can't reach the Zanquill API at ${API_CONFIG.apiUrl}. Check your connection and try again.`,
    );
  }
  return new ApiError(
    "server",
    0,
    "The Zanquill API couldn't complete this request, and its answer didn't reach the browser. Nothing was retried. Try again shortly; if it keeps happening, contact support.",
    { detail: { code: "unreadable_response", retryable: false } },
  );
}

/** Returns the parsed JSON, or undefined if the text isn't valid JSON. */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** The result of a request, or the error if the service has rejected it or its job has failed. */
type Outcome<T> = { result: T } | { error: ApiError };

const toPath = (path: PathOrUrl): Path => (typeof path === "string" ? { url: path } : path);

/**
 * Returns the IDs of the records that a request changes. Saves of the same record wait for each other. A new record has
 * no ID yet. Something without an ID, such as the settings, is identified by its URL.
 */
function getRecordIds(
  method: Method,
  { url, recordId }: Path,
  { recordIds }: RequestOptions,
): readonly string[] {
  if (recordIds) return recordIds;
  if (recordId !== undefined) return [recordId];
  return method === "POST" ? [] : [url.replace(/\?.*/, "")];
}

/** Adds an idempotency key, unless the headers already have one. */
const addIdempotencyKey = (headers: Record<string, string>, key: string) =>
  Object.keys(headers).some((name) => name.toLowerCase() === "idempotency-key")
    ? headers
    : { ...headers, "Idempotency-Key": key };

type ReadResponse<T> = (response: Response, scope: Scope) => Promise<Outcome<T>>;

/**
 * Sends a request and reads its response. A request that changes something waits for earlier saves of the same record.
 */
async function sendAndRead<T>(
  method: Method,
  path: Path,
  options: RequestOptions,
  read: ReadResponse<T>,
): Promise<T> {
  const scope = createScope(options.workspaceId);
  if (method === "GET")
    return unwrapOutcome(await read(await apiRequest(method, path.url, options, scope), scope));
  if (options.isFetch || options.anonymous) return sendWrite(method, path, options, scope, read);
  return sendInOrder(
    getRecordIds(method, path, options),
    (save) => {
      // Don't send the request if the user has switched to another workspace in the meantime.
      if (scope.generation !== undefined)
        requireSameSession(() => auth.getGeneration?.() === scope.generation);
      save.isSent = true;
      // Jobs can take a long time, so other saves don't wait for them.
      return sendWrite(method, path, options, scope, read, () => save.succeed());
    },
    options.isSentToAmazon,
  );
}

function unwrapOutcome<T>(outcome: Outcome<T>): T {
  if ("error" in outcome) throw outcome.error;
  return outcome.result;
}

/**
 * Identifies a write that is sent again. The session isn't part of this, because a form can be restored and sent again
 * after a new sign-in.
 */
const getFingerprint = (
  method: Method,
  path: Path,
  { query, body, form }: RequestOptions,
  { organizationId }: Scope,
) => JSON.stringify([organizationId, method, path.url, query, form ? summarizeForm(form) : body]);

function rememberLostWrite(fingerprint: string, key: string, path: Path, options: RequestOptions): void {
  const { body, form, isFetch } = options;
  // The same content sent again is the same save. Without content, a later request may well be a new command.
  const hasContent = body !== undefined || form !== undefined;
  const expiresAt = hasContent && !isFetch ? Number.POSITIVE_INFINITY : Date.now() + RESEND_WINDOW_MS;
  lostWrites.remember(fingerprint, { key, path, expiresAt, isFetch });
}

async function sendWrite<T>(
  method: Method,
  path: Path,
  options: RequestOptions,
  scope: Scope,
  read: ReadResponse<T>,
  onJobStart?: () => void,
): Promise<T> {
  const { headers = {}, isFetch, isIdempotent } = options;
  const fingerprint = getFingerprint(method, path, options, scope);
  const isOneTime = method === "POST" && !isIdempotent;
  const lostKey = lostWrites.findKey(fingerprint);
  const key = (isOneTime && lostKey) || newIdempotencyKey();

  let response: Response | undefined;
  let outcome: Outcome<T>;
  try {
    response = await apiRequest(
      method,
      path.url,
      { ...options, headers: addIdempotencyKey(headers, key) },
      scope,
    );
    if (response.status === 202) onJobStart?.();
    outcome = await read(response, scope);
  } catch (error) {
    if (response || !isRejectedWrite(error)) {
      rememberLostWrite(fingerprint, key, path, options);
      throw error;
    }
    // If an earlier attempt has deleted the record but its response was lost, this 404 means success.
    const wasAlreadyDeleted = method === "DELETE" && error.status === 404 && lostKey !== undefined;
    const isSuccess = wasAlreadyDeleted && (await allowsEmptyBody(method, path));
    outcome = isSuccess ? { result: undefined as T } : { error };
  } finally {
    if (!isFetch) lostWrites.forgetFetches();
  }
  const changedPath = "result" in outcome && !isOneTime ? path : undefined;
  lostWrites.forget(fingerprint, changedPath);
  return unwrapOutcome(outcome);
}

/** The function that checks responses. It loads separately, because it's too large for the initial bundle. */
const findMismatchPromise = import("virtual:answer-shapes").then((shapes) =>
  createResponseCheck(shapes.default),
);

async function allowsEmptyBody(method: Method, path: Path): Promise<boolean> {
  const findMismatch = await findMismatchPromise;
  return findMismatch(method, path.url, undefined) === undefined;
}

/**
 * Whether a response is `{}`, `[]` or `null`. These don't prove that a write was saved. Any other response does, even
 * an empty body.
 */
const isEmptyResponse = (data: unknown) => typeof data === "object" && Object.keys(data ?? {}).length === 0;

/** Throws if the result of a request doesn't match its operation's type. */
async function requireValidResult(
  result: unknown,
  status: number,
  method: Method,
  path: Path,
  { body, isFetch, canReturnEmpty }: RequestOptions,
): Promise<void> {
  const findMismatch = await findMismatchPromise;
  const mustHaveContent = body !== undefined && !isFetch && !canReturnEmpty;
  if (mustHaveContent && isEmptyResponse(result))
    throw createUnreadableError(status, { retryable: true, at: "answer" });
  const mismatch = findMismatch(method, path.url, result);
  if (mismatch !== undefined) throw createUnreadableError(status, { retryable: true, at: mismatch });
}

const requestJson = <T>(method: Method, path: Path, options: RequestOptions = {}) =>
  sendAndRead(method, path, options, async (response, scope) => {
    const text = await response.text();
    const data = parseJson(text);
    if (data === undefined && text !== "") throw createUnreadableError(response.status, { retryable: false });
    const isDeferred = response.status === 202 && isJobHandle(data);
    const outcome: Outcome<unknown> = isDeferred
      ? await pollJob(data, scope, options.signal)
      : { result: data };
    if ("result" in outcome) await requireValidResult(outcome.result, response.status, method, path, options);
    return outcome as Outcome<T>;
  });

const requestFile = (method: Method, path: PathOrUrl, options: RequestOptions = {}) =>
  sendAndRead<FileResponse>(method, toPath(path), options, async (response) => {
    const filename = fileNameFromDisposition(response.headers.get("Content-Disposition"));
    // Without a file name, JSON or HTML is a message, such as a gateway's error page. Don't save it as the file.
    const isMessage = !filename && /\b(json|html)\b/i.test(response.headers.get("Content-Type") ?? "");
    if (isMessage || response.status === 204)
      throw createUnreadableError(response.status, { retryable: true });
    return { result: { blob: await response.blob(), filename } };
  });

const isJobHandle = (value: unknown): value is JobHandle =>
  isRecord(value) && typeof value.job_id === "string" && typeof value.status_url === "string";

/** Returns the outcome of a job, or undefined while it is still running. */
function getJobOutcome(job: unknown): Outcome<unknown> | undefined {
  if (!isRecord(job)) return undefined;
  if (job.status === "succeeded") return { result: job.result ?? undefined };
  if (job.status !== "failed") return undefined;
  const status = typeof job.result_status === "number" ? job.result_status : 500;
  const body = job.result ?? { detail: asString(job.error) || "The job failed" };
  return { error: toApiError(status, body) };
}

async function pollJob(
  { status_url }: JobHandle,
  scope: Scope,
  signal?: AbortSignal,
): Promise<Outcome<unknown>> {
  const path = status_url.replace(/^\/api\/v1(?=\/)/, "");
  let interval = 1000;
  let retryDelay = 0;
  // Add up the waits instead of using the clock, because the computer may have been asleep.
  let totalWait = 0;
  while (totalWait + retryDelay < JOB_TIMEOUT_MS) {
    const wait = Math.max(interval, retryDelay);
    await sleep(wait);
    totalWait += wait;
    interval = Math.min(interval * 1.5, 10_000);
    retryDelay = 0;
    let response: Response;
    try {
      response = await apiRequest("GET", path, { signal }, scope);
    } catch (failure) {
      // A failed poll doesn't mean that the job has failed.
      if (!isApiError(failure) || !TEMPORARY_ERRORS.includes(failure.kind)) throw failure;
      retryDelay = (failure.retryAfter ?? 0) * 1000;
      continue;
    }
    const outcome = getJobOutcome(parseJson(await response.text()));
    if (outcome) return outcome;
  }
  throw new ApiError("server", 504, "The operation is still running. Check back shortly.");
}

const createJsonMethod =
  (method: Method) =>
  <Data = unknown>(path: PathOrUrl, options?: RequestOptions) =>
    requestJson<NoInfer<Data>>(method, toPath(path), options);

/**
 * The page sends all its requests to the service through this client. Paths are relative to the API root and can
 * include a query. If a response doesn't match its operation's type, the request fails, so views never see it.
 */
export const apiClient = {
  get: createJsonMethod("GET"),
  post: createJsonMethod("POST"),
  put: createJsonMethod("PUT"),
  patch: createJsonMethod("PATCH"),
  delete: createJsonMethod("DELETE"),
  blob: (path: PathOrUrl, options?: RequestOptions) => requestFile("GET", path, options),
  blobPost: (path: PathOrUrl, options?: RequestOptions) => requestFile("POST", path, options),
};
