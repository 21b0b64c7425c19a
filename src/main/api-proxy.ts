/*
 * Forwards a page's request to the API and returns the answer as plain data. `proxyApiRequest`
 * checks the payload, URL and headers, sends the request with a token, retries once after a 401 if
 * a refresh succeeds, and reads the body up to a size limit. The session's generation, captured at
 * the start, ties these steps to one session, and one abort signal limits the whole exchange.
 * `trackRequest` creates such a signal for a page's request and needs its `release` called once
 * the request is over.
 */
import {
  type ApiProxyResponse,
  type ApiRequest,
  type ApiRequestBody,
  ApiRequestSchema,
  type Bytes,
  RequestIdSchema,
} from "#shared/ipc.ts";
import { MAX_RESPONSE_BYTES, MAX_UPLOAD_BYTES, RESPONSE_TOO_LARGE } from "#shared/limits.ts";
import type { AuthManager } from "./auth.ts";
import { readPayload } from "./payload.ts";
import { originOf } from "./security.ts";
import type { HttpCall } from "./user-agent.ts";

/**
 * Compared with lower-cased names, so entries must be lower case. An `Authorization` header from
 * the page is dropped, which leaves `send` as the one place that sets it.
 */
const REQUEST_HEADER_ALLOWLIST = [
  "accept",
  "content-type",
  "x-organization-id",
  "idempotency-key",
  "x-request-id",
];

const RESPONSE_HEADER_ALLOWLIST = [
  "content-type",
  "content-disposition",
  "retry-after",
  "x-zanquill-data-mode",
  "x-request-id",
  "x-zq-command",
  "x-zq-replayed",
];

/**
 * Covers the whole exchange, including the token, the retry and the body, because the timeout
 * signal is created once per call.
 */
const TIMEOUT_MS = 60_000;

/** A request or response that breaks the proxy's rules. */
export class ProxyRejected extends Error {
  override name = "ProxyRejected";
}

export class SessionChanged extends Error {
  override name = "SessionChanged";
  constructor() {
    super("The session changed before the request could be completed");
  }
}

export interface ProxyDependencies {
  apiBaseUrl: string;
  auth: Pick<AuthManager, "generation" | "accessToken" | "refresh" | "handleUnauthorized">;
  apiFetch: HttpCall;
  signal?: AbortSignal;
  timeoutMs?: number;
}

/**
 * Sends a request from the page to the service, with the session's token. Returns error statuses like any
 * other response.
 */
export async function proxyApiRequest(
  payload: ApiRequest,
  { apiBaseUrl, auth, apiFetch, signal, timeoutMs = TIMEOUT_MS }: ProxyDependencies,
): Promise<ApiProxyResponse> {
  const request = readPayload(ApiRequestSchema, payload);
  const { generation } = auth;
  const isSameSession = () => auth.generation === generation;
  const timeoutSignal = AbortSignal.timeout(timeoutMs);
  const abortSignal = signal ? AbortSignal.any([signal, timeoutSignal]) : timeoutSignal;

  const url = checkApiUrl(request.url, apiBaseUrl);
  const isForm = request.body?.kind === "form";
  const allowedHeaders = Object.entries(request.headers).filter(([name]) => {
    const key = name.toLowerCase();
    // Drop the content type of a form. `fetch` sets its own, which includes the boundary.
    if (isForm && key === "content-type") return false;
    return REQUEST_HEADER_ALLOWLIST.includes(key);
  });

  // Runs again for the retry, and asks for the token each time so that the second attempt carries
  // the refreshed one.
  const send = async () => {
    const token = await auth.accessToken();
    // `accessToken` ends the session if its refresh is refused, which moves the generation from 1
    // to 2, for example. Without this check the request would go out with no token or with another
    // session's.
    if (!isSameSession()) throw new SessionChanged();
    abortSignal.throwIfAborted();
    const headers = Object.fromEntries(allowedHeaders);
    if (token) headers.Authorization = `Bearer ${token}`;
    return apiFetch(url, {
      method: request.method,
      headers,
      body: request.body && buildBody(request.body),
      redirect: "error",
      signal: abortSignal,
    });
  };

  const sendWithRefresh = async (): Promise<ApiProxyResponse> => {
    let response = await send();
    // The session is checked again after `refresh`, because a sign-out may happen during that
    // wait. If the refresh returns false, the first 401 goes on to the page. If it throws, the
    // request fails and the session stays.
    if (response.status === 401 && isSameSession() && (await auth.refresh()) && isSameSession()) {
      response.body?.cancel().catch(() => {});
      response = await send();
    }
    const body = await readCapped(response);
    // Reached when no refresh was possible or the new token was refused too. Passing the
    // generation keeps a late 401 from ending a newer session.
    if (response.status === 401 && isSameSession()) {
      await auth.handleUnauthorized(getErrorDetail(body), generation);
    }
    return {
      status: response.status,
      statusText: response.statusText,
      headers: [...response.headers].filter(([name]) => RESPONSE_HEADER_ALLOWLIST.includes(name)),
      body,
    };
  };

  return rejectOnAbort(abortSignal, sendWithRefresh);
}

