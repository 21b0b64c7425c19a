import { useCallback, useState } from "react";

/**
 * Returns a `ref`, and the width of its element in whole pixels. The width is correct from the first paint. For a
 * hidden element, the last width is kept.
 */
export function useElementWidth(initial: number) {
  const [width, setWidth] = useState(initial);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const updateWidth = (nextWidth: number) => Math.round(nextWidth) > 0 && setWidth(Math.round(nextWidth));
    updateWidth(element.clientWidth);
    if (typeof ResizeObserver !== "function") return;
    const observer = new ResizeObserver(([entry]) => updateWidth(entry?.contentRect.width ?? 0));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [ref, width] as const;
}
