/*
 * Drives saves through the API client and `readThenWrite` against a fake fetch that records each
 * request and leaves it open until the test answers it. This makes the order of sending visible,
 * because a waiting save has no entry in the list yet. The queue's running saves are shared by the
 * whole module and aren't reset between tests, so each test has to bring its own saves to an end.
 */
import { beforeAll, beforeEach, expect, test } from "vitest";
import { apiClient, setApiFetch, setAuthProvider } from "./client.ts";
import { path } from "./operations/path.ts";
import { getRunningSaves, hasUnsentSaves, readThenWrite } from "./save-queue.ts";

// The client needs these types to read a response.
beforeAll(() => import("virtual:answer-shapes"));

let generation: number;
/** The requests that were sent, each with a function that responds to it. */
let sentRequests: { call: string; answer(status?: number): Promise<void> }[];
const listCalls = () => sentRequests.map(({ call }) => call);

beforeEach(() => {
  generation = 1;
  sentRequests = [];
  setAuthProvider({
    getToken: () => null,
    getOrganizationId: () => "org",
    getGeneration: () => generation,
  });
  setApiFetch((url, { method }) => {
    const { promise, resolve } = Promise.withResolvers<Response>();
    sentRequests.push({
      call: `${method} ${new URL(url).pathname.replace("/api/v1", "")}`,
      async answer(status = 200) {
        // Only the first answer has an effect, because a promise resolves once. Tests can
        // therefore answer every request at the end, including those already answered.
        resolve(new Response(JSON.stringify({ id: "1" }), { status }));
        await waitUntilSettled();
      },
    });
    return promise;
  });
});

/**
 * The short timer lets the chain of promises between an answer and the next request run to its
 * end.
 */
const waitUntilSettled = () => new Promise((resolve) => setTimeout(resolve, 5));

const patch = (id: string) => apiClient.patch(path`/things/${id}`, { body: { a: 1 } });
const submit = (id: string) => apiClient.post(path`/things/${id}/submit`, { isSentToAmazon: true });
const readAndPut = (id: string) =>
  readThenWrite(
    id,
    () => apiClient.get("/things"),
    () => apiClient.put(path`/things/${id}`, { body: {} }),
  );
const getOutcome = (save: Promise<unknown>) =>
  save.then(
    () => "done",
    (error) => error.message,
  );

test("saves of one record are sent in order, and don't wait for saves of other records", async () => {
  const saves = [
    readAndPut("A"),
    patch("A"),
    submit("A"),
    readAndPut("B"),
    apiClient.post("/things", { body: {} }),
  ];
  await waitUntilSettled();
  expect(listCalls()).toEqual(["GET /things", "GET /things", "POST /things"]);
  // The indexes follow the order of sending: 0 and 1 are the reads for A and B, and their answers
  // release the writes at 3 and 4.
  await sentRequests[0]!.answer();
  await sentRequests[1]!.answer();
  expect(listCalls().slice(3)).toEqual(["PUT /things/A", "PUT /things/B"]);
  await sentRequests[3]!.answer();
  expect(listCalls().slice(5)).toEqual(["PATCH /things/A"]);
  await sentRequests[5]!.answer();
  expect(listCalls().slice(6)).toEqual(["POST /things/A/submit"]);
  for (const { answer } of sentRequests) await answer();
  await Promise.all(saves);
  expect(getRunningSaves()).toEqual([]);
});

test("after a failed save, later ones are still sent, but nothing goes to Amazon", async () => {
  // `getOutcome` handles each rejection at once, so the failed first save doesn't surface as an
  // unhandled error.
  const outcomes = [patch("A"), patch("A"), submit("A")].map(getOutcome);
  await waitUntilSettled();
  await sentRequests[0]!.answer(500);
  // The submission waits for both patches, and one failure among them is enough to stop it.
  await sentRequests[1]!.answer();
  expect(await outcomes[2]).toMatch(/^An earlier change here couldn't be saved/);
  expect([await outcomes[1], listCalls()]).toEqual(["done", ["PATCH /things/A", "PATCH /things/A"]]);
});

test("saves don't wait for jobs, or for requests that only fetch", async () => {
  const asked = [apiClient.post(path`/things/${"A"}/check`, { isFetch: true }), submit("A")];
  await waitUntilSettled();
  // Not awaited, so that the patch below is made before the 202 has been processed.
  void sentRequests[1]!.answer(202);
  asked.push(patch("A"));
  await waitUntilSettled();
  expect(listCalls()).toEqual(["POST /things/A/check", "POST /things/A/submit", "PATCH /things/A"]);
  for (const { answer } of sentRequests) await answer();
  await Promise.all(asked);
});

test("closing the window would lose a save that is waiting or reading, but not one that was sent", async () => {
  const saves = [patch("A")];
  expect(hasUnsentSaves()).toBe(false);
  saves.push(readAndPut("A"));
  expect(hasUnsentSaves()).toBe(true);
  await waitUntilSettled();
  // This lets the second save start its read, which doesn't count as sent. Only its PUT does,
  // which the next answer releases.
  await sentRequests[0]!.answer();
  expect(hasUnsentSaves()).toBe(true);
  await sentRequests[1]!.answer();
  expect(hasUnsentSaves()).toBe(false);
  await sentRequests[2]!.answer();
  await Promise.all(saves);
});

test("a waiting save isn't sent after the user has switched to another workspace", async () => {
  const [, waiting] = [patch("A"), patch("A")].map(getOutcome);
  await waitUntilSettled();
  generation++;
  await sentRequests[0]!.answer();
  expect(await waiting).toBe("The workspace was left.");
  expect(listCalls()).toEqual(["PATCH /things/A"]);
});
