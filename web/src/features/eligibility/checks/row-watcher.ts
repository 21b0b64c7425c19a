import type { RefCallback } from "react";

/** Keeps track of the products whose rows have been visible, or within 200 pixels of the window. */
export function createRowWatcher(onSeen: () => void) {
  const seenAsins = new Set<string>();
  const refByAsin = new Map<string, RefCallback<Element>>();
  let observer: IntersectionObserver | undefined;

  function addSeen(asins: string[]): void {
    const previousSize = seenAsins.size;
    for (const asin of asins) seenAsins.add(asin);
    if (seenAsins.size > previousSize) onSeen();
  }

  function handleEntries(entries: IntersectionObserverEntry[]): void {
    const visibleElements = entries.filter((entry) => entry.isIntersecting).map((entry) => entry.target);
    for (const element of visibleElements) observer?.unobserve(element);
    addSeen(visibleElements.map((element) => element.getAttribute("data-eligibility-asin")!));
  }

  const createRef =
    (asin: string): RefCallback<Element> =>
    (element) => {
      if (!element) return;
      element.setAttribute("data-eligibility-asin", asin);
      if (seenAsins.has(asin)) return;
      if (typeof IntersectionObserver === "undefined") return addSeen([asin]);
      observer ??= new IntersectionObserver(handleEntries, { rootMargin: "200px" });
      observer.observe(element);
      return () => observer?.unobserve(element);
    };

  return {
    seenAsins: seenAsins as ReadonlySet<string>,
    /** Returns the `ref` for a row, or for any element in it. An ASIN always gets the same function. */
    observe(rowAsin: string): RefCallback<Element> {
      const asin = rowAsin.toUpperCase();
      const ref = refByAsin.get(asin) ?? createRef(asin);
      refByAsin.set(asin, ref);
      return ref;
    },
    disconnect: () => observer?.disconnect(),
  };
}
