/*
 * Shares one open state between the page map and whatever opens it, and records visited pages. The
 * dialog's code comes from a dynamic import and is rendered once the module is there.
 */
import { createContext, type ReactNode, useContext, useState } from "react";
import { useRecordRecentPages } from "../navigation/recent-pages.ts";
import { usePreloadedModule } from "../use-preloaded-module.ts";

type PageMapState = readonly [isOpen: boolean, setOpen: (open: boolean) => void];

const PageMapContext = createContext<PageMapState | null>(null);

/** Returns whether the page map is open, and a function to change that. Without a provider, no map appears. */
export function usePageMap(): PageMapState {
  // Hooks must run in the same order on every render, so this one is called even when a provider
  // exists.
  const localState = useState(false);
  return useContext(PageMapContext) ?? localState;
}

const loadDialog = () => import("./page-map-dialog.tsx");

export function PageMapProvider({ children }: { children: ReactNode }) {
  useRecordRecentPages();
  const state = useState(false);
  const [isOpen, setOpen] = state;
  const dialogModule = usePreloadedModule(loadDialog, isOpen);
  return (
    <PageMapContext value={state}>
      {children}
      {dialogModule && <dialogModule.PageMap open={isOpen} onOpenChange={setOpen} />}
    </PageMapContext>
  );
}
