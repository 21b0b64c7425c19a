import { setImmediate as waitForNextTurn } from "node:timers/promises";
import { act, waitFor } from "@testing-library/react";
import { onTestFailed, vi } from "vitest";
import { API_CONFIG } from "#core/api/config.ts";
import type { ApiProxyResponse, ApiRequest, FormPart } from "#shared/ipc.ts";
import { parseCall } from "./test-service.ts";

export interface SentRequest {
  method: string;
  /** The path below the API root, without the query. */
  path: string;
  /** The query parameters. Repeated parameters have a list of values. */
  query: Record<string, string | string[]>;
  /** The JSON value, or the parts of a form by name. Files are replaced by their names. */
  body: unknown;
  headers: Record<string, string>;
}

export interface HeldResponse {
  /** Sends the response to the page, and waits until the page has processed it. */
  release(): Promise<void>;
  /** Drops the response, as if the connection had failed after the service did the work. */
  lose(): Promise<void>;
}

function readSentBody(body: ApiRequest["body"]): unknown {
  if (body?.kind !== "form") return body && JSON.parse(body.text);
  const getPartValue = (part: FormPart) => (part.kind === "text" ? part.value : part.filename);
  return Object.fromEntries(body.parts.map((part) => [part.name, getPartValue(part)]));
}

function toSentRequest({ method, url, headers = {}, body }: ApiRequest): SentRequest {
  const { pathname, searchParams } = new URL(url);
  const getValues = (key: string) => searchParams.getAll(key);
  return {
    method,
    path: pathname.replace(API_CONFIG.apiPrefix, ""),
    query: Object.fromEntries(
      [...searchParams].map(([key, value]) => [key, getValues(key).length > 1 ? getValues(key) : value]),
    ),
    body: readSentBody(body),
    headers,
  };
}

/** Whether a request matches a call such as "POST /leads", or "/leads" for any method. `*` matches any text. */
function matches(call: string, request: SentRequest): boolean {
  const { method = request.method, path } = parseCall(call);
  const pattern = path.replace(/[^\w*/-]/g, "\\$&").replaceAll("*", ".*");
  return method === request.method && new RegExp(`^${pattern}$`).test(request.path);
}

/** The page counts as settled after this many turns of the event loop without a running request. */
const QUIET_TURNS = 3;

/** Records and controls the requests between the page and the service. */
export function createTraffic() {
  const requests: SentRequest[] = [];
  const failures: string[] = [];
  const holds: { call: string; markAsArrived(): void; released: Promise<void> }[] = [];
  let runningCount = 0;
  let quietTurns = 0;
  let isOpen = true;
  onTestFailed(() => {
    if (failures.length) console.log(`The service refused:\n${failures.join("\n")}`);
  });

  /** Counts the work as a running request until its promise settles. */
  async function track<T>(work: Promise<T>): Promise<T> {
    runningCount++;
    try {
      return await work;
    } finally {
      runningCount--;
      quietTurns = 0;
    }
  }

  async function handleRequest(request: ApiRequest, send: () => Promise<ApiProxyResponse>) {
    const sentRequest = toSentRequest(request);
    requests.push(sentRequest);
    const matchingHold = holds.find(({ call }) => matches(call, sentRequest));
    if (matchingHold) holds.splice(holds.indexOf(matchingHold), 1);
    const response = await send();
    if (response.status >= 400) {
      failures.push(
        `${sentRequest.method} ${sentRequest.path}: ${response.status} ${new TextDecoder().decode(response.body)}`,
      );
    }
    matchingHold?.markAsArrived();
    await matchingHold?.released;
    // Never return a response after its test has ended, or it would reach the next test.
    return isOpen ? response : new Promise<never>(() => {});
  }

  /**
   * Waits until all requests have a response and the page has rendered, except for responses that are held back or
   * never sent.
   */
  async function waitUntilSettled(): Promise<void> {
    quietTurns = 0;
    while (isOpen && quietTurns < QUIET_TURNS) {
      await act(async () => {
        await waitForNextTurn();
        if (vi.isFakeTimers()) await vi.advanceTimersByTimeAsync(1);
      });
      quietTurns = runningCount > 0 ? 0 : quietTurns + 1;
    }
  }

  /** Holds back the response to the next matching request. The service still does the work immediately. */
  function holdResponse(call: string): HeldResponse {
    let hasArrived = false;
    const deferred = Promise.withResolvers<void>();
    holds.push({ call, markAsArrived: () => (hasArrived = true), released: deferred.promise });
    const finishWith = (finish: () => void) => async () => {
      await waitFor(() => {
        if (!hasArrived) throw new Error(`The page never sent ${call}`);
      });
      finish();
      await waitUntilSettled();
    };
    return {
      release: finishWith(deferred.resolve),
      lose: finishWith(() => deferred.reject(new Error("fetch failed"))),
    };
  }

  return {
    track,
    handleRequest,
    waitUntilSettled,
    holdResponse,
    /** The page's requests so far, oldest first. Pass a call such as "PATCH /leads/*" to get only those. */
    getRequests: (call = "*") => requests.filter((request) => matches(call, request)),
    close() {
      isOpen = false;
    },
  };
}

export type Traffic = ReturnType<typeof createTraffic>;
