/*
 * Runs `bridgeFetch` against a fake desktop bridge on the global object, with mocks for sending a
 * request, canceling a call and uploading a file ahead of the request. The tests follow a call
 * from its fetch-like options to the message that the host gets, and back to a `Response`. They
 * then cover cancellation at several stages, and the handling of files by size, readability and
 * name.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type ApiRequest, RequestIdSchema } from "#shared/ipc.ts";
import { bridgeFetch } from "./transport.ts";

const MIB = 1024 * 1024;
const URL = "http://127.0.0.1:8000/api/v1/leads";

const createResponse = (status: number, text = "") => ({
  status,
  statusText: "",
  headers: [["x-total", "3"]] as [string, string][],
  body: new TextEncoder().encode(text),
});

const request = vi.fn();
const cancel = vi.fn();
const stage = vi.fn();

beforeEach(() => {
  // Resetting also removes the mocks' implementations, so the defaults have to be set again
  // afterwards.
  vi.resetAllMocks();
  request.mockResolvedValue(createResponse(200, "{}"));
  cancel.mockResolvedValue(true);
  stage.mockResolvedValue({ upload_key: "key-1" });
  vi.stubGlobal("zanquill", { api: { request, cancel }, uploads: { stage } });
});

afterEach(() => {
  vi.unstubAllGlobals();
});

const getLastRequest = () => request.mock.lastCall![0] as ApiRequest;

function buildForm(entries: [string, string | File][]) {
  const form = new FormData();
  for (const [name, value] of entries) form.append(name, value);
  return form;
}

const createFile = (name: string, size: number) =>
  new File([new Uint8Array(size)], name, { type: "text/csv" });

test("sends a request to the host without its token, and returns the response", async () => {
  request.mockResolvedValue(createResponse(426, "café"));
  const response = await bridgeFetch(URL, {
    method: "post",
    headers: { Authorization: "Bearer x", "X-Organization-Id": "org-1" },
    body: '{"a":1}',
  });
  // The ID consists of a counter in base 36 and the first 16 hexadecimal digits of a UUID. The
  // counter keeps running across tests, so only the pattern can be checked.
  expect(getLastRequest()).toEqual({
    method: "POST",
    url: URL,
    headers: { "x-organization-id": "org-1" },
    body: { kind: "json", text: '{"a":1}' },
    requestId: expect.stringMatching(/^r[0-9a-z]+_[0-9a-f]{16}$/),
  });
  expect(RequestIdSchema.safeParse(getLastRequest().requestId).success).toBe(true);
  expect([response.status, response.headers.get("X-Total"), await response.text()]).toEqual([
    426,
    "3",
    "café",
  ]);
});

test.each([204, 205, 304])("a response with the status %d has no body", async (status) => {
  // The host's answer has an empty byte array here, not null. The `Response` constructor throws if
  // one of these statuses comes with a body, so the transport has to pass null instead.
  request.mockResolvedValue(createResponse(status));
  expect((await bridgeFetch(URL)).body).toBeNull();
});

test("a request that is canceled before it starts never reaches the host", async () => {
  const cancelled = { name: "AbortError", message: "The request was cancelled." };
  await expect(bridgeFetch(URL, { signal: AbortSignal.abort() })).rejects.toMatchObject(cancelled);
  expect(request).not.toHaveBeenCalled();
});

test("canceling a running request ends it immediately and notifies the host once", async () => {
  const host = Promise.withResolvers();
  request.mockReturnValue(host.promise);
  cancel.mockRejectedValue(new Error("gone"));
  const controller = new AbortController();
  const response = bridgeFetch(URL, { signal: controller.signal });
  // The body is converted asynchronously first, so the host hasn't been called yet when
  // `bridgeFetch` returns its promise. Aborting sooner would test the check before the call
  // instead.
  await expect.poll(() => request).toHaveBeenCalled();
  controller.abort();
  await expect(response).rejects.toMatchObject({ name: "AbortError" });
  expect(cancel.mock.calls).toEqual([[getLastRequest().requestId]]);
  // The caller's promise is already settled, so this late failure must be absorbed, like that of
  // `cancel`.
  host.reject(new Error("late"));
});

test("aborting after the response cancels nothing", async () => {
  const controller = new AbortController();
  await bridgeFetch(URL, { signal: controller.signal });
  controller.abort();
  expect(cancel).not.toHaveBeenCalled();
});

test("a large file is uploaded before the request, which then contains its key", async () => {
  // Only a file above the threshold is uploaded ahead: "big.csv" is one byte over 4 MiB, while
  // "small.csv" is exactly 4 MiB and stays in the form.
  const form = buildForm([
    ["note", "hello"],
    ["file", createFile("big.csv", 4 * MIB + 1)],
    ["extra", createFile("small.csv", 4 * MIB)],
  ]);
  await bridgeFetch(URL, { method: "POST", headers: { "X-Organization-Id": "org-1" }, body: form });
  const [name, type, data, workspace] = stage.mock.calls[0]!;
  expect([name, type, data.length, workspace]).toEqual(["big.csv", "text/csv", 4 * MIB + 1, "org-1"]);
  expect(getLastRequest().body).toEqual({
    kind: "form",
    parts: [
      { kind: "text", name: "upload_key", value: "key-1" },
      { kind: "text", name: "note", value: "hello" },
      { kind: "file", name: "extra", filename: "small.csv", type: "text/csv", data: expect.any(Uint8Array) },
    ],
  });
});

test("canceling during an upload stops it and sends no request", async () => {
  // Never settles, so only the abort can end the wait.
  stage.mockReturnValue(new Promise(() => {}));
  const controller = new AbortController();
  const body = buildForm([["file", createFile("big.csv", 5 * MIB)]]);
  const response = bridgeFetch(URL, { method: "POST", body, signal: controller.signal });
  await expect.poll(() => stage).toHaveBeenCalled();
  controller.abort();
  await expect(response).rejects.toMatchObject({ name: "AbortError" });
  // The fifth argument of `stage` is the ID of the upload call, which is what the host needs to
  // cancel it.
  expect(cancel).toHaveBeenCalledExactlyOnceWith(stage.mock.lastCall![4]);
  expect(request).not.toHaveBeenCalled();
});

// The first case adds up to exactly 10 MiB, so it is refused only for having two large files. In
// the second, no file is over 4 MiB, but 4 + 4 + 2 MiB and one byte is one byte over the limit.
test.each([
  ["You can upload one file over 4 MB at a time.", [5 * MIB, 5 * MIB]],
  ["This upload exceeds the 10 MB limit.", [4 * MIB, 4 * MIB, 2 * MIB + 1]],
])("refuses an upload: %s", async (message, sizes) => {
  const body = buildForm(sizes.map((size, index) => [`file${index}`, createFile("a.csv", size)]));
  const failure = { name: "UploadRejected", message };
  await expect(bridgeFetch(URL, { method: "POST", body })).rejects.toMatchObject(failure);
  expect(stage).not.toHaveBeenCalled();
  expect(request).not.toHaveBeenCalled();
});

test("asks the user to choose a file again if it has changed", async () => {
  const changed = createFile("costs.csv", 1);
  // The form hands back the same `File` object that was appended, so the transport reaches this
  // mock.
  vi.spyOn(changed, "arrayBuffer").mockRejectedValue(new DOMException("", "NotReadableError"));
  await expect(
    bridgeFetch(URL, { method: "POST", body: buildForm([["file", changed]]) }),
  ).rejects.toMatchObject({
    name: "UploadRejected",
    message: "“costs.csv” has changed since you chose it. Choose it again.",
  });
});

test('a file without a name is called "upload"', async () => {
  await bridgeFetch(URL, { method: "POST", body: buildForm([["file", createFile("", 1)]]) });
  expect(getLastRequest().body).toMatchObject({ parts: [{ filename: "upload" }] });
});
