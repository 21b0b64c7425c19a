/*
 * Runs conversations against mocked endpoints and checks what the store holds after questions,
 * retries, resets and lookups end in different orders, and which messages make up the history.
 * Both endpoint functions are replaced by mocks, so no request is sent. Where timing matters, a
 * test queues a promise with mockRequest, starts the action, then settles the promise and reads
 * the store. The conversation variable is shared by the helpers and tests, and is replaced before
 * each test.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import type { ChatAnswer } from "#core/api/records/assistant.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { type AssistantMessage, buildChatHistory, createConversation } from "./conversation.ts";

vi.mock("#core/api/endpoints.ts", () => ({ endpoints: { aiChat: vi.fn(), aiConfirm: vi.fn() } }));

const aiChat = vi.mocked(endpoints.aiChat);
const aiConfirm = vi.mocked(endpoints.aiConfirm);
/**
 * Sixteen hex digits repeated four times give 64 lowercase characters, which is exactly what
 * SIGNATURE_PATTERN accepts. Replies that carry it therefore count as signed.
 */
const SIGNATURE = "0123456789abcdef".repeat(4);
const createAnswer = (text: string) => ({ answer: text, answer_signature: SIGNATURE }) as ChatAnswer;

/** Mocks one request, and lets the test decide when and how it ends. */
function mockRequest<T>(operation: { mockReturnValueOnce(promise: Promise<T>): unknown }) {
  const { promise, resolve, reject } = Promise.withResolvers<T>();
  // Each queued promise serves one call, in the order of queueing. Two mocked requests followed by
  // two questions therefore pair up as first with first and second with second.
  operation.mockReturnValueOnce(promise);
  const end =
    <Value>(settle: (value: Value) => void) =>
    async (value: Value) => {
      settle(value);
      // A timer runs only after the waiting promise callbacks, so the conversation has handled the
      // result by the time the test reads the store.
      await new Promise((next) => setTimeout(next));
    };
  return { succeed: end(resolve), fail: end(reject) };
}

let conversation: ReturnType<typeof createConversation>;
const getTexts = () => conversation.store.get().messages.map(({ text }) => text);
beforeEach(() => {
  // This also drops queued results and implementations, so an automatic answer set up by one test
  // can't reach the next.
  vi.resetAllMocks();
  conversation = createConversation();
});

test("ignores the error of a question that was replaced, and keeps waiting for the new answer", async () => {
  const first = mockRequest(aiChat);
  const second = mockRequest(aiChat);
  conversation.send(" one ");
  conversation.send("two");
  // No await is needed before this check: send() runs synchronously up to the request, and the
  // second question aborts the first one's signal before it makes its own call.
  expect(aiChat.mock.calls[0]![1]!.aborted).toBe(true);
  expect(aiChat.mock.calls[1]![0]).toEqual({ message: "two", history: [{ role: "user", text: "one" }] });

  // This is not an abort error, so only the check for the current request keeps it out of the
  // failure state. Pending stays true because the active controller already belongs to the second
  // question.
  await first.fail(new Error("late"));
  expect(conversation.store.get()).toMatchObject({ pending: true, failure: null });
  await second.succeed(createAnswer("both"));
  expect(conversation.store.get()).toMatchObject({ pending: false, failure: null });
  expect(getTexts()).toEqual(["one", "two", "both"]);
});

test("a retried question appears only once", async () => {
  const first = mockRequest(aiChat);
  conversation.send("one");
  await first.fail(new Error("down"));
  expect(conversation.store.get()).toMatchObject({ pending: false, failure: { text: "one" } });

  const again = mockRequest(aiChat);
  conversation.retry();
  expect(conversation.store.get()).toMatchObject({ pending: true, failure: null });
  // The history is empty because retry() takes the unanswered "one" off the end before it adds the
  // question again.
  expect(aiChat.mock.lastCall![0]).toEqual({ message: "one", history: [] });
  await again.succeed(createAnswer("here"));
  expect(getTexts()).toEqual(["one", "here"]);
});

