import { type RefObject, useEffect, useRef } from "react";
import { isTypingTarget } from "../keyboard/page-keys.ts";
import { scrollBelowBars } from "./scroll-list-top.ts";

/**
 * Results that start below this fraction of the window's height count as out of view. With 0.5, the page would scroll
 * in a small window even if the first results are already visible. With 0.7, a search could seem to do nothing.
 */
const LOW = 0.55;

/** Returns a controller that aborts as soon as the user types or moves to another field. */
function untilFieldInUse(): AbortController {
  const waiting = new AbortController();
  const options = { capture: true, signal: waiting.signal };
  const field = document.activeElement;
  window.addEventListener("input", () => waiting.abort(), options);
  window.addEventListener(
    "focusin",
    ({ target }) => target !== field && isTypingTarget(target) && waiting.abort(),
    options,
  );
  return waiting;
}

/**
 * Scrolls to the results of a search when they arrive, if they're out of view. It doesn't scroll if the user
 * has continued typing or moved to another field. Call `expect` whenever a search starts, with `true` if the
 * user started it, and `false` if it started automatically.
 */
export function useResultsInSight<Area extends HTMLElement>(
  answer: unknown,
): { area: RefObject<Area | null>; expect: (isPressed: boolean) => void } {
  const area = useRef<Area>(null);
  const waiting = useRef<AbortController>(null);
  useEffect(() => () => waiting.current?.abort(), []);
  useEffect(() => {
    if (!answer || !area.current || waiting.current?.signal.aborted !== false) return;
    waiting.current.abort();
    scrollBelowBars(area.current, (top) => top > innerHeight * LOW);
  }, [answer]);
  return {
    area,
    expect(isPressed) {
      waiting.current?.abort();
      if (isPressed) waiting.current = untilFieldInUse();
    },
  };
}
