import { type RefObject, useEffect, useRef } from "react";
import { isTypingTarget } from "../keyboard/page-keys.ts";
import { scrollBelowBars } from "./scroll-list-top.ts";

/**
 * Results that start below this fraction of the window's height count as out of view. With 0.5, the page would scroll
 * in a small window even if the first results are already visible. With 0.7, a search could seem to do nothing.
 */
const VISIBLE_FRACTION = 0.55;

/** Returns a controller that aborts as soon as the user types or moves to another field. */
function createInputAbortController(): AbortController {
  const controller = new AbortController();
  const options = { capture: true, signal: controller.signal };
  const field = document.activeElement;
  window.addEventListener("input", () => controller.abort(), options);
  window.addEventListener(
    "focusin",
    ({ target }) => target !== field && isTypingTarget(target) && controller.abort(),
    options,
  );
  return controller;
}

/**
 * Scrolls to the results of a search when they arrive, if they're out of view. It doesn't scroll if the user
 * has continued typing or moved to another field. Call `expectResults` whenever a search starts, even if it started
 * automatically.
 */
export function useScrollToResults<ResultsElement extends HTMLElement>(
  results: unknown,
): {
  resultsRef: RefObject<ResultsElement | null>;
  expectResults: (search: { isUserStarted: boolean }) => void;
} {
  const resultsRef = useRef<ResultsElement>(null);
  const pendingScroll = useRef<AbortController>(null);
  useEffect(() => () => pendingScroll.current?.abort(), []);
  useEffect(() => {
    const scroll = pendingScroll.current;
    if (!results || !resultsRef.current || !scroll || scroll.signal.aborted) return;
    scroll.abort();
    scrollBelowBars(resultsRef.current, (top) => top > innerHeight * VISIBLE_FRACTION);
  }, [results]);
  return {
    resultsRef,
    expectResults({ isUserStarted }) {
      pendingScroll.current?.abort();
      if (isUserStarted) pendingScroll.current = createInputAbortController();
    },
  };
}
