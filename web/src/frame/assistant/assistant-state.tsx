import { createContext, type ReactNode, useContext, useMemo, useState } from "react";

interface AssistantState {
  /** Whether the panel beside the page is shown. */
  sheetOpen: boolean;
  setSheetOpen(open: boolean): void;
}

const AssistantContext = createContext<AssistantState | null>(null);

export function useAssistant(): AssistantState {
  const assistant = useContext(AssistantContext);
  if (!assistant) throw new Error("useAssistant must be used within <AssistantProvider>");
  return assistant;
}

export function AssistantProvider({ children }: { children: ReactNode }) {
  const [sheetOpen, setSheetOpen] = useState(false);
  const value = useMemo(() => ({ sheetOpen, setSheetOpen }), [sheetOpen]);
  return <AssistantContext value={value}>{children}</AssistantContext>;
}
