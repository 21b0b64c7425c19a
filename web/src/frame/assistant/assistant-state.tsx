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
    /** Whether the panel beside the page is shown. */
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
  /** Whose conversation it is; another one begins with another scope. */
  scope?: string;
  children: ReactNode;
}

/** Holds the one conversation that panel, page and palette share. */
export function AssistantProvider({ scope, children }: AssistantProviderProps) {
  const [conversation] = useState(createConversation);
  const [sheetOpen, setSheetOpen] = useState(false);
  const state = conversation.store.use();
  useOwnConversation(conversation, useScope(scope));

  const value = useMemo(() => {
    const { store: _, ...actions } = conversation;
    return { ...state, ...actions, sheetOpen, setSheetOpen };
  }, [conversation, state, sheetOpen]);
  return <AssistantContext value={value}>{children}</AssistantContext>;
}

/** The scope while the person's record is still on its way. */
const UNKNOWN = ":";

function useScope(given: string | undefined): string {
  const me = useAuthOrNull()?.me;
  return given ?? `${me?.user_id ?? ""}:${me?.organization_id ?? ""}`;
}

/** Ends the conversation with its scope, before anything of the next one is on the screen. */
function useOwnConversation(conversation: Conversation, scope: string): void {
  const last = useRef(scope);
  useLayoutEffect(() => {
    // A question that was asked before the record arrived belongs to the same person and workspace.
    if (last.current !== scope && last.current !== UNKNOWN) conversation.reset();
    last.current = scope;
  }, [conversation, scope]);
  useEffect(() => conversation.reset, [conversation]);
}
