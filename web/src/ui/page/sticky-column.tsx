import { type ComponentProps, useLayoutEffect, useRef } from "react";
import { mergeClasses } from "../merge-classes.ts";

/**
 * A column that stays in view while the content beside it scrolls. If the column is taller than the window, it scrolls
 * with the page until its end is visible. It has no scroll area of its own, because that could hide changes.
 */
export function StickyColumn({ className, ...attributes }: Omit<ComponentProps<"div">, "ref">) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const column = ref.current;
    if (!column) return;
    const observer = new ResizeObserver(() =>
      column.style.setProperty("--column-h", `${column.offsetHeight}px`),
    );
    observer.observe(column);
    return () => observer.disconnect();
  }, []);
  return (
    <div
      ref={ref}
      data-slot="sticky-column"
      className={mergeClasses(
        "sticky top-[min(var(--app-header-h,0px)+1rem,100dvh-var(--column-h,0px)-var(--foot-occupied,0px)-1rem)] min-w-0 self-start",
        className,
      )}
      {...attributes}
    />
  );
}
