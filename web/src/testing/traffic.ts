import { setImmediate as turn } from "node:timers/promises";
import { act, waitFor } from "@testing-library/react";
import { onTestFailed, vi } from "vitest";
import { API_CONFIG } from "#core/api/config.ts";
import type { ApiProxyResponse, ApiRequest } from "#shared/ipc.ts";
import { parseCall } from "./test-service.ts";

export interface SentRequest {
  method: string;
  /** Below the API root, without the query. */
  path: string;
  /** A key that is repeated has a list. */
  query: Record<string, string | string[]>;
  /** The JSON value, or a form's parts by name, with a file's name for the file. */
  body: unknown;
  headers: Record<string, string>;
}

export interface HeldAnswer {
  /** Lets the answer reach the page, and waits until the page has dealt with it. */
  release(): Promise<void>;
  /** The service has done the work, but the page never learns of it. */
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

/** "POST /leads" or "/leads" for every method; a "*" stands for any text. */
function matches(call: string, request: SentRequest): boolean {
  const { method = request.method, path } = parseCall(call);
  const pattern = path.replace(/[^\w*/-]/g, "\\$&").replaceAll("*", ".*");
  return method === request.method && new RegExp(`^${pattern}$`).test(request.path);
}

/** After so many turns of the event loop without a request, the page has nothing more to ask. */
const QUIET_TURNS = 3;

/** Everything that travels between the page and the service. */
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

  /** Counts as a request under way for as long as it lasts. */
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
    // What ends after its test must not reach the next one.
    return isOpen ? response : new Promise<never>(() => {});
  }

  /** Waits until every request is answered, but for those held or left silent, and the answers are drawn. */
  async function settled(): Promise<void> {
    for (quietTurns = 0; isOpen && quietTurns < QUIET_TURNS; quietTurns = underWay ? 0 : quietTurns + 1) {
      await act(async () => {
        await turn();
        if (vi.isFakeTimers()) await vi.advanceTimersByTimeAsync(1);
      });
    }
  }

  /** Keeps back the answer to the next such request; the service carries it out at once. */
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
    /** The page's requests so far, oldest first: all, or those like "PATCH /leads/*". */
    sent: (call = "*") => requests.filter((request) => matches(call, request)),
    close() {
      isOpen = false;
    },
  };
}

export type Traffic = ReturnType<typeof createTraffic>;
