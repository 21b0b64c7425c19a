/*
 * Checks which saves wait for each other and which go out side by side, by pressing them through
 * the real `apiClient` on a replaced fetch. A request is put in `sent` as it goes out and stays
 * open until the test calls its `answer`, so a test sets the order of the answers and reads from
 * `calls()` what each let through. Indexes into `sent` follow the order of sending, not of
 * pressing. `sent` and `generation` are shared and set anew before each test.
 */
import { beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { apiClient, setApiFetch, setAuthProvider } from "./client.ts";
import { path } from "./operations/path.ts";
import { aboutEntries, hasUnsent, inSteps, savesUnderWay, takeTurn } from "./write-line.ts";

// Here a save may go on outside its turn.
vi.unmock("#core/api/write-line.ts");

// An answer is read once they are there.
beforeAll(() => import("virtual:answer-shapes"));

let generation: number;
/** The requests that have gone out, by method and path, and how each is answered. */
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
      // Answering twice does no harm, as a promise resolves only once. It comes back when what the
      // answer let through has gone out.
      async answer(status = 200) {
        resolve(new Response(JSON.stringify({ id: "1" }), { status }));
        await settled();
      },
    });
    return promise;
  });
});

/**
 * A timer runs after the promise callbacks that are already queued, so the client's chains of
 * awaits get through before a test looks.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

const patch = (id: string) => takeTurn(() => apiClient.patch(path`/things/${id}`, { body: { a: 1 } }));
const submit = (id: string) => takeTurn(() => apiClient.post(path`/things/${id}/submit`));
/**
 * The GET is asked for before any answer and so belongs to the turn by itself. PUT and `rest`
 * follow an answer and need `next`.
 */
const readAndPut = (id: string, rest = async () => {}) =>
  inSteps(async (next) => {
    await apiClient.get(path`/things/${id}`);
    await next(() => apiClient.put(path`/things/${id}`, { body: {} }));
    await next(rest);
  });
const turn = (id: string, switches: "on" | "off") =>
  takeTurn(() => apiClient.post(path`/things/${id}/${switches}`), { switches });
/**
 * This also handles a rejection at once, so a save refused while the test awaits another isn't
 * reported as unhandled.
 */
const outcomeOf = (save: Promise<unknown>) =>
  save.then(
    () => "done",
    (error) => error.message,
  );

test("one record's saves go out in their order, whatever their length, and another's beside them", async () => {
  // The first save keeps its turn over GET, PUT and POST, so the submit pressed second is the
  // fifth to go out.
  const saves = [
    readAndPut("A", async () => void (await apiClient.post(path`/things/${"A"}/on`))),
    submit("A"),
    patch("B"),
  ];
  await settled();
  expect(calls()).toEqual(["GET /things/A", "PATCH /things/B"]);
  await sent[0]!.answer();
  expect(calls().slice(2)).toEqual(["PUT /things/A"]);
  await sent[2]!.answer();
  expect(calls().slice(3)).toEqual(["POST /things/A/on"]);
  await sent[3]!.answer();
  expect(calls().slice(4)).toEqual(["POST /things/A/submit"]);
  await Promise.all([sent[1]!.answer(), sent[4]!.answer()]);
  await Promise.all(saves);
  expect(savesUnderWay()).toEqual([]);
});

