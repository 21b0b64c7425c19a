/*
 * Exercises the API client from outside: each test scripts what the transport answers, calls the
 * client or a typed endpoint, and compares the result and the recorded requests with what it
 * expects. The recorded requests, the session and the sign-out callback are shared variables that
 * are set up again before each test, while the client reads the session through getters, so a test
 * can change it in the middle of a request. Installing a transport also makes the client forget
 * its lost writes, so a test about repeated requests must script all its answers in one go. Tests
 * that wait for job polls or for the probe of the service run on fake timers.
 */
import { renderHook } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { createResponseCheck } from "./answer-shapes.ts";
import {
  API_CONFIG,
  type ApiAuthProvider,
  type ApiError,
  type ApiFetchInit,
  apiClient,
  isNotRun,
  setApiFetch,
  setAuthProvider,
} from "./client.ts";
import { setDataMode, useDataMode } from "./data-mode.ts";
import { endpoints } from "./endpoints.ts";
import { listingsApi } from "./operations/listings.ts";

/**
 * The health probe uses `apiUrl` without the prefix, so its URL doesn't start with this value.
 */
const ROOT = API_CONFIG.apiUrl + API_CONFIG.apiPrefix;

interface SentRequest extends ApiFetchInit {
  url: string;
}

/**
 * In the order of sending, including health probes and job polls, so an index into this list has
 * to count those too. Installing new answers doesn't empty it.
 */
let sentRequests: SentRequest[];
/**
 * Tests either change a field or assign a whole new object. Both work, because the getters in
 * `beforeEach` look up this variable on each call.
 */
let session: { organization: string; generation: number };
let onUnauthorized: ReturnType<typeof vi.fn<NonNullable<ApiAuthProvider["onUnauthorized"]>>>;

/** Sends these responses one after another, and then repeats the last one. */
function respondWith(...answers: (() => Response)[]) {
  // The wait function isn't passed, so the client keeps its `setTimeout` wait, which fake timers
  // can control.
  setApiFetch(async (url, init) => {
    // Recorded before the answer is created, so a request whose answer throws is counted as sent.
    sentRequests.push({ url, ...init });
    // The last answer stays in the list. With a single answer, a failed request and the health
    // probe that follows it therefore get the same one.
    const next = answers.length > 1 ? answers.shift() : answers[0];
    return next!();
  });
}

/**
 * Returns a function, because the body of a `Response` can be read once and an answer may be
 * repeated. For an undefined body, `JSON.stringify` returns undefined, so the response is empty.
 */
const json =
  (body: unknown, status = 200, headers?: HeadersInit) =>
  () =>
    new Response(JSON.stringify(body), { status, headers });

/**
 * The `detail` key must be there, even as null. Without it, the client takes an error below 500,
 * other than 401 and 429, for the answer of a gateway and reports it as unreadable with status 0.
 */
const refusal = (status: number) => json({ detail: null }, status);

/**
 * The transport in `respondWith` is async, so this exception reaches the client as a rejected
 * promise, like a failed `fetch`. The client recognizes a canceled request by the name.
 */
const fail = (name: string, message: string) => () => {
  throw Object.assign(new Error(message), { name });
};

/**
 * Both handlers belong to the same `then`, so the failure raised for an unexpected success isn't
 * caught here and fails the test.
 */
const catchError = (request: Promise<unknown>): Promise<ApiError> =>
  request.then(
    () => expect.fail("the request succeeded"),
    (failure) => failure,
  );

const readDataMode = () => renderHook(useDataMode).result.current;

beforeEach(() => {
  sentRequests = [];
  session = { organization: "org-1", generation: 1 };
  onUnauthorized = vi.fn();
  setAuthProvider({
    getToken: () => null,
    getOrganizationId: () => session.organization,
    getGeneration: () => session.generation,
    onUnauthorized,
  });
  // The data mode lives outside the client and would otherwise carry over from the previous test.
  setDataMode(null);
});

afterEach(() => {
  vi.useRealTimers();
});

