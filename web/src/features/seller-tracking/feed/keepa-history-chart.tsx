/*
 * Shows a product's Keepa graph, but requests the image only once the figure comes within 200px of
 * the visible area. Until then the query stays disabled and the figure shows a spinner; afterwards
 * it shows the image or, if the request fails, a short text.
 */
import { useCallback, useState } from "react";
import { Spinner } from "#ui/status/spinner.tsx";
import { CHART_SIZE, useKeepaGraphImage } from "./use-keepa-charts.ts";

/** Becomes true when the element first gets close to the visible area, and stays true. */
function useLazyVisible() {
  // Without IntersectionObserver nothing could report the element as visible, so the chart counts
  // as visible from the first render.
  const [isVisible, setVisible] = useState(typeof IntersectionObserver === "undefined");
  // The empty dependency list keeps this function the same between renders. With a new function,
  // React would disconnect and observe again each time.
  const observeElement = useCallback((element: Element | null) => {
    if (!element) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setVisible(true),
      { rootMargin: "200px" },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  // Once visible, the ref becomes undefined, so React runs the cleanup above and the observer
  // disconnects.
  return { isVisible, ref: isVisible ? undefined : observeElement };
}

export function KeepaHistoryChart({ asin, title }: { asin: string; title: string }) {
  const { isVisible, ref } = useLazyVisible();
  const { data: imageUrl, isError } = useKeepaGraphImage(asin, isVisible);
  return (
    <figure
      ref={ref}
      aria-label={title}
      className="grid aspect-[480/220] w-full max-w-120 shrink-0 place-items-center self-start overflow-hidden rounded-card bg-well text-ink-3 text-label @3xl:w-80 @5xl:w-90"
    >
      {imageUrl ? (
        <img
          src={imageUrl}
          alt={`Keepa price and sales rank history for ${title}`}
          {...CHART_SIZE}
          className="size-full"
        />
      ) : isError ? (
        "Chart unavailable"
      ) : (
        <span role="img" aria-label="Loading chart">
          <Spinner />
        </span>
      )}
    </figure>
  );
}
