import { preloadPage } from "./page-modules.ts";

/** Loads a page when the pointer or the focus reaches a link to it, so that it opens immediately. */
export function preloadPages(): void {
  const preload = ({ target }: Event) => {
    const address = (target as Element).closest?.('a[href^="/"]')?.getAttribute("href");
    if (address) preloadPage(address);
  };
  document.addEventListener("pointerover", preload, { passive: true });
  document.addEventListener("focusin", preload);
}