describe("a failed request", () => {
  // Without location parts, `loc` is an empty list, which is also what the client stores for an
  // entry that has no location.
  const createFieldError = (msg: string, ...loc: (string | number)[]) => ({ loc, msg });

  // In the messages about fields, "body" is dropped from a location but "query" is kept, and list
  // positions count from 1: "body", "extra_costs", 0, "unit_cost" becomes "extra costs 1.unit
  // cost". An entry that isn't an object, such as "x", is skipped, while `{}` becomes "Invalid
  // value" with an empty location, hence the lone colon in ": Invalid value".
  test.each<[name: string, response: () => Response, expected: Partial<ApiError>]>([
    ["401", json({}, 401), { kind: "unauthorized", status: 401, message: "Your session has expired" }],
    [
      "403 with a message",
      json({ detail: "Only owners can do this" }, 403),
      {
        kind: "forbidden",
        status: 403,
        message: "Only owners can do this",
        detail: "Only owners can do this",
      },
    ],
    [
      "403 without a message",
      refusal(403),
      { kind: "forbidden", message: "You don't have permission to do this" },
    ],
    ["404", json({ detail: { code: "gone" } }, 404), { kind: "not_found", message: "Not found" }],
    [
      "409 with a reason",
      json({ detail: { reason: "Already sent", code: "sent" } }, 409),
      { kind: "conflict", message: "Already sent", detail: { reason: "Already sent", code: "sent" } },
    ],
    [
      "422 about the path",
      json({ detail: [createFieldError("bad", "path", "asin")] }, 422),
      {
        kind: "not_found",
        status: 404,
        fieldErrors: undefined,
        message:
          "This link doesn't point to anything we can find. Check the address, or go back and open it again.",
      },
    ],
    [
      "422 about fields",
      json(
        {
          detail: [
            createFieldError("too low", "body", "price"),
            createFieldError("too high", "query", "limit"),
            "x",
            {},
          ],
        },
        422,
      ),
      {
        kind: "validation",
        status: 422,
        message: "price: too low; query.limit: too high; : Invalid value",
        fieldErrors: [
          createFieldError("too low", "body", "price"),
          createFieldError("too high", "query", "limit"),
          createFieldError("Invalid value"),
        ],
      },
    ],
    [
      "422 about an entry of a list",
      json({ detail: [createFieldError("too high", "body", "extra_costs", 0, "unit_cost")] }, 422),
      { message: "extra costs 1.unit cost: too high" },
    ],
    [
      "422 with an invalid location",
      json({ detail: [{ loc: [{}, null, "price"], msg: "" }] }, 422),
      { message: "price: Invalid value" },
    ],
    [
      "400 with an empty list",
      json({ detail: [] }, 400),
      { kind: "validation", message: "The request was invalid" },
    ],
    [
      "424 with a code",
      json({ detail: { code: "keepa_unavailable" } }, 424),
      {
        kind: "capability_unavailable",
        capability: "keepa",
        message: "The keepa capability is not available",
      },
    ],
    [
      "424 with a message",
      json({ detail: "Connect Keepa first" }, 424),
      { capability: undefined, reason: "Connect Keepa first", message: "Connect Keepa first" },
    ],
    [
      "429 with a number of seconds",
      json({}, 429, { "Retry-After": "120" }),
      { kind: "rate_limited", retryAfter: 120, message: "Rate limit exceeded" },
    ],
    [
      "429 with a date",
      json({}, 429, { "Retry-After": "Wed, 21 Oct 2026 07:28:00 GMT" }),
      { retryAfter: undefined },
    ],
    ["429 with zero", json({}, 429, { "Retry-After": "0" }), { retryAfter: undefined }],
    [
      "426",
      json({ detail: "Install the required Zanquill update to continue." }, 426),
      { kind: "unknown", status: 426, message: "Install the required Zanquill update to continue." },
    ],
    ["418", refusal(418), { kind: "unknown", message: "Request failed (418)" }],
    [
      "503",
      () => new Response(null, { status: 503 }),
      { kind: "server", status: 503, message: "The Zanquill API had a problem. Try again shortly." },
    ],
    [
      "200 that isn't JSON",
      () => new Response("<html>"),
      {
        kind: "server",
        status: 200,
        detail: { code: "unreadable_response", retryable: false },
        message:
          "Zanquill couldn't read the API's answer. Try again shortly; if it keeps happening, contact support.",
      },
    ],
    [
      "no answer",
      fail("TypeError", "Failed to fetch"),
      {
        kind: "network",
        status: 0,
        message: `Can't reach the Zanquill API at ${API_CONFIG.apiUrl}. Check your connection and try again.`,
      },
    ],
    [
      "an error with its own message",
      fail("UploadRejected", "This upload exceeds the 10 MB limit."),
      {
        kind: "unknown",
        status: 0,
        message: "This upload exceeds the 10 MB limit.",
        detail: { retryable: false },
      },
    ],
    [
      "an answer that is too large for the host",
      fail("ProxyRejected", "Response too large"),
      {
        message: expect.stringContaining("more than Zanquill can load"),
        detail: { retryable: false },
      },
    ],
  ])("%s", async (_, response, expected) => {
    // For "no answer", the health probe fails in the same way as the request, which is what makes
    // the error a network error.
    respondWith(response);
    expect(await catchError(apiClient.get("/things"))).toMatchObject({ name: "ApiError", ...expected });
  });

  test("says so if its response was lost, and isn't retried", async () => {
    // The second answer goes to the health probe. Even a 503 proves that something responded, so
    // the error is "server" and not "network".
    respondWith(fail("TypeError", "Failed to fetch"), json({}, 503));
    const failure = await catchError(apiClient.post("/things"));
    expect(failure).toMatchObject({ kind: "server", status: 0, detail: { retryable: false } });
    // The second recorded request is the probe, not another POST. It carries no headers, so it
    // reveals neither a token nor a workspace.
    expect(sentRequests[1]).toMatchObject({
      url: `${API_CONFIG.apiUrl}/health`,
      method: "HEAD",
      headers: {},
    });
  });

  test("doesn't wait for an unresponsive service a second time", async () => {
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    // The answer depends on the URL here, so this transport replaces the one from `respondWith`.
    // The probe's promise never settles, which leaves the client's own timeout as the way out.
    setApiFetch((url) =>
      url.endsWith("/health") ? new Promise(() => {}) : Promise.reject(new Error("timeout")),
    );
    // The handler is attached before the clock moves, so the rejection never counts as unhandled.
    const failure = catchError(apiClient.post("/things"));
    // Exactly the client's probe timeout. The timer rejects without a reason, which isn't an abort
    // error, so the result is a network error.
    await vi.advanceTimersByTimeAsync(5000);
    expect(await failure).toMatchObject({ kind: "network" });
  });

  test("counts as canceled, even while the client checks if the service can be reached", async () => {
    respondWith(fail("AbortError", "stop"));
    expect(await catchError(apiClient.get("/things"))).toMatchObject({ name: "AbortError" });
    // A canceled request is passed on at once, without a probe.
    expect(sentRequests).toHaveLength(1);
    // Here the request itself fails, and the cancellation arrives during the probe. It must still
    // win over the network error.
    respondWith(fail("TypeError", "Failed to fetch"), fail("AbortError", "stop"));
    expect(await catchError(apiClient.get("/things"))).toMatchObject({ name: "AbortError" });
  });

  test("reports an expired session, unless the request was anonymous or the session has changed", async () => {
    respondWith(json({}, 401));
    await catchError(apiClient.get("/open", { anonymous: true }));
    // The generation changes after the request has started but before its response is handled, as
    // if the user had signed in again meanwhile. The old 401 says nothing about the new session.
    respondWith(() => {
      session.generation++;
      return json({}, 401)();
    });
    await catchError(apiClient.get("/things"));
    expect(onUnauthorized).not.toHaveBeenCalled();

    // The generation stays at its new value, but this request starts with it, so the two match
    // again and the callback runs.
    respondWith(json({}, 401));
    const failure = await catchError(apiClient.get("/things"));
    expect(onUnauthorized).toHaveBeenCalledExactlyOnceWith(failure);
  });

  test("can mean that the service has no stored result yet", async () => {
    respondWith(json({ detail: { code: "not_run" } }, 404));
    expect(isNotRun(await catchError(apiClient.get("/market/competition/B0")))).toBe(true);
    // The code counts as a field of `detail`. The same word as plain text is an ordinary 404.
    respondWith(json({ detail: "not_run" }, 404));
    expect(isNotRun(await catchError(apiClient.get("/market/competition/B0")))).toBe(false);
  });
});

