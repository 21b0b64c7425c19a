import type { RefCallback } from "react";

/** Keeps track of the products whose rows have been visible, or within 200 pixels of the window. */
export function createRowWatcher(onSeen: () => void) {
  const seen = new Set<string>();
  const refs = new Map<string, RefCallback<Element>>();
  let observer: IntersectionObserver | undefined;

  function see(asins: string[]): void {
    const before = seen.size;
    for (const asin of asins) seen.add(asin);
    if (seen.size > before) onSeen();
  }

  function notice(entries: IntersectionObserverEntry[]): void {
    const inView = entries.filter((entry) => entry.isIntersecting).map((entry) => entry.target);
    for (const element of inView) observer?.unobserve(element);
    see(inView.flatMap((element) => element.getAttribute("data-eligibility-asin") ?? []));
  }

  const refOf =
    (asin: string): RefCallback<Element> =>
    (element) => {
      if (!element) return;
      element.setAttribute("data-eligibility-asin", asin);
      if (seen.has(asin)) return;
      if (typeof IntersectionObserver === "undefined") return see([asin]);
      observer ??= new IntersectionObserver(notice, { rootMargin: "200px" });
      observer.observe(element);
      return () => observer?.unobserve(element);
    };

  return {
    seen: seen as ReadonlySet<string>,
    /** Returns the `ref` for a row, or for any element in it. An ASIN always gets the same function. */
    observe(given: string): RefCallback<Element> {
      const asin = given.toUpperCase();
      const ref = refs.get(asin) ?? refOf(asin);
      refs.set(asin, ref);
      return ref;
    },
    disconnect: () => observer?.disconnect(),
  };
}
