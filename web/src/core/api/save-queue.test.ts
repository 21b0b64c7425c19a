import { beforeAll, beforeEach, expect, test } from "vitest";
import { apiClient, setApiFetch, setAuthProvider } from "./client.ts";
import { path } from "./operations/path.ts";
import { hasUnsent, readThenWrite, savesUnderWay } from "./save-queue.ts";

// The client needs these types to read a response.
beforeAll(() => import("virtual:answer-shapes"));

let generation: number;
/** The requests that were sent, each with a function that responds to it. */
let sent: { call: string; answer(status?: number): Promise<void> }[];
const calls = () => sent.map(({ call }) => call);

beforeEach(() => {
  generation = 1;
  sent = [];
  setAuthProvider({
    getToken: () => null,
    getOrganizationId: () => "org",
    getGeneration: () => generation,
  });
  setApiFetch((url, { method }) => {
    const { promise, resolve } = Promise.withResolvers<Response>();
    sent.push({
      call: `${method} ${new URL(url).pathname.replace("/api/v1", "")}`,
      async answer(status = 200) {
        resolve(new Response(JSON.stringify({ id: "1" }), { status }));
        await settled();
      },
    });
    return promise;
  });
});

const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

const patch = (id: string) => apiClient.patch(path`/things/${id}`, { body: { a: 1 } });
const submit = (id: string) => apiClient.post(path`/things/${id}/submit`, { toAmazon: true });
const readAndPut = (id: string) =>
  readThenWrite(
    id,
    () => apiClient.get("/things"),
    () => apiClient.put(path`/things/${id}`, { body: {} }),
  );
const outcomeOf = (save: Promise<unknown>) =>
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
  await settled();
  expect(calls()).toEqual(["GET /things", "GET /things", "POST /things"]);
  await sent[0]!.answer();
  await sent[1]!.answer();
  expect(calls().slice(3)).toEqual(["PUT /things/A", "PUT /things/B"]);
  await sent[3]!.answer();
  expect(calls().slice(5)).toEqual(["PATCH /things/A"]);
  await sent[5]!.answer();
  expect(calls().slice(6)).toEqual(["POST /things/A/submit"]);
  for (const { answer } of sent) await answer();
  await Promise.all(saves);
  expect(savesUnderWay()).toEqual([]);
});

test("after a failed save, later ones are still sent, but nothing goes to Amazon", async () => {
  const outcomes = [patch("A"), patch("A"), submit("A")].map(outcomeOf);
  await settled();
  await sent[0]!.answer(500);
  await sent[1]!.answer();
  expect(await outcomes[2]).toMatch(/^An earlier change here couldn't be saved/);
  expect([await outcomes[1], calls()]).toEqual(["done", ["PATCH /things/A", "PATCH /things/A"]]);
});

test("saves don't wait for jobs, or for requests that only fetch", async () => {
  const asked = [apiClient.post(path`/things/${"A"}/check`, { onlyAsks: true }), submit("A")];
  await settled();
  void sent[1]!.answer(202);
  asked.push(patch("A"));
  await settled();
  expect(calls()).toEqual(["POST /things/A/check", "POST /things/A/submit", "PATCH /things/A"]);
  for (const { answer } of sent) await answer();
  await Promise.all(asked);
});

test("closing the window would lose a save that is waiting or reading, but not one that was sent", async () => {
  const saves = [patch("A")];
  expect(hasUnsent()).toBe(false);
  saves.push(readAndPut("A"));
  expect(hasUnsent()).toBe(true);
  await settled();
  await sent[0]!.answer();
  expect(hasUnsent()).toBe(true);
  await sent[1]!.answer();
  expect(hasUnsent()).toBe(false);
  await sent[2]!.answer();
  await Promise.all(saves);
});

test("a waiting save isn't sent after the user has switched to another workspace", async () => {
  const [, waiting] = [patch("A"), patch("A")].map(outcomeOf);
  await settled();
  generation++;
  await sent[0]!.answer();
  expect(await waiting).toBe("The workspace was left.");
  expect(calls()).toEqual(["PATCH /things/A"]);
});