describe("a request", () => {
  test("adds its query to the one in its path", async () => {
    respondWith(json({}));
    // Zero and false are real values and must be sent, unlike null, undefined and the empty
    // string. The "&" in the last value has to be encoded, or it would start another parameter.
    const query = { a: null, b: "", c: 0, d: false, e: ["x", "y"], f: undefined, g: "1&2" };
    await apiClient.get("/things", { query });
    await apiClient.delete("/me?delete_workspaces=true", { query });
    // An empty list adds no parameters, so the URL must not end in a bare question mark.
    await apiClient.get("/things", { query: { a: [] } });
    expect(sentRequests.map(({ url }) => url)).toEqual([
      `${ROOT}/things?c=0&d=false&e=x&e=y&g=1%262`,
      `${ROOT}/me?delete_workspaces=true&c=0&d=false&e=x&e=y&g=1%262`,
      `${ROOT}/things`,
    ]);
  });

  test("has exactly one idempotency key if it writes, which can come from the caller", async () => {
    respondWith(json({}));
    await apiClient.get("/things");
    await apiClient.post("/things");
    // The answer has a string body and no explicit headers, so its content type is plain text, and
    // the client accepts it as a file.
    await apiClient.blobPost("/things");
    await apiClient.delete("/things", { headers: { "idempotency-KEY": "mine" } });
    // Header names are compared without regard to case, so a second key under another spelling
    // would show up as an extra value.
    const keys = sentRequests.map(({ headers }) =>
      Object.entries(headers).flatMap(([name, value]) =>
        name.toLowerCase() === "idempotency-key" ? [value] : [],
      ),
    );
    expect(keys).toEqual([[], [expect.stringMatching(/^ui-/)], [expect.stringMatching(/^ui-/)], ["mine"]]);
    // Both requests have the same method, path and content. The first one succeeded, so its key
    // was forgotten and not used again.
    expect(keys[1]).not.toEqual(keys[2]);
  });

  test("sends a form unchanged, and ignores the body", async () => {
    // The answer can't be `{}`, because a write with a `body` needs a response with content. That
    // applies to the form too, since its ignored `body` is still set.
    respondWith(json({ ok: true }));
    const form = new FormData();
    await apiClient.post("/import", { form, body: { a: 1 } });
    await apiClient.post("/import", { body: { a: 1 } });
    expect(sentRequests[0]!.body).toBe(form);
    // `fetch` has to set this header itself for a form, because it contains the boundary between
    // the parts.
    expect(sentRequests[0]!.headers).not.toHaveProperty("Content-Type");
    expect(sentRequests[1]).toMatchObject({
      body: '{"a":1}',
      headers: { "Content-Type": "application/json" },
    });
  });

  test("doesn't name a workspace if it is anonymous", async () => {
    respondWith(json({}));
    await apiClient.get("/open", { anonymous: true });
    await apiClient.get("/things");
    expect(sentRequests[0]!.headers).not.toHaveProperty("X-Organization-Id");
    expect(sentRequests[1]!.headers).toHaveProperty("X-Organization-Id", "org-1");
  });

  test("returns undefined for an empty response, and a file with its name", async () => {
    respondWith(() => new Response(null, { status: 204 }));
    expect(await apiClient.delete("/leads/1")).toBeUndefined();
    respondWith(
      () => new Response("a,b", { headers: { "Content-Disposition": 'attachment; filename="leads.csv"' } }),
    );
    const file = await apiClient.blob("/leads/export.csv");
    expect([file.filename, await file.blob.text()]).toEqual(["leads.csv", "a,b"]);
  });
});

