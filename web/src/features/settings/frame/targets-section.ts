import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { scrollToAnchor } from "#frame/navigation/anchor-links.ts";

const ATTEMPTS = 30;
const PAUSE_MS = 100;
const GAP = 12;

/** Waits up to three seconds for the section, because the page and its data may still be loading. */
export function scrollToTargetsSection(): void {
  let attempts = 0;
  const timer = setInterval(() => {
    if (scrollToAnchor("targets", GAP) || ++attempts === ATTEMPTS) clearInterval(timer);
  }, PAUSE_MS);
}

/** Scrolls to the targets if the URL contains `tab=sourcing`, either in the query or in the hash. */
export function useTargetsOnArrival(): void {
  const [{ search, hash }] = useState(useLocation());
  useEffect(() => {
    const tabIn = (query: string) => new URLSearchParams(query).get("tab");
    const tab = tabIn(search) ?? tabIn(hash.replace(/^[^?]*/, ""));
    if (tab === "sourcing") scrollToTargetsSection();
  }, [search, hash]);
}
