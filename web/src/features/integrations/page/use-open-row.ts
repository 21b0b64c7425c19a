import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { scrollToAnchor } from "#frame/anchor-links.ts";
import { anchorIntegration } from "./integration-list.ts";

/** Time for a row's detail to be drawn. */
const SCROLL_AFTER_MS = 50;

/** The key of the one open row. A hash opens its row first and then scrolls to its place. */
export function useOpenRow() {
  const hash = useLocation().hash.slice(1);
  const [openKey, setOpenKey] = useState<string>();
  const [anchor, setAnchor] = useState<string>();

  const wanted = anchorIntegration(hash);
  if (wanted && hash !== anchor) {
    setAnchor(hash);
    setOpenKey(wanted);
  }

  useEffect(() => {
    if (!anchor || anchorIntegration(anchor) !== openKey) return;
    const timer = setTimeout(() => scrollToAnchor(anchor, 12), SCROLL_AFTER_MS);
    return () => clearTimeout(timer);
  }, [anchor, openKey]);

  return [openKey, setOpenKey] as const;
}
