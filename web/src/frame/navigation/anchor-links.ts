import { useEffect, useEffectEvent } from "react";
import { useLocation } from "react-router";
import { isMotionAllowed } from "#ui/hooks/use-motion.ts";
import { useIsHistoryNavigation } from "#ui/keyboard/use-initial-focus.ts";
import { getHeaderHeight } from "#ui/page/header-height.ts";

/** The space between the header and an element that the page has scrolled to. */
export const ANCHOR_GAP = 12;

/** Scrolls an element to just below the header. Returns false if it doesn't exist. */
export function scrollToAnchor(id: string, extraOffset = 0): boolean {
  const element = document.getElementById(id);
  if (!element) return false;
  const top = element.getBoundingClientRect().top + window.scrollY - getHeaderHeight() - extraOffset;
  window.scrollTo({ top: Math.max(0, top), behavior: isMotionAllowed() ? "smooth" : "instant" });
  return true;
}

/**
 * Scrolls to an element as soon as it appears, unless the user does something first. Returns a function that stops
 * waiting.
 */
function scrollWhenShown(id: string): () => void {
  const controller = new AbortController();
  const stop = () => controller.abort();
  function scrollIfPresent() {
    const element = document.getElementById(id);
    if (!element) return;
    if (!element.closest("[data-scrolls-itself]")) scrollToAnchor(id, ANCHOR_GAP);
    stop();
  }
  const observer = new MutationObserver(scrollIfPresent);
  // Wait a frame, because a new page first scrolls to its top.
  const frame = requestAnimationFrame(() => {
    observer.observe(document.body, { childList: true, subtree: true });
    scrollIfPresent();
  });
  controller.signal.addEventListener("abort", () => {
    cancelAnimationFrame(frame);
    observer.disconnect();
  });
  for (const eventType of ["wheel", "pointerdown", "keydown"])
    window.addEventListener(eventType, stop, { capture: true, signal: controller.signal });
  return stop;
}

function parseHash(hash: string): string | null {
  try {
    return decodeURIComponent(hash.slice(1));
  } catch {
    return null;
  }
}

/**
 * Scrolls to the element in the URL's hash when a page opens. Skips elements inside `data-scrolls-itself`, because they
 * scroll into view on their own.
 */
export function useScrollToHash(): void {
  const { pathname, hash } = useLocation();
  const isHistoryNavigation = useIsHistoryNavigation();
  const startScroll = useEffectEvent(() => {
    const id = parseHash(hash);
    return id && !isHistoryNavigation ? scrollWhenShown(id) : undefined;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the path or the hash changes, but not the query
  useEffect(() => startScroll(), [pathname, hash]);
}

/** Returns the ID that a clicked link points to, if it is on the same page. */
function getClickedAnchor(event: MouseEvent): string | null {
  if (event.defaultPrevented || event.button !== 0) return null;
  if (event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return null;
  const link = event.target instanceof Element && event.target.closest("a[href]");
  if (!link || !["", "_self"].includes(link.getAttribute("target") ?? "")) return null;
  const href = link.getAttribute("href") ?? "";
  return /^#[^/]/.test(href) ? parseHash(href) : null;
}

function followAnchor(event: MouseEvent): void {
  const id = getClickedAnchor(event);
  if (id === null || !scrollToAnchor(id, ANCHOR_GAP)) return;
  event.preventDefault();
  const target = document.getElementById(id);
  if (target?.hasAttribute("tabindex")) target.focus({ preventScroll: true });
}

export const useAnchorLinks = (): void =>
  useEffect(() => {
    document.addEventListener("click", followAnchor, true);
    return () => document.removeEventListener("click", followAnchor, true);
  }, []);
