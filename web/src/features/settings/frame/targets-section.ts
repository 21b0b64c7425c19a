import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { scrollToAnchor } from "#frame/navigation/anchor-links.ts";

const ATTEMPTS = 30;
const PAUSE_MS = 100;
const GAP = 12;

/** Waits about three seconds for the section, whose page and record may still be loading. */
export function scrollToTargetsSection(): void {
  let attempts = 0;
  const timer = setInterval(() => {
    if (scrollToAnchor("targets", GAP) || ++attempts === ATTEMPTS) clearInterval(timer);
  }, PAUSE_MS);
}

/** Links to the targets say `tab=sourcing`, in the query or behind the hash. */
export function useTargetsOnArrival(): void {
  const [{ search, hash }] = useState(useLocation());
  useEffect(() => {
    const tabIn = (query: string) => new URLSearchParams(query).get("tab");
    const tab = tabIn(search) ?? tabIn(hash.replace(/^[^?]*/, ""));
    if (tab === "sourcing") scrollToTargetsSection();
  }, [search, hash]);
}
