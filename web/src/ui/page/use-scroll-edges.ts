/*
 * Tracks whether a sideways scrolling element hides content at either end, and scrolls it by
 * steps. Scrolling and resizing both lead to the same measurement, and the caller must attach
 * `ref` to the element before the effect runs, because the effect runs only once.
 */
import { useCallback, useEffect, useRef, useState } from "react";

export type Edge = "start" | "end";

/**
 * For an element that scrolls sideways. Returns which ends hide content, and a function that scrolls toward
 * one of them.
 */
export function useScrollEdges<E extends HTMLElement>() {
  const ref = useRef<E>(null);
  const [edges, setEdges] = useState({ start: false, end: false });

  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    const updateEdges = () => {
      const overflow = element.scrollWidth - element.clientWidth;
      // In right-to-left text `scrollLeft` is negative. The 1px tolerance below absorbs fractional
      // positions.
      const position = Math.abs(element.scrollLeft);
      const start = overflow > 1 && position > 1;
      const end = overflow > 1 && position < overflow - 1;
      // Returning the previous object avoids a render on every scroll event.
      setEdges((previous) => (previous.start === start && previous.end === end ? previous : { start, end }));
    };
    updateEdges();
    element.addEventListener("scroll", updateEdges, { passive: true });
    const observer = typeof ResizeObserver === "undefined" ? undefined : new ResizeObserver(updateEdges);
    observer?.observe(element);
    return () => {
      element.removeEventListener("scroll", updateEdges);
      observer?.disconnect();
    };
  }, []);

  const scrollBy = useCallback((side: Edge) => {
    // Moves by 70% of the visible width, so some content stays in view: 280px for a width of 400,
    // but at least 120px.
    const step = Math.max(120, 0.7 * (ref.current?.clientWidth ?? 0));
    ref.current?.scrollBy({ left: side === "start" ? -step : step, behavior: "smooth" });
  }, []);

  return { ref, edges, scrollBy };
}