describe("the check of a response against its operation's type", () => {
  const tag = { id: "1", name: "Toys", color: null, usage: 2 };
  const fetchTags = () => endpoints.leadTags("keepa");

  test.each<[what: string, body: unknown]>([
    ["an empty list", []],
    ["a record with an unknown field", [{ ...tag, pinned: true }]],
  ])("accepts %s", async (_, body) => {
    respondWith(json(body));
    expect(await fetchTags()).toEqual(body);
  });

  // `toStrictEqual` tells a missing key from one that is undefined. The client returns the object
  // it has checked, and `requireValidResult` returns nothing, so a filled-in null can't come from
  // that function's return value.
  test("makes a missing value null or absent, depending on the type", async () => {
    respondWith(json([{ ...tag, color: undefined }]));
    expect(await fetchTags()).toStrictEqual([tag]);
    respondWith(json({ updated: 1, requested: null }));
    expect(await endpoints.bulkLeads({ ids: ["1"], delete: true })).toStrictEqual({ updated: 1 });
  });

  // A file name outweighs the content type, so even HTML is a file if it has one. Without a name,
  // JSON and HTML count as messages. A 204 is refused in either case.
  test.each<[what: string, init: ResponseInit, isFile: boolean]>([
    ["a web page", { headers: { "Content-Type": "text/html; charset=utf-8" } }, false],
    ["JSON", { headers: { "Content-Type": "application/json" } }, false],
    ["no content", { status: 204 }, false],
    ["a table without a file name", { headers: { "Content-Type": "text/csv" } }, true],
    [
      "a web page with a file name",
      { headers: { "Content-Type": "text/html", "Content-Disposition": "attachment; filename=a.html" } },
      true,
    ],
  ])("reads %s with %j as a file: %s", async (_, init, isFile) => {
    respondWith(() => new Response(null, init));
    const [{ status }] = await Promise.allSettled([apiClient.blob("/leads/export.csv")]);
    expect(status === "fulfilled").toBe(isFile);
  });

  // The location starts at "answer" for the whole response and adds an index and a field as far as
  // they are known. In `[tag, { odd: true }]` the first entry is fine and the second has no ID,
  // which gives "answer[1].id".
  test.each<[body: unknown, at: string]>([
    [undefined, "answer"],
    [null, "answer"],
    ["ok", "answer"],
    [{}, "answer"],
    [{ items: [tag] }, "answer"],
    [[null], "answer[0]"],
    [[tag, { odd: true }], "answer[1].id"],
    [[{ ...tag, name: { en: "Toys" } }], "answer[0].name"],
  ])("rejects %j", async (body, at) => {
    respondWith(json(body));
    expect(await catchError(fetchTags())).toMatchObject({
      kind: "server",
      detail: { code: "unreadable_response", at },
    });
  });

  // Each row wraps its pair in another list, because `test.each` spreads a row into arguments.
  test.each([[[null, 5]], [[5, "2026-03-01"]], [[]]])(
    "rejects %j as a pair of a date and a number",
    (pair) => {
      // The entries of `[null, 5]` all fit `list`, so it is `first` that has to reject them: it
      // fixes the type at each position. The empty pair fails at the first position as well.
      const check = createResponseCheck({
        routes: {
          "GET /pair": { list: { oneOf: ["string", "number", "null"] }, first: ["string", "number"] },
        },
        records: [],
      });
      expect(check("GET", "/pair", pair)).toBe("answer[0]");
    },
  );

  // Functions, so that a request is sent when its test calls it, after the answers have been
  // installed.
  const writes = {
    "a new tag": () => endpoints.createLeadTag({ name: "Toys", color: "red" }),
    "a change of leads": () => endpoints.bulkLeads({ ids: ["1"], delete: true }),
    "a connection": () => endpoints.completeIntegration("google_sheets", "code"),
    "a sync": endpoints.syncInventory,
  };

  // An empty body counts as done, but for a new tag `{}`, `[]` and null don't: they have no
  // content that would show that anything was saved.
  test.each<[write: keyof typeof writes, body: unknown, isDone: boolean]>([
    ["a new tag", undefined, true],
    ["a new tag", { id: 7 }, true],
    ["a new tag", { saved: true }, true],
    ["a new tag", [], false],
    ["a new tag", null, false],
    ["a new tag", {}, false],
    ["a change of leads", { updated: 1 }, true],
    ["a change of leads", {}, true],
    ["a change of leads", null, false],
    ["a change of leads", { odd: true }, false],
    ["a sync", { synced: 3 }, true],
    ["a connection", {}, true],
  ])("counts %s with the answer %j as done: %s", async (write, body, isDone) => {
    respondWith(json(body));
    const [{ status }] = await Promise.allSettled([writes[write]()]);
    expect(status === "fulfilled").toBe(isDone);
  });

  // The 202 itself is readable. What fails the check is the `result` in the poll's answer, which
  // must match the type of the operation that started the job.
  test("includes the response to a write, and the result of a job", async () => {
    vi.useFakeTimers();
    respondWith(
      json({ job_id: "7", status_url: "/api/v1/jobs/7" }, 202),
      json({ status: "succeeded", result: { odd: true } }),
    );
    const failure = catchError(endpoints.createWatchlist("Gifts"));
    await vi.runAllTimersAsync();
    expect(await failure).toMatchObject({ detail: { code: "unreadable_response" } });
  });
});

