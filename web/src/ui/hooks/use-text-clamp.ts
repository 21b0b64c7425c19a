import { useCallback, useLayoutEffect, useRef, useState } from "react";

/**
 * Returns a `ref`, and whether the content of its element is cut off. Measures it again when `content` or the element's
 * size changes.
 */
export function useTextClamp<E extends HTMLElement>(content: unknown) {
  const ref = useRef<E>(null);
  const [clamped, setClamped] = useState(false);

  const measure = useCallback(() => {
    const element = ref.current;
    if (!element) return;
    const { scrollHeight, clientHeight, scrollWidth, clientWidth } = element;
    setClamped(scrollHeight > clientHeight + 1 || scrollWidth > clientWidth + 1);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other content may overflow in the same size
  useLayoutEffect(() => {
    measure();
    if (!ref.current || typeof ResizeObserver === "undefined") return;
    const observer = new ResizeObserver(measure);
    observer.observe(ref.current);
    return () => observer.disconnect();
  }, [content, measure]);

  return { ref, clamped };
}
