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
  /** Changes whenever the session or the chosen workspace does. */
  getGeneration?: () => number;
  onUnauthorized?: (error: ApiError) => void;
}

/** A plain text has no id in it. */
type Place = string | Path;
type QueryValue = string | number | boolean | null | undefined;
type Query = Record<string, QueryValue | readonly QueryValue[]>;

export interface RequestOptions {
  /** Absent, null and empty values are left out; a list repeats its key. */
  query?: object;
  body?: unknown;
  /** Wins over `body`. */
  form?: FormData;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** Sent without session and workspace. */
  anonymous?: boolean;
  /**
   * A POST that previews, checks or fetches. It stores nothing that a person has made up, so it waits for no save, and
   * none waits for it.
   */
  onlyAsks?: boolean;
  /** A POST that sets something, as a PUT does. What makes, sends or spends something happens once instead. */
  sets?: boolean;
  /** The ids of what it changes, if its path doesn't name that. */
  records?: readonly string[];
  /** It makes Amazon take over what is stored, so it isn't sent if an earlier save of that failed. */
  toAmazon?: boolean;
  /** A write with a body for which `{}` is a proper answer. */
  mayAnswerEmpty?: boolean;
  /** In place of the chosen workspace: for what goes on after that one was left. */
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

/** The workspace and session a request was started in. The polls of its job stay in them. */
interface Scope {
  organizationId?: string | null;
  generation?: number;
}

interface JobHandle {
  job_id: string;
  status_url: string;
}

/** How long the page waits for a deferred job: 15 minutes. */
const JOB_WAIT_MS = 900_000;
/** After this time the same question or command is meant anew, also if the answer was lost. */
const PRESSED_ANEW_MS = 300_000;
const PROBE_WAIT_MS = 5000;
/** The failures of one question about a job after which the next may be answered. */
const PASSING: ApiErrorKind[] = ["network", "rate_limited", "server"];
/** The refusals that the service may send without a `detail`. */
const WITHOUT_DETAIL = [401, 429];
const TOO_MUCH_AT_ONCE =
  "There is more of this than Zanquill can load at once. Trying again won't help: please contact support.";

let auth: ApiAuthProvider = { getToken: () => null, getOrganizationId: () => null };
let apiFetch: ApiFetch = (url, init) => fetch(url, init);
let lostWrites = createLostWrites();
let waitForJob = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

export function setAuthProvider(provider: ApiAuthProvider): void {
  auth = provider;
}

/** How requests travel, and how the time between two questions about a job goes by. */
export function setApiFetch(transport: ApiFetch, wait = waitForJob): void {
  apiFetch = transport;
  waitForJob = wait;
  lostWrites = createLostWrites();
  forgetSaves();
}

/** What is answered for another workspace says nothing of the chosen one. */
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
  // Gateways, firewalls and the sign-in pages of a network answer in the service's place, and know nothing of it.
  const isOwnWord = (isRecord(content) && "detail" in content) || WITHOUT_DETAIL.includes(status);
  if (status < 500 && !isOwnWord) throw unreadableAnswer(0, { retryable: true });
  const error = toApiError(status, content, headers.get("Retry-After"));
  if (error.kind === "unauthorized" && !anonymous && isCurrent) auth.onUnauthorized?.(error);
  throw error;
}

/** Fails unless the service is there. One that is answers this at once. */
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

/** The parsed text, or nothing when it is no JSON. */
function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** What a request came to. A failed job is an answer too. */
type Outcome<T> = { answer: T } | { refusal: ApiError };

const placeOf = (place: Place): Path => (typeof place === "string" ? { url: place } : place);

/** Nothing waits for a new record, and it waits for nothing. */
function recordsOf(method: Method, { url, record }: Path, { records }: RequestOptions): readonly string[] {
  if (records) return records;
  if (record !== undefined) return [record];
  return method === "POST" ? [] : [url.replace(/\?.*/, "")];
}

/** The headers of a write. One that brings a key keeps it. */
const withKey = (headers: Record<string, string>, key: string) =>
  Object.keys(headers).some((name) => name.toLowerCase() === "idempotency-key")
    ? headers
    : { ...headers, "Idempotency-Key": key };

type Read<T> = (response: Response, scope: Scope) => Promise<Outcome<T>>;

/** Sends a request and reads its answer. One that changes something waits for its turn. */
async function exchange<T>(method: Method, place: Path, options: RequestOptions, read: Read<T>): Promise<T> {
  const scope = scopeOf(options.workspaceId);
  if (method === "GET")
    return answerOf(await read(await apiRequest(method, place.url, options, scope), scope));
  if (options.onlyAsks || options.anonymous) return write(method, place, options, scope, read);
  return inOrder(
    recordsOf(method, place, options),
    (save) => {
      // While it waited, the person may have chosen another workspace.
      if (scope.generation !== undefined) stopUnless(() => auth.getGeneration?.() === scope.generation);
      save.isSent = true;
      // A job takes its time, and nobody waits for it.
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
  // The same after a new sign-in, to which forms come back.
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
      const until = isContent && !onlyAsks ? Number.POSITIVE_INFINITY : Date.now() + PRESSED_ANEW_MS;
      lostWrites.lose(what, { key, place, until, onlyAsks });
      throw failure;
    }
    // The request whose answer was lost has deleted it.
    const isGone = method === "DELETE" && failure.status === 404 && lostKey !== undefined;
    const isEnough = isGone && !(await answerCheck)(method, place.url, undefined);
    outcome = isEnough ? { answer: undefined as T } : { refusal: failure };
  } finally {
    if (!onlyAsks) lostWrites.endQuestions();
  }
  lostWrites.answered(what, "answer" in outcome && !isOnce ? place : undefined);
  return answerOf(outcome);
}

/** Too large for the first script; it is there by the time of the first answer. */
const answerCheck = import("virtual:answer-shapes").then((shapes) => createAnswerCheck(shapes.default));

/** `{}`, `[]` and `null` don't show that a write was kept. Any other answer does, also one without content. */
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
    // Such as a gateway's own page, which would be saved under the name of the export.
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
  // By the clock a computer that slept would have no time left.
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
      // It says nothing of the job, which goes on meanwhile.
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
 * The page's one way to the service. Paths are those below the API root and may carry a query of their own. An
 * answer that isn't of the type that its operation names fails as unreadable, and so reaches no view.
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
