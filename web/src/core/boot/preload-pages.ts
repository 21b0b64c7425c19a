import { matchRoutes } from "react-router";
import type { LazyModule } from "./lazy-page.tsx";
import { ROUTES } from "./router.tsx";

/** Loads a page as soon as the pointer or the focus reaches a link to it: then it opens without a wait. */
export function preloadPages(): void {
  const preload = ({ target }: Event) => {
    const href = (target as Element).closest?.('a[href^="/"]')?.getAttribute("href");
    const page = href && (matchRoutes(ROUTES, href)?.at(-1)?.route.handle as LazyModule | undefined);
    if (page) page.preload().catch(() => {});
  };
  document.addEventListener("pointerover", preload, { passive: true });
  document.addEventListener("focusin", preload);
}