describe("a request that is sent again", () => {
  // Errors are swallowed, because these tests compare the keys that were sent and not the results.
  const create = (name = "Gifts") => endpoints.createWatchlist(name).catch(() => {});
  // Leaves out probes, polls and deletions, so the positions in this list count the POST requests
  // alone.
  const getIdempotencyKeys = () =>
    sentRequests.filter(({ method }) => method === "POST").map((it) => it.headers["Idempotency-Key"]);
  const made = json({ id: "1", name: "Gifts", items: [] });
  const job = json({ job_id: "7", status_url: "/api/v1/jobs/7" }, 202);

  // The key is kept when the outcome is unknown, so that the service can recognize the repetition.
  // A rate limit belongs to this group although it is a 4xx. A refusal, a failed job and a success
  // are final, so the next request is a new one.
  test.each<[after: string, same: boolean, answers: (() => Response)[]]>([
    ["no answer", true, [fail("TypeError", "Failed to fetch")]],
    ["a gateway error", true, [json({}, 504)]],
    ["an unreadable answer", true, [json(null)]],
    ["a job with an unknown result", true, [job, json({}, 429)]],
    ["a rate limit", true, [json({}, 429)]],
    ["a failed job", false, [job, json({ status: "failed" })]],
    ["a refusal", false, [refusal(409)]],
    ["a success", false, [made]],
  ])("after %s has the same key: %s", async (_, same, answers) => {
    vi.useFakeTimers();
    respondWith(...answers);
    // The timers must run while the request is pending, or a job's polls would never be sent.
    await Promise.all([create(), vi.runAllTimersAsync()]);
    // This attempt gets the last answer of the row again. That is never the 202, so it finishes
    // without moving the clock.
    await create();
    expect(getIdempotencyKeys()[0] === getIdempotencyKeys()[1]).toBe(same);
  });

  test("keeps its key after a POST that only fetches, which gets a new key after each response", async () => {
    const preview = () => apiClient.post("/things/preview", { isFetch: true }).catch(() => {});
    respondWith(json({}, 503), json({}, 503), json({}), json({}), json({}, 503));
    for (const send of [create, preview, preview, preview, create]) await send();
    // Replaces each key with the position where it first appears. In 0, 1, 1, 3, 0 the second
    // preview reuses the key of the failed one, the third gets a new key after a success, and the
    // last creation still has the key of the first.
    expect(getIdempotencyKeys().map((key) => getIdempotencyKeys().indexOf(key))).toEqual([0, 1, 1, 3, 0]);
  });

  test("keeps its key after another creation, until something in the same list changes", async () => {
    // One answer for each step below, in order. The refused deletion changes nothing, so the third
    // POST keeps the first key. The successful deletion makes the client drop it, so the fourth
    // POST has a new one.
    respondWith(json({}, 503), made, refusal(403), json({}, 503), json({}), json({}, 503));
    await create();
    await create("Books");
    await endpoints.deleteWatchlist("7").catch(() => {});
    await create();
    await endpoints.deleteWatchlist("7");
    await create();
    expect(getIdempotencyKeys().map((key) => getIdempotencyKeys().indexOf(key))).toEqual([0, 1, 0, 3]);
  });

  test("gets a new key after a save if it only fetches, because the response may have changed", async () => {
    const ask = () => apiClient.post("/profit", { body: { price: "18" }, isFetch: true }).catch(() => {});
    // The two failed requests share a key. The deletion in between clears the keys of all
    // remembered fetches, so the last request gets a new one.
    respondWith(json({}, 503), json({}, 503), json({ id: "7" }), json({}, 503));
    for (const step of [ask, ask, () => endpoints.deleteWatchlist("7"), ask]) await step();
    expect(getIdempotencyKeys().map((key) => getIdempotencyKeys().indexOf(key))).toEqual([0, 0, 2]);
  });

  test("gets a new key if it sets a value, or the service would repeat its old response", async () => {
    respondWith(json({}, 503));
    // The third price repeats the first, so a key looked up by content would be found again. The
    // service could then answer from the first attempt while the price stays at 14.19.
    for (const price of ["13.19", "14.19", "13.19"])
      await listingsApi
        .changePrice("A", { price, min_price: null, max_price: null, validate_only: false })
        .catch(() => {});
    expect(new Set(getIdempotencyKeys()).size).toBe(3);
  });

  test("succeeds if it deletes a record that is already gone, but not on the first attempt", async () => {
    // The first 404 has no lost attempt before it, so it is an error. The 503 leaves the outcome
    // of the second deletion open, and the 404 after it shows that the record is gone, which
    // counts as success.
    respondWith(refusal(404), json({}, 503), refusal(404));
    const remove = () =>
      endpoints.deleteWatchlist("7").then(
        () => "done",
        ({ kind }) => kind,
      );
    expect([await remove(), await remove(), await remove()]).toEqual(["not_found", "server", "done"]);
  });
});

