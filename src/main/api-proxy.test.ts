/*
 * Tests the proxy that sends the page's API requests with the session's token. A local HTTP server
 * plays the API, and each test sets how it responds. Where the request must not leave, or the body
 * is easier to inspect or create directly, a fake fetch function replaces the network. The session
 * is also a fake, whose generation number tells the proxy whether a new session has started in the
 * meantime. The last test covers the register of running requests, which is used to abort them.
 */
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ApiRequest } from "#shared/ipc.ts";
import { MAX_RESPONSE_BYTES } from "#shared/limits.ts";
import { type InflightRequests, type ProxyDependencies, proxyApiRequest, trackRequest } from "./api-proxy.ts";

let server: Server;
let apiBaseUrl: string;
let respond: RequestListener;
beforeEach(async () => {
  // Looks up the current listener on every request, so a test can replace it while the server
  // runs. Port 0 lets the system choose a free port.
  server = createServer((request, response) => respond(request, response)).listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  apiBaseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(() => {
  server.close();
  // Closing the server only stops new connections. Responses that a test left unfinished would
  // keep theirs open.
  server.closeAllConnections();
});

/** A session whose token is "t1", then "t2" after a refresh. */
function createSession() {
  const auth = {
    generation: 1,
    token: "t1" as string | null,
    accessToken: vi.fn(async () => auth.token),
    refresh: vi.fn(async () => {
      // The token is read on each call, so requests after a refresh get the new one.
      auth.token = "t2";
      return true;
    }),
    handleUnauthorized: vi.fn(async () => {}),
  };
  return auth;
}

/**
 * Passing undefined for the session selects a new default one. The dependencies can replace the
 * fetch function or add a signal or timeout.
 */
const send = (
  request: Partial<ApiRequest>,
  auth = createSession(),
  dependencies: Partial<ProxyDependencies> = {},
) =>
  proxyApiRequest(
    { method: "GET", url: `${apiBaseUrl}/api/v1/leads`, ...request },
    { apiBaseUrl, auth, apiFetch: fetch, ...dependencies },
  );

test("passes only allowed headers, in both directions", async () => {
  respond = (request, response) => {
    response.writeHead(207, { "X-Request-Id": "r1", "Set-Cookie": "a=b", "Content-Type": "text/plain" });
    response.end(JSON.stringify(request.headers));
  };
  const answer = await send({
    headers: { "X-Organization-Id": "o1", authorization: "Bearer forged", Cookie: "a=b" },
  });
  // The server returns the headers that it received as the body, so this shows what the proxy
  // really sent. The page's own authorization header was replaced.
  const seen = JSON.parse(new TextDecoder().decode(answer.body));
  expect(seen).toMatchObject({ "x-organization-id": "o1", authorization: "Bearer t1" });
  expect(seen).not.toHaveProperty("cookie");
  expect(answer.status).toBe(207);
  expect(answer.headers.sort()).toEqual([
    ["content-type", "text/plain"],
    ["x-request-id", "r1"],
  ]);
});

// HOST stands for the server's address, which is only known at run time. The first address differs
// from it just by port. A blob URL has the origin of the address inside it, so comparing origins
// wouldn't be enough. Parsing a URL resolves "..", which turns the fifth path into /api/admin, but
// it leaves encoded slashes as they are, so the last one needs its own check.
test.each([
  ["http://127.0.0.1:1/api/v1/leads", "Request to a host other than the Zanquill API"],
  ["blob:http://HOST/api/v1/leads", "Request to a host other than the Zanquill API"],
  ["http://user@HOST/api/v1/leads", "Credentials in URL"],
  ["http://HOST/health", "Only /api/v1/ paths are allowed"],
  ["http://HOST/api/v1/../admin", "Only /api/v1/ paths are allowed"],
  ["http://HOST/api/v1/x/..%2F..%2fadmin", "Path traversal"],
])("refuses a request to %s", async (address, message) => {
  const apiFetch = vi.fn();
  const url = address.replace("HOST", new URL(apiBaseUrl).host);
  await expect(send({ url }, undefined, { apiFetch })).rejects.toMatchObject({
    name: "ProxyRejected",
    message,
  });
  expect(apiFetch).not.toHaveBeenCalled();
});

test("doesn't follow redirects, which could leak the token", async () => {
  const paths: string[] = [];
  respond = (request, response) => {
    paths.push(request.url!);
    response.writeHead(302, { Location: "/api/v1/elsewhere" }).end();
  };
  await expect(send({})).rejects.toThrow();
  // The server saw only the first request and none to the new location.
  expect(paths).toEqual(["/api/v1/leads"]);
});

test("repeats a write that got a 401 with a new token and the same idempotency key", async () => {
  const seen: unknown[] = [];
  respond = async (request, response) => {
    const body = await new Response(request as never).text();
    seen.push([request.headers.authorization, request.headers["idempotency-key"], body]);
    // The request was already added to the list, so a length of 1 means the first attempt.
    response.writeHead(seen.length === 1 ? 401 : 201).end();
  };
  const auth = createSession();
  const body = { kind: "json", text: '{"a":1}' } as const;
  const answer = await send({ method: "POST", headers: { "Idempotency-Key": "k1" }, body }, auth);
  expect(answer.status).toBe(201);
  // Only the token may differ. With the same key, the service can recognize the second attempt as
  // the same write.
  expect(seen).toEqual([
    ["Bearer t1", "k1", '{"a":1}'],
    ["Bearer t2", "k1", '{"a":1}'],
  ]);
  expect(auth.handleUnauthorized).not.toHaveBeenCalled();
});

test("ends the session if it still gets a 401 after a refresh, unless a new session has started", async () => {
  respond = (_, response) => response.writeHead(401).end('{"detail":"MFA required"}');
  const auth = createSession();
  expect((await send({}, auth)).status).toBe(401);
  expect(auth.refresh).toHaveBeenCalledTimes(1);
  // The message comes from the detail field of the response, and 1 is the generation with which
  // the request started.
  expect(auth.handleUnauthorized).toHaveBeenCalledExactlyOnceWith("MFA required", 1);

  const replaced = createSession();
  respond = (_, response) => {
    // Simulates a new session that starts while the request is on its way. The 401 then belongs to
    // the old session and must not end the new one.
    replaced.generation++;
    response.writeHead(401).end();
  };
  expect((await send({}, replaced)).status).toBe(401);
  expect(replaced.refresh).not.toHaveBeenCalled();
  expect(replaced.handleUnauthorized).not.toHaveBeenCalled();
});

test("keeps the session if the token refresh fails because of the network", async () => {
  respond = (_, response) => response.writeHead(401).end();
  const auth = createSession();
  auth.refresh.mockRejectedValue(new TypeError("fetch failed"));
  // A failed connection says nothing about whether the session is valid, so the error goes to the
  // caller instead.
  await expect(send({}, auth)).rejects.toThrow("fetch failed");
  expect(auth.handleUnauthorized).not.toHaveBeenCalled();
});

test("sends nothing if the session ends first", async () => {
  const auth = createSession();
  const apiFetch = vi.fn();
  // The session ends while the proxy waits for the token, so the proxy must compare the generation
  // again after waiting.
  auth.accessToken.mockImplementation(async () => {
    auth.generation++;
    return null;
  });
  await expect(send({}, auth, { apiFetch })).rejects.toMatchObject({ name: "SessionChanged" });
  expect(apiFetch).not.toHaveBeenCalled();
});

test("the timeout includes the token refresh and reading the response", async () => {
  // A promise that never settles. Each case gets stuck at a different step: getting the token,
  // refreshing it after a 401, or reading the body.
  const never = new Promise<never>(() => {});
  const waiting = createSession();
  waiting.accessToken.mockReturnValue(never);
  const renewing = createSession();
  renewing.refresh.mockReturnValue(never);
  const refuse: RequestListener = (_, response) => response.writeHead(401).end();
  // Sends the headers and one byte but never ends the response, so fetch succeeds and only reading
  // the body hangs.
  const stall: RequestListener = (_, response) => response.writeHead(200).write("{");
  for (const [auth, listener] of [
    [waiting, refuse],
    [renewing, refuse],
    [createSession(), stall],
  ] as const) {
    respond = listener;
    await expect(send({}, auth, { timeoutMs: 60 })).rejects.toMatchObject({ name: "TimeoutError" });
  }
});

test("accepts responses of up to 50 MiB, with or without a declared length", async () => {
  const piece = new Uint8Array(2 ** 20);
  const sendWithExtraBytes = (extra: number, headers = {}) => {
    const body = new ReadableStream({
      start(stream) {
        // The limit is a multiple of 1 MiB, so the pieces add up to exactly the limit. The extra
        // bytes then decide whether the body is too large.
        for (let size = 0; size < MAX_RESPONSE_BYTES; size += piece.length) stream.enqueue(piece);
        stream.enqueue(new Uint8Array(extra));
        stream.close();
      },
    });
    return send({}, undefined, { apiFetch: async () => new Response(body, { headers }) });
  };
  expect((await sendWithExtraBytes(0)).body.length).toBe(MAX_RESPONSE_BYTES);
  await expect(sendWithExtraBytes(1)).rejects.toMatchObject({
    name: "ProxyRejected",
    message: "Response too large",
  });
  // The body itself would fit here, so the refusal must come from the declared length.
  await expect(sendWithExtraBytes(0, { "content-length": `${MAX_RESPONSE_BYTES + 1}` })).rejects.toThrow(
    "Response too large",
  );
});

test("sends a form with up to 10 MiB of files", async () => {
  let form: FormData | undefined;
  const apiFetch = async (url: string | URL, init?: RequestInit) => {
    // Parses the sent body again. The page's Content-Type has no boundary, so this only works if
    // the proxy sends a header that matches the body it built.
    form = await new Request(url, init).formData();
    return new Response();
  };
  const createFilePart = (bytes: number) =>
    ({ kind: "file", name: "f", filename: "ä.csv", type: "", data: new Uint8Array(bytes) }) as const;
  const post = (...parts: ReturnType<typeof createFilePart>[]) =>
    send(
      {
        method: "POST",
        headers: { "Content-Type": "multipart/form-data" },
        body: { kind: "form", parts: [{ kind: "text", name: "note", value: "hello" }, ...parts] },
      },
      undefined,
      { apiFetch },
    );
  // The two files add up to exactly 10 MiB. The text field doesn't count towards the limit.
  await post(createFilePart(3), createFilePart(10 * 2 ** 20 - 3));
  expect(form?.get("note")).toBe("hello");
  expect(form?.getAll("f")).toMatchObject([
    { name: "ä.csv", type: "application/octet-stream", size: 3 },
    { size: 10 * 2 ** 20 - 3 },
  ]);
  // One byte more than before. Each file is below the limit, so it must apply to their sum.
  await expect(post(createFilePart(4), createFilePart(10 * 2 ** 20 - 3))).rejects.toThrow(
    "This upload exceeds the 10 MB limit.",
  );
});

test("a new request aborts an older one with the same id", async () => {
  const inflight: InflightRequests = new Map();
  const payload = { requestId: "r1_abcdef" };
  // The number is part of the key, so the same request id under number 2 is a different request.
  const first = trackRequest(inflight, 1, payload);
  const second = trackRequest(inflight, 1, payload);
  const elsewhere = trackRequest(inflight, 2, payload);
  expect([first.signal?.aborted, second.signal?.aborted, elsewhere.signal?.aborted]).toEqual([
    true,
    false,
    false,
  ]);
  // The second request has already taken over this key. Releasing the first must not remove its
  // entry, or it could no longer be cancelled.
  first.release();
  expect(inflight.has("1:r1_abcdef")).toBe(true);
  second.release();
  elsewhere.release();
  // This id isn't accepted, so the request isn't registered and the map stays empty.
  trackRequest(inflight, 1, { requestId: "short" });
  expect(inflight.size).toBe(0);

  const { signal } = trackRequest(inflight, 1, payload);
  // Aborts when the request reaches the server and never answers, so only the signal can end the
  // request.
  respond = () => inflight.get("1:r1_abcdef")?.abort();
  await expect(send({}, undefined, { signal })).rejects.toMatchObject({ name: "AbortError" });
});
