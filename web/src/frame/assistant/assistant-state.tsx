import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { useAuthOrNull } from "#core/session/desktop-auth-context.tsx";
import { type Conversation, createConversation } from "./conversation.ts";

export type AssistantState = ReturnType<Conversation["store"]["get"]> &
  Omit<Conversation, "store"> & {
    sheetOpen: boolean;
    setSheetOpen(open: boolean): void;
  };

export const AssistantContext = createContext<AssistantState | null>(null);

export function useAssistant(): AssistantState {
  const assistant = useContext(AssistantContext);
  if (!assistant) throw new Error("useAssistant must be used inside <AssistantProvider>");
  return assistant;
}

interface AssistantProviderProps {
  /** Identifies the user and workspace. When it changes, a new conversation starts. */
  scope?: string;
  children: ReactNode;
}

/** Provides the one conversation that the panel, the assistant's page and the command palette share. */
export function AssistantProvider({ scope, children }: AssistantProviderProps) {
  const [conversation] = useState(createConversation);
  const [sheetOpen, setSheetOpen] = useState(false);
  const state = conversation.store.use();
  useResetOnScopeChange(conversation, useScope(scope));

  const value = useMemo(() => {
    const { store: _, ...actions } = conversation;
    return { ...state, ...actions, sheetOpen, setSheetOpen };
  }, [conversation, state, sheetOpen]);
  return <AssistantContext value={value}>{children}</AssistantContext>;
}

/** The scope while the user's record is still loading. */
const LOADING_SCOPE = ":";

function useScope(explicitScope: string | undefined): string {
  const me = useAuthOrNull()?.me;
  return explicitScope ?? `${me?.user_id ?? ""}:${me?.organization_id ?? ""}`;
}

/** Clears the conversation when the scope changes, before the next user or workspace can see it. */
function useResetOnScopeChange(conversation: Conversation, scope: string): void {
  const previousScope = useRef(scope);
  useLayoutEffect(() => {
    // Keep questions from before the user's record had loaded, because they belong to the same user and workspace.
    if (previousScope.current !== scope && previousScope.current !== LOADING_SCOPE) conversation.reset();
    previousScope.current = scope;
  }, [conversation, scope]);
  useEffect(() => conversation.reset, [conversation]);
}
