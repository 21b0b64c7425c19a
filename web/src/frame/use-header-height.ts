import { type RefObject, useLayoutEffect } from "react";
import { HEADER_HEIGHT_PROPERTY } from "#ui/page/header-height.ts";

/** Sets a CSS variable to the header's height, so that sticky elements stay below the header. */
export function useHeaderHeight(header: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = header.current;
    if (!element) return;
    const { style } = document.documentElement;
    const updateHeight = () =>
      style.setProperty(HEADER_HEIGHT_PROPERTY, `${Math.round(element.getBoundingClientRect().height)}px`);
    updateHeight();
    const observer = typeof ResizeObserver === "undefined" ? null : new ResizeObserver(updateHeight);
    observer?.observe(element);
    return () => {
      observer?.disconnect();
      style.removeProperty(HEADER_HEIGHT_PROPERTY);
    };
  }, [header]);
}
