import { isAbort } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { ChatAnswer, ChatHistoryEntry, ProposedAction } from "#core/api/records/assistant.ts";
import { createStore } from "#core/page/store.ts";
import { rememberSession } from "#core/session/session-store.ts";

export interface AssistantMessage {
  id: string;
  role: "user" | "assistant";
  text: string;
  /** The whole answer; only on a reply to a question. */
  meta?: ChatAnswer;
  /** On the result of a lookup: what was proposed. */
  confirmOf?: string;
}

export interface AssistantFailure {
  error: unknown;
  /** The question to send again; empty when a lookup failed. */
  text: string;
}

export type ProposedActionState = "running" | "done" | "failed";

interface Snapshot {
  messages: readonly AssistantMessage[];
  /** A question is waiting for its answer. */
  pending: boolean;
  failure: AssistantFailure | null;
  /** What became of the lookups that were run, by their token. */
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

/** What the service is reminded of: questions, and the replies that it signed. */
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

/** A conversation with the assistant. It is kept in memory only. */
export function createConversation() {
  const store = createStore(EMPTY);
  const { get, set } = store;
  const change = (part: Partial<Snapshot>) => set({ ...get(), ...part });
  const append = (message: AssistantMessage) => change({ messages: [...get().messages, message] });

  let generation = 0;
  let underWay: AbortController | null = null;

  /** Tells later on whether this is still the same conversation of the same person in the same workspace. */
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

    /** Asks the question again that failed; a failed lookup has its own button for that. */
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

    /** Runs a lookup that a reply proposed. Its result goes under that reply. */
    async confirm(messageId: string, action: ProposedAction): Promise<void> {
      const { token, label } = action;
      const mark = (state: ProposedActionState) =>
        change({ confirmed: new Map(get().confirmed).set(token, state) });
      const { confirmed, failure } = get();
      if (confirmed.has(token) && confirmed.get(token) !== "failed") return;

      const isWanted = remember();
      // Another try answers what the last one reported.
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
