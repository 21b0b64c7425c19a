import { useEffect } from "react";
import { isValidAsin } from "#ui/product/product-links.tsx";
import { openKeepaSheet } from "../keepa-sheet-store.ts";

/** Returns the product's ASIN if the URL is an in-app link to the Keepa page. */
export function keepaLinkAsin(address: string | null, base: string): string | null {
  const link = address ? URL.parse(address, base) : null;
  const own = new URL(base);
  // `origin` can't be compared: it's "null" for every URL with a custom scheme.
  if (link?.protocol !== own.protocol || link.host !== own.host || !/\/keepa\/?$/.test(link.pathname))
    return null;
  const asin = link.searchParams.get("asin")?.trim().toUpperCase();
  return asin && isValidAsin(asin) ? asin : null;
}

function intercept(event: MouseEvent): void {
  const { defaultPrevented, button, metaKey, ctrlKey, shiftKey, altKey, target } = event;
  if (defaultPrevented || button !== 0 || metaKey || ctrlKey || shiftKey || altKey) return;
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
    document.addEventListener("click", intercept, true);
    return () => document.removeEventListener("click", intercept, true);
  }, []);
}
