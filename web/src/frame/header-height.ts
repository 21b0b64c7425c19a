import { type RefObject, useLayoutEffect } from "react";

const PROPERTY = "--app-header-h";

/** Tells the styles of the page how high the header is: whatever sticks, sticks below it. */
export function useHeaderHeight(header: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = header.current;
    if (!element) return;
    const { style } = document.documentElement;
    const publish = () =>
      style.setProperty(PROPERTY, `${Math.round(element.getBoundingClientRect().height)}px`);
    publish();
    const observer = typeof ResizeObserver === "undefined" ? null : new ResizeObserver(publish);
    observer?.observe(element);
    return () => {
      observer?.disconnect();
      style.removeProperty(PROPERTY);
    };
  }, [header]);
}
