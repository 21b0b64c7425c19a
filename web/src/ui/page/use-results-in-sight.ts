import { type RefObject, useEffect, useRef } from "react";
import { scrollBelowBars } from "./scroll-list-top.ts";

/** Results that begin lower than this share of the window are as good as out of sight. */
const LOW = 0.55;

/**
 * Brings the results of a pressed search up below the app's header and bars, once they are there and where they lie
 * low. Call `expect` as a run starts: with `false` for one that starts by itself, since somebody is still busy with
 * the form above.
 */
export function useResultsInSight<Area extends HTMLElement>(
  answer: unknown,
): { area: RefObject<Area | null>; expect: (isPressed: boolean) => void } {
  const area = useRef<Area>(null);
  const isExpected = useRef(false);
  useEffect(() => {
    if (!answer || !isExpected.current || !area.current) return;
    isExpected.current = false;
    scrollBelowBars(area.current, (top) => top > innerHeight * LOW);
  }, [answer]);
  return {
    area,
    expect(isPressed) {
      isExpected.current = isPressed;
    },
  };
}
