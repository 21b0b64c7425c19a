import { type RefObject, useLayoutEffect } from "react";
import { HEADER_HEIGHT_PROPERTY } from "#ui/page/header-height.ts";

/** Tells the styles of the page how high the header is: whatever sticks, sticks below it. */
export function useHeaderHeight(header: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = header.current;
    if (!element) return;
    const { style } = document.documentElement;
    const publish = () =>
      style.setProperty(HEADER_HEIGHT_PROPERTY, `${Math.round(element.getBoundingClientRect().height)}px`);
    publish();
    const observer = typeof ResizeObserver === "undefined" ? null : new ResizeObserver(publish);
    observer?.observe(element);
    return () => {
      observer?.disconnect();
      style.removeProperty(HEADER_HEIGHT_PROPERTY);
    };
  }, [header]);
}
