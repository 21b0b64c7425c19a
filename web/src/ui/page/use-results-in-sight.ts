import { type RefObject, useEffect, useRef } from "react";
import { isTypingTarget } from "../keyboard/page-keys.ts";
import { scrollBelowBars } from "./scroll-list-top.ts";

/**
 * Results that begin lower than this share of the window are as good as out of sight. With 0.5, a small window jumps
 * though it shows the first brands found; with 0.7, a pressed scan for price drops seems to do nothing.
 */
const LOW = 0.55;

/** Ends as soon as somebody types, or goes to another field than the one they are in. */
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
 * Brings the results of a pressed search up below the app's header and bars, once they are there and where they lie
 * low; not from under somebody who has gone on to a field meanwhile. Call `expect` as a run starts: with `false` for
 * one that starts by itself, since somebody is still busy with the form above.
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