test("after a save that failed, what says what is to be stored is sent; what acts on what is stored isn't", async () => {
  const body = { a: 1 };
  const part = path`/things/${"A"}/parts`;
  const saves = [patch("A"), apiClient.post(part, { body }), apiClient.delete(path`/things/${"A"}`)];
  // All four wait behind the patch and keep its failure as their `refusal`; that the post and the
  // delete in between succeed doesn't lift it.
  const acts = [
    submit("A"),
    turn("A", "on"),
    apiClient.post(part, { body, actsOnStored: true }),
    apiClient.post(part, { body, onlyAsks: true, about: "/things" }),
  ].map(outcomeOf);
  const [failed, ...others] = saves.map(outcomeOf);
  await settled();
  await sent[0]!.answer(500);
  await sent[1]!.answer();
  await sent[2]!.answer();
  for (const act of acts) expect(await act).toMatch(/^An earlier change here couldn't be saved/);
  expect([await failed, ...(await Promise.all(others))]).toEqual([expect.any(String), "done", "done"]);
  expect(calls()).toEqual(["PATCH /things/A", "POST /things/A/parts", "DELETE /things/A"]);
});

test("a new record is an entry of its own, as is one that is looked up in a list; a check of the list waits", async () => {
  const create = () => apiClient.post(path`/things`, { body: {} });
  // The list is read for A alone, so this holds back A's patch but not B's.
  const readListed = inSteps(async (next) => {
    await aboutEntries(["A"], () => apiClient.get("/things"));
    await next(() => apiClient.put(path`/things/${"A"}`, { body: {} }));
  });
  const saves = [create(), create(), readListed, patch("B"), patch("A")];
  const check = apiClient.post("/things/check", { onlyAsks: true, about: "/things" });
  await settled();
  expect(calls()).toEqual(["GET /things", "POST /things", "POST /things", "PATCH /things/B"]);
  await sent[0]!.answer();
  await sent[4]!.answer();
  expect(calls().slice(4)).toEqual(["PUT /things/A", "PATCH /things/A"]);
  // These are six. The check is about the whole list, so it goes out as the seventh, once the
  // others are answered.
  for (const { answer } of [...sent]) await answer();
  await Promise.all(saves);
  await sent[6]!.answer();
  await check;
});

describe("what turns something off", () => {
  test("stops a record that is saved whole and on, as a failed save doesn't", async () => {
    const saveWhole = () =>
      takeTurn(() => apiClient.put(path`/things/${"A"}`, { body: {} }), { switches: "whole" });
    const saves = [patch("A"), saveWhole(), saveWhole()].map(outcomeOf);
    await settled();
    await sent[0]!.answer(500);
    expect(calls()).toEqual(["PATCH /things/A", "PUT /things/A"]);
    // The off refuses both PUTs, but the first is already on its way: the off waits for its
    // answer, and only the second is dropped.
    const off = outcomeOf(turn("A", "off"));
    await sent[1]!.answer();
    await sent[2]!.answer();
    expect(await saves[2]).toMatch(/^This was turned off/);
    expect([await off, calls()[2]]).toEqual(["done", "POST /things/A/off"]);
  });

  test("waits for no other save, and no command that still waits is sent after it", async () => {
    // The patch carries no switch, so the off doesn't wait for it. The submit does, and then finds
    // itself refused although the patch was saved.
    const [, submitting] = [patch("A"), submit("A"), turn("A", "off")].map(outcomeOf);
    await settled();
    expect(calls()).toEqual(["PATCH /things/A", "POST /things/A/off"]);
    await sent[1]!.answer();
    await sent[0]!.answer();
    expect(await submitting).toBe("This was turned off meanwhile, so nothing was sent.");
  });

  test("stands behind what has turned it on, and goes out though that failed", async () => {
    void outcomeOf(turn("A", "on"));
    await settled();
    // The second may be about others, too.
    const offs = [turn("A", "off"), turn("A", "off")].map(outcomeOf);
    await settled();
    expect(calls()).toEqual(["POST /things/A/on"]);
    // The failure refuses neither off. The first goes out and holds back the second, which becomes
    // `sent[2]` once `sent[1]` is answered.
    await sent[0]!.answer(500);
    await sent[1]!.answer();
    await sent[2]!.answer();
    expect(await Promise.all(offs)).toEqual(["done", "done"]);
  });
});

test("nothing waits for a question, a new record or a job that goes on", async () => {
  const asked = [
    apiClient.post(path`/things/${"A"}/check`, { onlyAsks: true }),
    apiClient.post("/things", { body: {} }),
    submit("A"),
  ];
  await settled();
  // The 202 ends the submit's turn, so A's patch can go while the question and the new record are
  // still open.
  void sent[2]!.answer(202);
  void patch("A");
  await settled();
  expect(calls()).toEqual([
    "POST /things/A/check",
    "POST /things",
    "POST /things/A/submit",
    "PATCH /things/A",
  ]);
  for (const { answer } of sent) await answer();
  await Promise.all(asked);
});

test("what waits would be lost with the page, what is on its way wouldn't", async () => {
  const saves = [patch("A")];
  expect(hasUnsent()).toBe(false);
  saves.push(patch("A"));
  // Nothing was awaited since the press: a turn has to be in the line as soon as it is pressed.
  expect(hasUnsent()).toBe(true);
  await settled();
  await sent[0]!.answer();
  expect(hasUnsent()).toBe(false);
  await sent[1]!.answer();
  await Promise.all(saves);
});

test("nothing that waited is sent in another workspace", async () => {
  const [, waiting] = [patch("A"), patch("A")].map(outcomeOf);
  const steps = outcomeOf(readAndPut("B"));
  const left = Promise.withResolvers<void>();
  // Pressed before the workspace changes, with its first request after. The turn keeps the number
  // of its press, so C's patch is stopped too.
  const late = outcomeOf(inSteps((next) => left.promise.then(() => next(() => patch("C")))));
  await settled();
  generation++;
  left.resolve();
  for (const { answer } of [...sent]) await answer();
  for (const { answer } of [...sent]) await answer();
  for (const save of [waiting, steps, late]) expect(await save).toBe("The workspace was left.");
  expect(calls()).toEqual(["PATCH /things/A", "GET /things/B"]);
});

test("a save that goes on outside its turn fails in a test, and doesn't wait for ever", async () => {
  const told = vi.fn();
  const listeners = process.listeners("unhandledRejection");
  // Vitest listens here as well and would fail the run for the rejection this test expects, so its
  // listeners are set aside until the end.
  process.removeAllListeners("unhandledRejection").once("unhandledRejection", told);
  const save = takeTurn(async () => {
    await apiClient.put(path`/things/${"A"}`, { body: {} });
    // After an answer no turn is current, so this opens one of its own, behind the very save that
    // waits for it.
    await apiClient.post(path`/things/${"A"}/submit`);
  });
  await settled();
  await sent[0]!.answer();
  // The stuck turn is given up after `IDLE_MS`, a second, which is also as long as `waitFor` tries
  // by default.
  await vi.waitFor(() => expect(calls()).toHaveLength(2), { timeout: 5000 });
  await sent[1]!.answer();
  await save;
  expect(told).toHaveBeenCalledOnce();
  for (const listener of listeners) process.on("unhandledRejection", listener);
});
