import { useEffect } from "react";
import { isValidAsin } from "#ui/product/product-links.tsx";
import { openKeepaSheet } from "../keepa-sheet-store.ts";

/** Returns the product's ASIN if the URL is an in-app link to the Keepa page. */
export function keepaLinkAsin(href: string | null, base: string): string | null {
  const url = href ? URL.parse(href, base) : null;
  const baseUrl = new URL(base);
  // `origin` can't be compared: it's "null" for every URL with a custom scheme.
  if (url?.protocol !== baseUrl.protocol || url.host !== baseUrl.host || !/\/keepa\/?$/.test(url.pathname))
    return null;
  const asin = url.searchParams.get("asin")?.trim().toUpperCase();
  return asin && isValidAsin(asin) ? asin : null;
}

function openSheetOnClick(event: MouseEvent): void {
  const { defaultPrevented, button, metaKey, ctrlKey, shiftKey, altKey, target } = event;
  const hasModifier = metaKey || ctrlKey || shiftKey || altKey;
  if (defaultPrevented || button !== 0 || hasModifier) return;
  const link = target instanceof Element ? target.closest("a[href]") : null;
  if (!link || link.hasAttribute("download") || (link.getAttribute("target") || "_self") !== "_self") return;
  const asin = keepaLinkAsin(link.getAttribute("href"), location.href);
  if (!asin) return;
  event.preventDefault();
  openKeepaSheet(asin);
}

/** Opens the sheet when the user clicks a link to a Keepa analysis, instead of leaving the page. */
export function useKeepaLinkInterception(): void {
  useEffect(() => {
    document.addEventListener("click", openSheetOnClick, true);
    return () => document.removeEventListener("click", openSheetOnClick, true);
  }, []);
}
