/*
 * Shares the open state of the page map through a context, and records visited pages while the
 * provider is mounted.
 */
import { createContext, type ReactNode, useContext, useState } from "react";
import { useRecordRecentPages } from "./recent-pages.ts";

type PageMapState = readonly [isOpen: boolean, setOpen: (open: boolean) => void];

/**
 * Without a provider, the map counts as closed and the setter does nothing.
 */
const PageMapContext = createContext<PageMapState>([false, () => {}]);
export const usePageMap = () => useContext(PageMapContext);

export function PageMapProvider({ children }: { children: ReactNode }) {
  useRecordRecentPages();
  return <PageMapContext value={useState(false)}>{children}</PageMapContext>;
}
