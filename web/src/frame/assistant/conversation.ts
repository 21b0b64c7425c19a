import { isAbortError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { ChatAnswer, ChatHistoryEntry, ProposedAction } from "#core/api/records/assistant.ts";
import { createStore } from "#core/page/store.ts";
import { createSessionCheck } from "#core/session/session-store.ts";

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

interface ConversationState {
  messages: readonly AssistantMessage[];
  /** Whether a question is waiting for its answer. */
  pending: boolean;
  failure: AssistantFailure | null;
  /** The state of each lookup that the user has run, by token. */
  confirmed: ReadonlyMap<string, ProposedActionState>;
}

const INITIAL_STATE: ConversationState = {
  messages: [],
  pending: false,
  failure: null,
  confirmed: new Map(),
};

export const ASSISTANT_MAX_CHARS = 2000;
const MAX_REPLY_CHARS = 4000;
const SIGNATURE_PATTERN = /^[\da-f]{64}$/;

export function validateAssistantInput(text: string): string | undefined {
  const { length } = text.trim();
  if (length < 2) return "Type at least 2 characters.";
  if (length > ASSISTANT_MAX_CHARS) return `Keep it under ${ASSISTANT_MAX_CHARS} characters.`;
  return undefined;
}

/** The service only accepts questions, and replies that it has signed. */
function isAcceptedAsHistory({ role, text, meta }: AssistantMessage): boolean {
  if (!text.trim()) return false;
  if (role === "user") return true;
  return SIGNATURE_PATTERN.test(meta?.answer_signature ?? "") && text.length <= MAX_REPLY_CHARS;
}

const toHistoryEntry = ({ role, text, meta }: AssistantMessage): ChatHistoryEntry =>
  role === "user"
    ? { role, text: text.slice(0, ASSISTANT_MAX_CHARS) }
    : { role, text, signature: meta?.answer_signature };

/** Returns the history to send with the next question. */
export const buildChatHistory = (
  messages: readonly AssistantMessage[],
  maxExchanges = 10,
): ChatHistoryEntry[] =>
  messages
    .filter(isAcceptedAsHistory)
    .slice(-2 * maxExchanges)
    .map(toHistoryEntry);

let idCount = 0;
export const newMessageId = () => `m${Date.now().toString(36)}-${(idCount++).toString(36)}`;

/** A conversation with the assistant. It is only kept in memory. */
export function createConversation() {
  const store = createStore(INITIAL_STATE);
  const { get, set } = store;
  const update = (changes: Partial<ConversationState>) => set({ ...get(), ...changes });
  const append = (message: AssistantMessage) => update({ messages: [...get().messages, message] });

  let resetCount = 0;
  let activeRequest: AbortController | null = null;

  /** Returns a function that checks whether the conversation, user and workspace are still the same. */
  function createConversationCheck(): () => boolean {
    const initialResetCount = resetCount;
    const isSameSession = createSessionCheck();
    return () => initialResetCount === resetCount && isSameSession();
  }

  async function fetchAnswer(text: string, previousMessages: readonly AssistantMessage[]): Promise<void> {
    activeRequest?.abort();
    const controller = new AbortController();
    activeRequest = controller;
    const isSameConversation = createConversationCheck();
    const isCurrent = () => !controller.signal.aborted && isSameConversation();
    update({ pending: true, failure: null });
    try {
      const question = { message: text, history: buildChatHistory(previousMessages) };
      const response = await endpoints.aiChat(question, controller.signal);
      if (isCurrent())
        append({ id: newMessageId(), role: "assistant", text: response.answer, meta: response });
    } catch (error) {
      if (isCurrent() && !isAbortError(error)) update({ failure: { error, text } });
    } finally {
      if (activeRequest === controller) {
        activeRequest = null;
        update({ pending: false });
      }
    }
  }

  function addQuestion(text: string, previousMessages: readonly AssistantMessage[]): void {
    update({ messages: [...previousMessages, { id: newMessageId(), role: "user", text }] });
    void fetchAnswer(text, previousMessages);
  }

  return {
    store,

    send(text: string): void {
      const question = text.trim();
      if (question) addQuestion(question, get().messages);
    },

    /** Sends the failed question again. Failed lookups have their own button. */
    retry(): void {
      const { failure, messages } = get();
      if (!failure?.text) {
        update({ failure: null });
        return;
      }
      const isQuestionLast = messages.at(-1)?.role === "user";
      const previousMessages = isQuestionLast ? messages.slice(0, -1) : messages;
      addQuestion(failure.text, previousMessages);
    },

    reset(): void {
      resetCount++;
      activeRequest?.abort();
      activeRequest = null;
      set(INITIAL_STATE);
    },

    /** Runs a lookup that a reply suggested, and adds the result below that reply. */
    async confirm(messageId: string, action: ProposedAction): Promise<void> {
      const { token, label } = action;
      const setActionState = (state: ProposedActionState) =>
        update({ confirmed: new Map(get().confirmed).set(token, state) });
      const { confirmed, failure } = get();
      const currentState = confirmed.get(token);
      if (currentState === "running" || currentState === "done") return;

      const isSameConversation = createConversationCheck();
      // Clear the error of an earlier lookup.
      if (failure?.text === "") update({ failure: null });
      setActionState("running");
      try {
        const { answer } = await endpoints.aiConfirm(action);
        if (!isSameConversation()) return;
        setActionState("done");
        const messages = [...get().messages];
        const proposalIndex = messages.findIndex(({ id }) => id === messageId);
        const result = { id: newMessageId(), role: "assistant", text: answer, confirmOf: label } as const;
        messages.splice(proposalIndex < 0 ? messages.length : proposalIndex + 1, 0, result);
        update({ messages });
      } catch (error) {
        if (!isSameConversation()) return;
        setActionState("failed");
        update({ failure: { error, text: "" } });
      }
    },
  };
}

export type Conversation = ReturnType<typeof createConversation>;