/**
 * Rejects when the signal aborts, but lets the work continue, because it may include a shared token refresh.
 */
function rejectOnAbort<T>(signal: AbortSignal, work: () => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    // An aborted signal doesn't fire `abort` again, so check it before listening. Thrown inside
    // the executor, the error becomes a rejection.
    signal.throwIfAborted();
    const handleAbort = () => reject(signal.reason);
    signal.addEventListener("abort", handleAbort, { once: true });
    work()
      .then(resolve, reject)
      .finally(() => signal.removeEventListener("abort", handleAbort));
  });
}

function checkApiUrl(address: string, apiBaseUrl: string): URL {
  const url = new URL(address);
  if (originOf(address) !== apiBaseUrl) {
    throw new ProxyRejected("Request to a host other than the Zanquill API");
  }
  if (url.username || url.password) throw new ProxyRejected("Credentials in URL");
  // `URL` has already resolved plain dots, so `/api/v1/../admin` arrives as `/api/admin` and fails
  // here.
  if (!url.pathname.startsWith("/api/v1/")) throw new ProxyRejected("Only /api/v1/ paths are allowed");
  // Refuse encoded dot segments too, because a server may decode them. `URL` only resolves plain ones.
  if (url.pathname.split(/\/|%2f|%5c/i).some((segment) => /^(\.|%2e){1,2}$/i.test(segment))) {
    // Splitting at encoded slashes exposes hidden segments: `/api/v1/a%2f..%2fb` yields `..`
    // between `a` and `b`, while a name such as `a..b` passes.
    throw new ProxyRejected("Path traversal");
  }
  return url;
}

function buildBody(body: ApiRequestBody): string | FormData {
  if (body.kind === "json") return body.text;
  const form = new FormData();
  let size = 0;
  for (const part of body.parts) {
    if (part.kind === "text") {
      form.append(part.name, part.value);
      continue;
    }
    size += part.data.length;
    if (size > MAX_UPLOAD_BYTES) {
      throw new ProxyRejected(`This upload exceeds the ${MAX_UPLOAD_BYTES / 2 ** 20} MB limit.`);
    }
    const type = part.type || "application/octet-stream";
    form.append(part.name, new File([part.data], part.filename, { type }));
  }
  return form;
}

async function readCapped(response: Response): Promise<Bytes> {
  const createSizeError = () => {
    response.body?.cancel().catch(() => {});
    return new ProxyRejected(RESPONSE_TOO_LARGE);
  };
  // A missing header counts as 0 and a malformed one as NaN, so both pass here and the loop below
  // does the counting.
  if (Number(response.headers.get("content-length")) > MAX_RESPONSE_BYTES) throw createSizeError();
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of response.body ?? []) {
    size += piece.length;
    // Leaving the loop also cancels the stream.
    if (size > MAX_RESPONSE_BYTES) throw new ProxyRejected(RESPONSE_TOO_LARGE);
    pieces.push(piece);
  }
  const body = new Uint8Array(size);
  let offset = 0;
  for (const piece of pieces) {
    body.set(piece, offset);
    offset += piece.length;
  }
  return body;
}

function getErrorDetail(body: Bytes): string {
  try {
    const { detail } = JSON.parse(new TextDecoder().decode(body));
    return typeof detail === "string" ? detail : "";
  } catch {
    return "";
  }
}

/** Running requests that the page can cancel, by page and request id. */
export type InflightRequests = Map<string, AbortController>;

export const getInflightKey = (senderId: number, requestId: string) => `${senderId}:${requestId}`;

/** Registers a request, and aborts an older one with the same id. */
export function trackRequest(inflight: InflightRequests, senderId: number, payload: unknown) {
  const { data: requestId } = RequestIdSchema.safeParse((payload as ApiRequest | undefined)?.requestId);
  if (!requestId) return { signal: undefined, release() {} };
  const key = getInflightKey(senderId, requestId);
  inflight.get(key)?.abort();
  const controller = new AbortController();
  inflight.set(key, controller);
  return {
    signal: controller.signal,
    release() {
      // An aborted older request may release its key after a newer one took it over. Comparing
      // controllers keeps the newer entry.
      if (inflight.get(key) === controller) inflight.delete(key);
    },
  };
}
