import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { ANCHOR_GAP, scrollToAnchor } from "#frame/navigation/anchor-links.ts";

const MAX_ATTEMPTS = 30;
const RETRY_DELAY_MS = 100;

/** Waits up to three seconds for the section, because the page and its data may still be loading. */
export function scrollToTargetsSection(): void {
  let attempts = 0;
  const timer = setInterval(() => {
    attempts++;
    const hasScrolled = scrollToAnchor("targets", ANCHOR_GAP);
    if (hasScrolled || attempts === MAX_ATTEMPTS) clearInterval(timer);
  }, RETRY_DELAY_MS);
}

/** Scrolls to the targets if the URL contains `tab=sourcing`, either in the query or in the hash. */
export function useScrollToTargets(): void {
  // Ignore later changes of the URL.
  const [{ search, hash }] = useState(useLocation());
  useEffect(() => {
    const getTab = (query: string) => new URLSearchParams(query).get("tab");
    const tab = getTab(search) ?? getTab(hash.replace(/^[^?]*/, ""));
    if (tab === "sourcing") scrollToTargetsSection();
  }, [search, hash]);
}
