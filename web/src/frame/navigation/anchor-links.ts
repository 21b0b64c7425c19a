import { useEffect } from "react";
import { isMotionAllowed } from "#ui/hooks/use-motion.ts";
import { headerHeight } from "#ui/page/header-height.ts";

const GAP = 12;

/** Scrolls an element to just below the app's header; false when there is no such element. */
export function scrollToAnchor(id: string, extraOffset = 0): boolean {
  const element = document.getElementById(id);
  if (!element) return false;
  const top = element.getBoundingClientRect().top + window.scrollY - headerHeight() - extraOffset;
  window.scrollTo({ top: Math.max(0, top), behavior: isMotionAllowed() ? "smooth" : "instant" });
  return true;
}

/** The id that a click on a link to a place of the same page asks for. */
function anchorOf(event: MouseEvent): string | null {
  if (event.defaultPrevented || event.button !== 0) return null;
  if (event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return null;
  const link = event.target instanceof Element && event.target.closest("a[href]");
  if (!link || !["", "_self"].includes(link.getAttribute("target") ?? "")) return null;
  const href = link.getAttribute("href") ?? "";
  if (!/^#[^/]/.test(href)) return null;
  try {
    return decodeURIComponent(href.slice(1));
  } catch {
    return null;
  }
}

function followAnchor(event: MouseEvent): void {
  const id = anchorOf(event);
  if (id === null || !scrollToAnchor(id, GAP)) return;
  event.preventDefault();
  const target = document.getElementById(id);
  if (target?.hasAttribute("tabindex")) target.focus({ preventScroll: true });
}

export const useAnchorLinks = (): void =>
  useEffect(() => {
    document.addEventListener("click", followAnchor, true);
    return () => document.removeEventListener("click", followAnchor, true);
  }, []);
