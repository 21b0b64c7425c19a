import { isRefusal, RESPONSE_TOO_LARGE } from "#shared/limits.ts";
import { createAnswerCheck } from "./answer-shapes.ts";
import {
  ApiError,
  type ApiErrorKind,
  isAbort,
  isApiError,
  isRecord,
  isRefused,
  stopUnless,
  textOf,
  toApiError,
  unreadableAnswer,
} from "./api-error.ts";
import { API_CONFIG } from "./config.ts";
import { parseDataMode, setDataMode } from "./data-mode.ts";
import { fileNameFromDisposition } from "./files.ts";
import { createLostWrites, formSummary, newIdempotencyKey } from "./idempotency.ts";
import type { Path } from "./operations/path.ts";
import { forgetSaves, inOrder } from "./save-queue.ts";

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
type Place = string | Path;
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
  onlyAsks?: boolean;
  /**
   * For a POST that sets a value, like a PUT, and can safely be repeated. Any other POST creates, sends or spends
   * something, so it must not happen twice.
   */
  sets?: boolean;
  /** The IDs of the records that this request changes, if they aren't in the path. */
  records?: readonly string[];
  /**
   * Whether this request sends stored data to Amazon. If an earlier save of the same record failed, the request isn't
   * sent.
   */
  toAmazon?: boolean;
  /** Whether `{}` is a valid response to this write. */
  mayAnswerEmpty?: boolean;
  /** Used instead of the chosen workspace, for work that continues after the user has left it. */
  workspaceId?: string | null;
}

export interface FileAnswer {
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
const JOB_WAIT_MS = 900_000;
/** After this time, a repeated request counts as a new one, even if the response to the first one was lost. */
const RESEND_WINDOW_MS = 300_000;
const PROBE_WAIT_MS = 5000;
/** If a poll for a job fails with one of these errors, the next poll may succeed. */
const PASSING: ApiErrorKind[] = ["network", "rate_limited", "server"];
/** The service may send errors with these statuses without a `detail`. */
const WITHOUT_DETAIL = [401, 429];
const TOO_MUCH_AT_ONCE =
  "This is more than Zanquill can load at once. Trying again won't help, so please contact support.";

let auth: ApiAuthProvider = { getToken: () => null, getOrganizationId: () => null };
let apiFetch: ApiFetch = (url, init) => fetch(url, init);
let lostWrites = createLostWrites();
let waitForJob = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

export function setAuthProvider(provider: ApiAuthProvider): void {
  auth = provider;
}

/** Sets the functions that send requests and wait between polls for a job. */
export function setApiFetch(transport: ApiFetch, wait = waitForJob): void {
  apiFetch = transport;
  waitForJob = wait;
  lostWrites = createLostWrites();
  forgetSaves();
}

/**
 * A request for a workspace other than the chosen one gets no `generation`, because its response must not change the
 * chosen workspace's state.
 */
const scopeOf = (organizationId = auth.getOrganizationId()): Scope => ({
  organizationId,
  generation: organizationId === auth.getOrganizationId() ? auth.getGeneration?.() : undefined,
});

function urlOf(path: string, query: object = {}): string {
  const params = new URLSearchParams();
  for (const [key, value] of Object.entries(query as Query)) {
    for (const item of Array.isArray(value) ? value : [value]) {
      if (item !== undefined && item !== null && item !== "") params.append(key, String(item));
    }
  }
  const separator = path.includes("?") ? "&" : "?";
  return `${API_CONFIG.apiUrl}${API_CONFIG.apiPrefix}${path}${params.size ? separator + params : ""}`;
}

function headersOf(options: RequestOptions, { organizationId }: Scope) {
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
    response = await apiFetch(urlOf(path, options.query), {
      method,
      headers: headersOf(options, scope),
      body: form ?? (body === undefined ? undefined : JSON.stringify(body)),
      signal,
      cache: "no-store",
    });
  } catch (failure) {
    throw await transportFailure(failure, signal);
  }

  const isCurrent = auth.getGeneration?.() === scope.generation;
  const dataMode = parseDataMode(response.headers.get("x-zanquill-data-mode"));
  if (dataMode && isCurrent) setDataMode(dataMode);
  if (response.ok) return response;

  const { status, headers } = response;
  const content = parseJson(await response.text());
  // The response may come from a gateway, a firewall or a network's sign-in page instead of the service.
  const isOwnWord = (isRecord(content) && "detail" in content) || WITHOUT_DETAIL.includes(status);
  if (status < 500 && !isOwnWord) throw unreadableAnswer(0, { retryable: true });
  const error = toApiError(status, content, headers.get("Retry-After"));
  if (error.kind === "unauthorized" && !anonymous && isCurrent) auth.onUnauthorized?.(error);
  throw error;
}

