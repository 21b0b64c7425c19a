import { setImmediate as turn } from "node:timers/promises";
import { act, waitFor } from "@testing-library/react";
import { onTestFailed, vi } from "vitest";
import { API_CONFIG } from "#core/api/config.ts";
import type { ApiProxyResponse, ApiRequest } from "#shared/ipc.ts";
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

export interface HeldAnswer {
  /** Sends the response to the page, and waits until the page has processed it. */
  release(): Promise<void>;
  /** Drops the response, as if the connection had failed after the service did the work. */
  lose(): Promise<void>;
}

function describe({ method, url, headers = {}, body }: ApiRequest): SentRequest {
  const { pathname, searchParams } = new URL(url);
  const valuesOf = (key: string) => searchParams.getAll(key);
  return {
    method,
    path: pathname.replace(API_CONFIG.apiPrefix, ""),
    query: Object.fromEntries(
      [...searchParams].map(([key, value]) => [key, valuesOf(key).length > 1 ? valuesOf(key) : value]),
    ),
    body:
      body?.kind === "form"
        ? Object.fromEntries(body.parts.map((it) => [it.name, it.kind === "text" ? it.value : it.filename]))
        : body && JSON.parse(body.text),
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
  const refusals: string[] = [];
  const holds: { call: string; arrive(): void; end: Promise<void> }[] = [];
  let underWay = 0;
  let quietTurns = 0;
  let isOpen = true;
  onTestFailed(() => {
    if (refusals.length) console.log(`The service refused:\n${refusals.join("\n")}`);
  });

  /** Counts the work as a running request until its promise settles. */
  async function track<T>(work: Promise<T>): Promise<T> {
    underWay++;
    try {
      return await work;
    } finally {
      underWay--;
      quietTurns = 0;
    }
  }

  async function carry(request: ApiRequest, send: () => Promise<ApiProxyResponse>) {
    const sent = describe(request);
    requests.push(sent);
    const index = holds.findIndex(({ call }) => matches(call, sent));
    const [held] = index < 0 ? [] : holds.splice(index, 1);
    const response = await send();
    if (response.status >= 400) {
      refusals.push(
        `${sent.method} ${sent.path}: ${response.status} ${new TextDecoder().decode(response.body)}`,
      );
    }
    held?.arrive();
    await held?.end;
    // Never return a response after its test has ended, or it would reach the next test.
    return isOpen ? response : new Promise<never>(() => {});
  }

  /**
   * Waits until all requests have a response and the page has rendered, except for responses that are held back or
   * never sent.
   */
  async function settled(): Promise<void> {
    for (quietTurns = 0; isOpen && quietTurns < QUIET_TURNS; quietTurns = underWay ? 0 : quietTurns + 1) {
      await act(async () => {
        await turn();
        if (vi.isFakeTimers()) await vi.advanceTimersByTimeAsync(1);
      });
    }
  }

  /** Holds back the response to the next matching request. The service still does the work immediately. */
  function hold(call: string): HeldAnswer {
    let hasArrived = false;
    const end = Promise.withResolvers<void>();
    holds.push({ call, arrive: () => (hasArrived = true), end: end.promise });
    const ending = (finish: () => void) => async () => {
      await waitFor(() => {
        if (!hasArrived) throw new Error(`The page never sent ${call}`);
      });
      finish();
      await settled();
    };
    return { release: ending(end.resolve), lose: ending(() => end.reject(new Error("fetch failed"))) };
  }

  return {
    track,
    carry,
    settled,
    hold,
    /** The page's requests so far, oldest first. Pass a call such as "PATCH /leads/*" to get only those. */
    sent: (call = "*") => requests.filter((request) => matches(call, request)),
    close() {
      isOpen = false;
    },
  };
}

export type Traffic = ReturnType<typeof createTraffic>;