test.each([
  ["a reset", () => conversation.reset(), []],
  ["a change of workspace", () => chooseWorkspace("w2"), ["one"]],
])("ignores answers that arrive after %s", async (_, leave, left) => {
  for (const end of ["succeed", "fail"] as const) {
    conversation = createConversation();
    const question = mockRequest(aiChat);
    const lookup = mockRequest(aiConfirm);
    conversation.send("one");
    conversation.confirm("m", { token: "t", label: "Offers" });
    leave();
    // With "fail", the same object simply becomes the reason of the rejection. Either way the late
    // result must leave no message and no failure, but the question must stop being pending.
    await question[end](createAnswer("late"));
    await lookup[end]({ answer: "late" });
    expect(conversation.store.get()).toMatchObject({ pending: false, failure: null });
    expect(getTexts()).toEqual(left);
  }
});

test("runs a lookup once, retries it only after an error, and puts the result below its reply", async () => {
  aiChat.mockImplementation(async ({ message }) => createAnswer(`re ${message}`));
  conversation.send("one");
  // The first answer must be in before "two" is sent, because a new question aborts the one that
  // is still waiting.
  await expect.poll(getTexts).toHaveLength(2);
  conversation.send("two");
  await expect.poll(getTexts).toHaveLength(4);

  // Index 1 is the reply "re one". The result must end up at index 2, before "two", although the
  // second exchange already exists when the lookup runs.
  const { id } = conversation.store.get().messages[1]!;
  const action = { token: "t", label: "Offers", asin: "B0TEST0001" };
  const run = mockRequest(aiConfirm);
  conversation.confirm(id, action);
  // The token is already "running", so this call does nothing. The call after the success is
  // ignored because of "done", which leaves two requests for four calls.
  conversation.confirm(id, action);
  await run.fail(new Error("busy"));
  expect(conversation.store.get().confirmed.get("t")).toBe("failed");
  expect(conversation.store.get().failure).toMatchObject({ text: "" });

  const again = mockRequest(aiConfirm);
  conversation.confirm(id, action);
  expect(conversation.store.get().failure).toBeNull();
  await again.succeed({ answer: "3 offers" });
  conversation.confirm(id, action);
  expect(aiConfirm.mock.calls).toEqual([[action], [action]]);
  expect(getTexts()).toEqual(["one", "re one", "3 offers", "two", "re two"]);
  expect(conversation.store.get().messages[2]).toMatchObject({ role: "assistant", confirmOf: "Offers" });
});

test("the history contains the last exchanges, and only replies that the service signed", () => {
  const user = (text: string): AssistantMessage => ({ id: text, role: "user", text });
  const reply = (text: string, answer_signature = SIGNATURE): AssistantMessage => ({
    id: text,
    role: "assistant",
    text,
    meta: { answer: text, answer_signature } as ChatAnswer,
  });

  // Twelve exchanges are 24 messages. The limit of ten exchanges keeps the last 20, so q0, a0, q1
  // and a1 are dropped.
  const long = Array.from({ length: 12 }, (_, i) => [user(`q${i}`), reply(`a${i}`)]).flat();
  expect(buildChatHistory(long).map(({ text }) => text)).toEqual(long.slice(4).map(({ text }) => text));

  // Each reply except the last breaks one rule: an uppercase signature, 63 characters instead of
  // 64, a text one character over 4000, or no response data. A question that is too long is cut to
  // 2000 characters instead of being left out.
  const odd = [
    user("x".repeat(2500)),
    reply("shouted", SIGNATURE.toUpperCase()),
    reply("short", SIGNATURE.slice(1)),
    reply("y".repeat(4001)),
    { ...reply("looked up"), meta: undefined },
    reply("fine"),
  ];
  expect(buildChatHistory(odd)).toEqual([
    { role: "user", text: "x".repeat(2000) },
    { role: "assistant", text: "fine", signature: SIGNATURE },
  ]);
});
