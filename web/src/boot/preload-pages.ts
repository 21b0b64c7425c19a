import { preloadPage } from "./page-modules.ts";

/** Loads a page as soon as the pointer or the focus reaches a link to it: then it opens without a wait. */
export function preloadPages(): void {
  const preload = ({ target }: Event) => {
    const address = (target as Element).closest?.('a[href^="/"]')?.getAttribute("href");
    if (address) preloadPage(address);
  };
  document.addEventListener("pointerover", preload, { passive: true });
  document.addEventListener("focusin", preload);
}
