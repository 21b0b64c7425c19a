import { isRefusal } from "#shared/limits.ts";
import { ApiError, isAbort, isRecord, toApiError } from "./api-error.ts";
import { API_CONFIG } from "./config.ts";
import { parseDataMode, setDataMode } from "./data-mode.ts";
import { fileNameFromDisposition } from "./files.ts";

export { ApiError, type ApiErrorKind, type FieldError, isApiError, isNotRun } from "./api-error.ts";
export { API_CONFIG } from "./config.ts";

export interface ApiAuthProvider {
  getToken: () => string | null | undefined;
  getOrganizationId: () => string | null | undefined;
  /** Changes whenever the session or the chosen workspace does. */
  getGeneration?: () => number;
  onUnauthorized?: (error: ApiError) => void;
}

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
}

interface FileAnswer {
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

interface JobStatus {
  status: string;
  result?: unknown;
  result_status?: number;
  error?: string;
}

/** How long the page waits for a deferred job: 15 minutes. */
const JOB_WAIT_MS = 900_000;
const UNREADABLE = { code: "unreadable_response", retryable: false };

let auth: ApiAuthProvider = { getToken: () => null, getOrganizationId: () => null };
let apiFetch: ApiFetch = (url, init) => fetch(url, init);
let waitForJob = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

export function setAuthProvider(provider: ApiAuthProvider): void {
  auth = provider;
}

/** How requests travel, and how the time between two questions about a job goes by. */
export function setApiFetch(transport: ApiFetch, wait = waitForJob): void {
  apiFetch = transport;
  waitForJob = wait;
}

/** Lets the service recognise a write that is sent again. */
export const newIdempotencyKey = (): string =>
  `ui-${globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`}`;

const currentScope = (): Scope => ({
  organizationId: auth.getOrganizationId(),
  generation: auth.getGeneration?.(),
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

function headersOf(method: Method, options: RequestOptions, { organizationId }: Scope) {
  const headers: Record<string, string> = { Accept: "application/json", ...options.headers };
  const hasKey = Object.keys(headers).some((name) => name.toLowerCase() === "idempotency-key");
  if (method !== "GET" && !hasKey) headers["Idempotency-Key"] = newIdempotencyKey();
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
  options: RequestOptions = {},
  scope: Scope = currentScope(),
): Promise<Response> {
  const { body, form, signal, anonymous } = options;
  let response: Response;
  try {
    response = await apiFetch(urlOf(path, options.query), {
      method,
      headers: headersOf(method, options, scope),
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

  const error = toApiError(
    response.status,
    parseJson(await response.text()),
    response.headers.get("Retry-After"),
  );
  if (error.kind === "unauthorized" && !anonymous && isCurrent) auth.onUnauthorized?.(error);
  throw error;
}

async function transportFailure(failure: unknown, signal?: AbortSignal): Promise<unknown> {
  if (isAbort(failure)) return failure;
  if (isRefusal(failure)) return new ApiError("unknown", 0, failure.message);
  try {
    await apiFetch(`${API_CONFIG.apiUrl}/health`, { method: "HEAD", headers: {}, signal, cache: "no-store" });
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
    { detail: UNREADABLE },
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

async function requestJson<T>(method: Method, path: string, options: RequestOptions = {}): Promise<T> {
  const scope = currentScope();
  const response = await apiRequest(method, path, options, scope);
  const text = await response.text();
  const answer = parseJson(text);
  if (answer === undefined && text !== "") {
    throw new ApiError(
      "server",
      response.status,
      "Zanquill couldn't read the API's answer. Try again shortly; if it keeps happening, contact support.",
      { detail: UNREADABLE },
    );
  }
  if (response.status === 202 && isJobHandle(answer)) {
    return (await pollJob(answer, scope, options.signal)) as T;
  }
  return answer as T;
}

async function requestFile(method: Method, path: string, options?: RequestOptions): Promise<FileAnswer> {
  const response = await apiRequest(method, path, options);
  return {
    blob: await response.blob(),
    filename: fileNameFromDisposition(response.headers.get("Content-Disposition")),
  };
}

const isJobHandle = (answer: unknown): answer is JobHandle =>
  isRecord(answer) && typeof answer.job_id === "string" && typeof answer.status_url === "string";

async function pollJob({ status_url }: JobHandle, scope: Scope, signal?: AbortSignal): Promise<unknown> {
  const deadline = Date.now() + JOB_WAIT_MS;
  const path = status_url.replace(/^\/api\/v1(?=\/)/, "");
  let interval = 1000;
  while (Date.now() < deadline) {
    await waitForJob(interval);
    interval = Math.min(interval * 1.5, 10_000);
    const response = await apiRequest("GET", path, { signal }, scope);
    const job = (await response.json()) as JobStatus;
    if (job.status === "succeeded") return job.result;
    if (job.status === "failed") {
      throw toApiError(job.result_status ?? 500, job.result ?? { detail: job.error || "The job failed" });
    }
  }
  throw new ApiError("server", 504, "The operation is still running. Check back shortly.");
}

/** The page's one way to the service. Paths are those below the API root and may carry a query of their own. */
export const apiClient = {
  get: <T>(path: string, options?: RequestOptions) => requestJson<T>("GET", path, options),
  post: <T>(path: string, options?: RequestOptions) => requestJson<T>("POST", path, options),
  put: <T>(path: string, options?: RequestOptions) => requestJson<T>("PUT", path, options),
  patch: <T>(path: string, options?: RequestOptions) => requestJson<T>("PATCH", path, options),
  delete: <T>(path: string, options?: RequestOptions) => requestJson<T>("DELETE", path, options),
  blob: (path: string, options?: RequestOptions) => requestFile("GET", path, options),
  blobPost: (path: string, options?: RequestOptions) => requestFile("POST", path, options),
};