test("the data mode follows the responses of the current session, even failed ones", async () => {
  const createModeResponse = (value: string, status = 200) =>
    json({}, status, { "x-zanquill-data-mode": value });
  // The mode is read before the status is checked, so a 500 sets it too. Spaces and capital
  // letters don't matter.
  respondWith(createModeResponse(" LIVE ", 500));
  await catchError(apiClient.get("/things"));
  expect(readDataMode()).toBe("live");

  // An unknown value leaves the current mode as it is.
  respondWith(createModeResponse("unheard-of"));
  await apiClient.get("/things");
  // The session changes while the request is under way, so "demo" belongs to the old session and
  // must not replace "live".
  respondWith(() => {
    session.generation++;
    return createModeResponse("demo")();
  });
  await apiClient.get("/things");
  expect(readDataMode()).toBe("live");
});

describe("a deferred job", () => {
  const accepted = json({ job_id: "7", status_url: "/api/v1/jobs/7" }, 202);
  const running = json({ status: "running" });

  beforeEach(() => {
    vi.useFakeTimers();
  });

  test("is polled at growing intervals, and returns its result", async () => {
    respondWith(accepted, running, running, json({ status: "succeeded", result: { rows: 3 } }));
    const result = apiClient.post("/import");
    // The waits grow by half: 1000, 1500 and 2250 ms. This stops one millisecond before the third
    // poll, when the POST and two polls have been sent.
    await vi.advanceTimersByTimeAsync(1000 + 1500 + 2249);
    expect(sentRequests).toHaveLength(3);
    await vi.advanceTimersByTimeAsync(1);
    expect(await result).toEqual({ rows: 3 });
    // The job's `status_url` already contains the API prefix. The client removes it before adding
    // its own, so it appears once.
    expect(sentRequests[3]).toMatchObject({ url: `${ROOT}/jobs/7`, method: "GET" });
  });

  test("stays in the workspace where it was started", async () => {
    const done = json({ status: "succeeded", result: 1 }, 200, { "x-zanquill-data-mode": "demo" });
    respondWith(accepted, running, done);
    const result = apiClient.post("/import");
    await vi.advanceTimersByTimeAsync(1000);
    // Happens between the first and the second poll. Later polls must still name "org-1", or the
    // service would look for the job in the wrong workspace.
    session = { organization: "org-2", generation: 2 };
    await vi.advanceTimersByTimeAsync(1500);
    expect(await result).toBe(1);
    expect(sentRequests.map(({ headers }) => headers["X-Organization-Id"])).toEqual([
      "org-1",
      "org-1",
      "org-1",
    ]);
    // The last poll carried "demo", but the generation no longer matches that of the POST, so the
    // mode isn't touched.
    expect(readDataMode()).toBeNull();
  });

  // A numeric `result_status` and the `result` are treated like an ordinary error response.
  // Otherwise the status is 500, and `error` becomes the message if it is a text that isn't empty.
  test.each([
    [
      { status: "failed", result_status: 409, result: { detail: "Already imported" } },
      { kind: "conflict", status: 409, message: "Already imported" },
    ],
    [
      { status: "failed", error: "Disk full" },
      { kind: "server", status: 500, message: "Disk full" },
    ],
    [{ status: "failed", error: "" }, { message: "The job failed" }],
    [
      { status: "failed", result_status: "x", error: [1] },
      { status: 500, message: "The job failed" },
    ],
  ])("fails the request if it ends as %j", async (status, expected) => {
    respondWith(accepted, json(status));
    const failure = catchError(apiClient.post("/import"));
    await vi.advanceTimersByTimeAsync(1000);
    expect(await failure).toMatchObject(expected);
  });

  test("survives polls that fail or can't be read", async () => {
    // None of these says that the job has succeeded or failed, so the client treats it as still
    // running.
    const odd = [json({}), json([]), json(null), () => new Response("<html>")];
    const offline = fail("TypeError", "Failed to fetch");
    // The two `offline` answers belong to one poll: the first fails the poll itself and the second
    // its health probe.
    const failed = [json({}, 502), offline, offline, json({}, 429)];
    respondWith(accepted, ...odd, ...failed, json({ status: "succeeded", result: 3 }));
    const [result] = await Promise.all([apiClient.post("/import"), vi.runAllTimersAsync()]);
    expect(result).toBe(3);
  });

  test("isn't polled earlier than the service allows, or again after a refusal", async () => {
    respondWith(accepted, json({}, 429, { "Retry-After": "60" }), refusal(403));
    const failure = catchError(apiClient.post("/import"));
    // The first poll comes after 1000 ms, and the 60 seconds count from its answer. They replace
    // the usual 1500 ms, because the longer of the two waits applies.
    await vi.advanceTimersByTimeAsync(1000 + 59_999);
    expect(sentRequests).toHaveLength(2);
    await vi.advanceTimersByTimeAsync(1);
    // A 403 isn't a temporary error, so it ends the polling at once.
    expect(await failure).toMatchObject({ kind: "forbidden" });
  });

  test("is given up after 15 minutes", async () => {
    respondWith(accepted, running);
    const failure = catchError(apiClient.post("/import"));
    // The limit is checked before each wait, and a wait lasts up to 10 seconds, so the client can
    // give up that much later than 15 minutes.
    await vi.advanceTimersByTimeAsync(15 * 60_000 + 10_000);
    expect(await failure).toMatchObject({
      kind: "server",
      status: 504,
      message: "The operation is still running. Check back shortly.",
    });
  });

  test("needs both an ID and a URL", async () => {
    // Without `status_url` there is nothing to poll, so the body of the 202 is returned as the
    // result.
    respondWith(json({ job_id: "7" }, 202));
    expect(await apiClient.post("/import")).toEqual({ job_id: "7" });
  });
});
