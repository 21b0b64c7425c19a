import { useIsFetching } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { qk } from "#core/api/endpoints.ts";
import { ANCHOR_GAP, scrollToAnchor } from "#frame/navigation/anchor-links.ts";
import { anchorIntegration } from "./integration-list.ts";

/** Gives the row's details time to render. */
const SCROLL_DELAY_MS = 50;

/** Returns how many queries are being fetched for the first time. */
const useInitialFetchCount = (queryKey: readonly unknown[]) =>
  useIsFetching({ queryKey, predicate: ({ state }) => state.dataUpdateCount + state.errorUpdateCount === 0 });

/** Only one row is open at a time. If the URL's hash refers to a row, opens that row and scrolls to it. */
export function useOpenRow() {
  const hash = useLocation().hash.slice(1);
  const [openKey, setOpenKey] = useState<string>();
  const [anchor, setAnchor] = useState<string>();

  const linkedKey = anchorIntegration(hash);
  if (linkedKey && hash !== anchor) {
    setAnchor(hash);
    setOpenKey(linkedKey);
  }

  const pendingCount = useInitialFetchCount(qk.spapiCheck) + useInitialFetchCount(qk.marketplaces);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every response moves the target further down
  useEffect(() => {
    if (!anchor || anchorIntegration(anchor) !== openKey) return;
    const timer = setTimeout(() => scrollToAnchor(anchor, ANCHOR_GAP), SCROLL_DELAY_MS);
    return () => clearTimeout(timer);
  }, [anchor, openKey, pendingCount]);

  return [openKey, setOpenKey] as const;
}