/** Rejects if the service can't be reached. A running service responds to this request immediately. */
function probe(signal?: AbortSignal): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(reject, PROBE_WAIT_MS);
    apiFetch(`${API_CONFIG.apiUrl}/health`, { method: "HEAD", headers: {}, signal, cache: "no-store" })
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

async function transportFailure(failure: unknown, signal?: AbortSignal): Promise<unknown> {
  if (isAbort(failure)) return failure;
  if (isRefusal(failure)) {
    const message = failure.message === RESPONSE_TOO_LARGE ? TOO_MUCH_AT_ONCE : failure.message;
    return new ApiError("unknown", 0, message, { detail: { retryable: false } });
  }
  try {
    await probe(signal);
  } catch (probeFailure) {
    if (isAbort(probeFailure)) return probeFailure;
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
type Outcome<T> = { answer: T } | { refusal: ApiError };

const placeOf = (place: Place): Path => (typeof place === "string" ? { url: place } : place);

/**
 * Returns the IDs of the records that a request changes. Saves of the same record wait for each other. A new record has
 * no ID yet.
 */
function recordsOf(method: Method, { url, record }: Path, { records }: RequestOptions): readonly string[] {
  if (records) return records;
  if (record !== undefined) return [record];
  return method === "POST" ? [] : [url.replace(/\?.*/, "")];
}

/** Adds an idempotency key, unless the headers already have one. */
const withKey = (headers: Record<string, string>, key: string) =>
  Object.keys(headers).some((name) => name.toLowerCase() === "idempotency-key")
    ? headers
    : { ...headers, "Idempotency-Key": key };

type Read<T> = (response: Response, scope: Scope) => Promise<Outcome<T>>;

/**
 * Sends a request and reads its response. A request that changes something waits for earlier saves of the same record.
 */
async function exchange<T>(method: Method, place: Path, options: RequestOptions, read: Read<T>): Promise<T> {
  const scope = scopeOf(options.workspaceId);
  if (method === "GET")
    return answerOf(await read(await apiRequest(method, place.url, options, scope), scope));
  if (options.onlyAsks || options.anonymous) return write(method, place, options, scope, read);
  return inOrder(
    recordsOf(method, place, options),
    (save) => {
      // Don't send the request if the user has switched to another workspace in the meantime.
      if (scope.generation !== undefined) stopUnless(() => auth.getGeneration?.() === scope.generation);
      save.isSent = true;
      // Jobs can take a long time, so other saves don't wait for them.
      return write(method, place, options, scope, read, () => save.end(true));
    },
    options.toAmazon,
  );
}

function answerOf<T>(outcome: Outcome<T>): T {
  if ("refusal" in outcome) throw outcome.refusal;
  return outcome.answer;
}

async function write<T>(
  method: Method,
  place: Path,
  options: RequestOptions,
  scope: Scope,
  read: Read<T>,
  onJob?: () => void,
): Promise<T> {
  const { query, body, form, headers = {}, onlyAsks, sets } = options;
  // Identifies the request. The session isn't part of this, because a form can be restored and sent again after a new
  // sign-in.
  const what = JSON.stringify([
    scope.organizationId,
    method,
    place.url,
    query,
    form ? formSummary(form) : body,
  ]);
  const isOnce = method === "POST" && !sets;
  const lostKey = lostWrites.keyOf(what);
  const key = (isOnce && lostKey) || newIdempotencyKey();

  let response: Response | undefined;
  let outcome: Outcome<T>;
  try {
    response = await apiRequest(method, place.url, { ...options, headers: withKey(headers, key) }, scope);
    if (response.status === 202) onJob?.();
    outcome = await read(response, scope);
  } catch (failure) {
    if (response || !isRefused(failure)) {
      const isContent = body !== undefined || form !== undefined;
      const until = isContent && !onlyAsks ? Number.POSITIVE_INFINITY : Date.now() + RESEND_WINDOW_MS;
      lostWrites.lose(what, { key, place, until, onlyAsks });
      throw failure;
    }
    // If an earlier attempt has deleted the record but its response was lost, this 404 means success.
    const isGone = method === "DELETE" && failure.status === 404 && lostKey !== undefined;
    const isEnough = isGone && !(await answerCheck)(method, place.url, undefined);
    outcome = isEnough ? { answer: undefined as T } : { refusal: failure };
  } finally {
    if (!onlyAsks) lostWrites.endQuestions();
  }
  lostWrites.answered(what, "answer" in outcome && !isOnce ? place : undefined);
  return answerOf(outcome);
}

/** The function that checks responses. It loads separately, because it's too large for the initial bundle. */
const answerCheck = import("virtual:answer-shapes").then((shapes) => createAnswerCheck(shapes.default));

/**
 * Whether a response is `{}`, `[]` or `null`. These don't prove that a write was saved. Any other response does, even
 * an empty body.
 */
const isHollow = (answer: unknown) => typeof answer === "object" && Object.keys(answer ?? {}).length === 0;

const requestJson = <T>(method: Method, place: Path, options: RequestOptions = {}) =>
  exchange(method, place, options, async (response, scope) => {
    const text = await response.text();
    const answer = parseJson(text);
    if (answer === undefined && text !== "") throw unreadableAnswer(response.status, { retryable: false });
    const outcome: Outcome<unknown> =
      response.status === 202 && isJobHandle(answer)
        ? await pollJob(answer, scope, options.signal)
        : { answer };
    if ("refusal" in outcome) return outcome;
    const misfitOf = await answerCheck;
    const needsReceipt = options.body !== undefined && !options.onlyAsks && !options.mayAnswerEmpty;
    const at =
      needsReceipt && isHollow(outcome.answer) ? "answer" : misfitOf(method, place.url, outcome.answer);
    if (at) throw unreadableAnswer(response.status, { retryable: true, at });
    return outcome as Outcome<T>;
  });

const requestFile = (method: Method, place: Place, options: RequestOptions = {}) =>
  exchange<FileAnswer>(method, placeOf(place), options, async (response) => {
    const filename = fileNameFromDisposition(response.headers.get("Content-Disposition"));
    // Without a file name, JSON or HTML is a message, such as a gateway's error page. Don't save it as the file.
    const isMessage = !filename && /\b(json|html)\b/i.test(response.headers.get("Content-Type") ?? "");
    if (isMessage || response.status === 204) throw unreadableAnswer(response.status, { retryable: true });
    return { answer: { blob: await response.blob(), filename } };
  });

const isJobHandle = (answer: unknown): answer is JobHandle =>
  isRecord(answer) && typeof answer.job_id === "string" && typeof answer.status_url === "string";

async function pollJob(
  { status_url }: JobHandle,
  scope: Scope,
  signal?: AbortSignal,
): Promise<Outcome<unknown>> {
  const path = status_url.replace(/^\/api\/v1(?=\/)/, "");
  let interval = 1000;
  let askedToWait = 0;
  // Add up the waits instead of using the clock, because the computer may have been asleep.
  for (let waited = 0; waited + askedToWait < JOB_WAIT_MS; ) {
    const wait = Math.max(interval, askedToWait);
    await waitForJob(wait);
    waited += wait;
    interval = Math.min(interval * 1.5, 10_000);
    askedToWait = 0;
    let response: Response;
    try {
      response = await apiRequest("GET", path, { signal }, scope);
    } catch (failure) {
      // A failed poll doesn't mean that the job has failed.
      if (!isApiError(failure) || !PASSING.includes(failure.kind)) throw failure;
      askedToWait = (failure.retryAfter ?? 0) * 1000;
      continue;
    }
    const job = parseJson(await response.text());
    if (!isRecord(job)) continue;
    if (job.status === "succeeded") return { answer: job.result ?? undefined };
    if (job.status === "failed") {
      const status = typeof job.result_status === "number" ? job.result_status : 500;
      const body = job.result ?? { detail: textOf(job.error) || "The job failed" };
      return { refusal: toApiError(status, body) };
    }
  }
  throw new ApiError("server", 504, "The operation is still running. Check back shortly.");
}

const jsonVerb =
  (method: Method) =>
  <Answer = unknown>(place: Place, options?: RequestOptions) =>
    requestJson<NoInfer<Answer>>(method, placeOf(place), options);

/**
 * The page sends all its requests to the service through this client. Paths are relative to the API root and can
 * include a query. If a response doesn't match its operation's type, the request fails, so views never see it.
 */
export const apiClient = {
  get: jsonVerb("GET"),
  post: jsonVerb("POST"),
  put: jsonVerb("PUT"),
  patch: jsonVerb("PATCH"),
  delete: jsonVerb("DELETE"),
  blob: (place: Place, options?: RequestOptions) => requestFile("GET", place, options),
  blobPost: (place: Place, options?: RequestOptions) => requestFile("POST", place, options),
};
