import { createContext, type ReactNode, useContext, useState } from "react";
import { useRecordRecentPages } from "../navigation/recent-pages.ts";
import { useLoadedAhead } from "../use-loaded-ahead.ts";

type PageMapState = readonly [isOpen: boolean, setOpen: (open: boolean) => void];

const PageMapContext = createContext<PageMapState | null>(null);

/** Returns whether the page map is open, and a function to change that. Without a provider, no map appears. */
export function usePageMap(): PageMapState {
  const own = useState(false);
  return useContext(PageMapContext) ?? own;
}

const loadDialog = () => import("./page-map-dialog.tsx");

export function PageMapProvider({ children }: { children: ReactNode }) {
  useRecordRecentPages();
  const state = useState(false);
  const [isOpen, setOpen] = state;
  const dialog = useLoadedAhead(loadDialog, isOpen);
  return (
    <PageMapContext value={state}>
      {children}
      {dialog && <dialog.PageMap open={isOpen} onOpenChange={setOpen} />}
    </PageMapContext>
  );
}
