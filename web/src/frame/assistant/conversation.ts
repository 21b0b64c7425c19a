import { isAbort } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { ChatAnswer, ChatHistoryEntry, ProposedAction } from "#core/api/records/assistant.ts";
import { createStore } from "#core/page/store.ts";
import { rememberSession } from "#core/session/session-store.ts";

export interface AssistantMessage {
  id: string;
  role: "user" | "assistant";
  text: string;
  /** The full response. Only replies to a question have it. */
  meta?: ChatAnswer;
  /** The name of the lookup, if this message is its result. */
  confirmOf?: string;
}

export interface AssistantFailure {
  error: unknown;
  /** The question to send again. Empty if a lookup failed. */
  text: string;
}

export type ProposedActionState = "running" | "done" | "failed";

interface Snapshot {
  messages: readonly AssistantMessage[];
  /** Whether a question is waiting for its answer. */
  pending: boolean;
  failure: AssistantFailure | null;
  /** The state of each lookup that the user has run, by token. */
  confirmed: ReadonlyMap<string, ProposedActionState>;
}

const EMPTY: Snapshot = { messages: [], pending: false, failure: null, confirmed: new Map() };

export const ASSISTANT_MAX_CHARS = 2000;
const LONGEST_REPLY_IN_HISTORY = 4000;
const SIGNATURE = /^[\da-f]{64}$/;

export function validateAssistantInput(text: string): string | undefined {
  const { length } = text.trim();
  if (length < 2) return "Type at least 2 characters.";
  if (length > ASSISTANT_MAX_CHARS) return `Keep it under ${ASSISTANT_MAX_CHARS} characters.`;
  return undefined;
}

/** Returns the history to send with the next question. It leaves out replies that the service didn't sign. */
export function buildChatHistory(messages: readonly AssistantMessage[], exchanges = 10): ChatHistoryEntry[] {
  return messages
    .filter(({ text }) => text.trim())
    .flatMap(({ role, text, meta }): ChatHistoryEntry[] => {
      if (role === "user") return [{ role, text: text.slice(0, ASSISTANT_MAX_CHARS) }];
      const signature = meta?.answer_signature;
      const counts = signature && SIGNATURE.test(signature) && text.length <= LONGEST_REPLY_IN_HISTORY;
      return counts ? [{ role, text, signature }] : [];
    })
    .slice(-2 * exchanges);
}

let idCount = 0;
export const newMessageId = () => `m${Date.now().toString(36)}-${(idCount++).toString(36)}`;

/** A conversation with the assistant. It is only kept in memory. */
export function createConversation() {
  const store = createStore(EMPTY);
  const { get, set } = store;
  const change = (part: Partial<Snapshot>) => set({ ...get(), ...part });
  const append = (message: AssistantMessage) => change({ messages: [...get().messages, message] });

  let generation = 0;
  let underWay: AbortController | null = null;

  /** Returns a function that checks whether the conversation, user and workspace are still the same. */
  function remember(): () => boolean {
    const begun = generation;
    const isSameSession = rememberSession();
    return () => begun === generation && isSameSession();
  }

  async function ask(text: string, earlier: readonly AssistantMessage[]): Promise<void> {
    underWay?.abort();
    const own = new AbortController();
    underWay = own;
    const isSame = remember();
    const isWanted = () => !own.signal.aborted && isSame();
    change({ pending: true, failure: null });
    try {
      const question = { message: text, history: buildChatHistory(earlier) };
      const meta = await endpoints.aiChat(question, own.signal);
      if (isWanted()) append({ id: newMessageId(), role: "assistant", text: meta.answer, meta });
    } catch (error) {
      if (isWanted() && !isAbort(error)) change({ failure: { error, text } });
    } finally {
      if (underWay === own) {
        underWay = null;
        change({ pending: false });
      }
    }
  }

  function put(text: string, earlier: readonly AssistantMessage[]): void {
    change({ messages: [...earlier, { id: newMessageId(), role: "user", text }] });
    void ask(text, earlier);
  }

  return {
    store,

    send(text: string): void {
      const question = text.trim();
      if (question) put(question, get().messages);
    },

    /** Sends the failed question again. Failed lookups have their own button. */
    retry(): void {
      const { failure, messages } = get();
      if (!failure?.text) change({ failure: null });
      else put(failure.text, messages.at(-1)?.role === "user" ? messages.slice(0, -1) : messages);
    },

    reset(): void {
      generation++;
      underWay?.abort();
      underWay = null;
      set(EMPTY);
    },

    /** Runs a lookup that a reply suggested, and adds the result below that reply. */
    async confirm(messageId: string, action: ProposedAction): Promise<void> {
      const { token, label } = action;
      const mark = (state: ProposedActionState) =>
        change({ confirmed: new Map(get().confirmed).set(token, state) });
      const { confirmed, failure } = get();
      if (confirmed.has(token) && confirmed.get(token) !== "failed") return;

      const isWanted = remember();
      // Clear the error of an earlier lookup.
      if (failure?.text === "") change({ failure: null });
      mark("running");
      try {
        const { answer } = await endpoints.aiConfirm(action);
        if (!isWanted()) return;
        mark("done");
        const messages = [...get().messages];
        const proposal = messages.findIndex(({ id }) => id === messageId);
        const result = { id: newMessageId(), role: "assistant", text: answer, confirmOf: label } as const;
        messages.splice(proposal < 0 ? messages.length : proposal + 1, 0, result);
        change({ messages });
      } catch (error) {
        if (!isWanted()) return;
        mark("failed");
        change({ failure: { error, text: "" } });
      }
    },
  };
}

export type Conversation = ReturnType<typeof createConversation>;
