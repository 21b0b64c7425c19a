import { useCallback, useState } from "react";

/** The width of an element's content in whole pixels, known before the first paint. A hidden one keeps its last. */
export function useElementWidth(initial: number) {
  const [width, setWidth] = useState(initial);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const take = (measured: number) => Math.round(measured) > 0 && setWidth(Math.round(measured));
    take(element.clientWidth);
    if (typeof ResizeObserver !== "function") return;
    const observer = new ResizeObserver(([entry]) => take(entry?.contentRect.width ?? 0));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [ref, width] as const;
}
