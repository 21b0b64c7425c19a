import { type ReactNode, useEffect, useRef } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { useMeRefetch } from "#core/session/desktop-auth-context.tsx";
import { reserveListKeys } from "#ui/keyboard/list-keys.ts";
import { recoverLostFocus } from "#ui/keyboard/lost-focus.ts";
import { useIsHistoryNavigation } from "#ui/keyboard/use-initial-focus.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { PagePlaneContext } from "#ui/product/data-plane.tsx";
import { useResolvedDensity } from "#ui/table/density.ts";
import { CompareTray } from "./compare/compare-tray.tsx";
import { focusPage, useRestoreRowFocus } from "./keyboard/focus-page.ts";
import { KeyboardShortcutsDialog } from "./keyboard/keyboard-shortcuts.tsx";
import { useFrameKeys } from "./keyboard/use-frame-keys.ts";
import { useScrollToHash } from "./navigation/anchor-links.ts";
import { planeOfPath } from "./navigation/catalog.ts";
import { useDocumentTitle } from "./navigation/page-titles.ts";
import { useOpenUntilNavigation } from "./use-open-until-navigation.ts";

export const SkipLink = () => (
  <a
    href="#main"
    className="fixed top-2 left-2 z-70 rounded-ctl bg-accent px-3 py-2 font-medium text-control text-on-accent shadow-pop not-focus:sr-only"
  >
    Skip to content
  </a>
);

interface MainRegionProps {
  className?: string;
  children: ReactNode;
}

/** The main column, with the page and the tray of products to compare. */
export function MainRegion({ className, children }: MainRegionProps) {
  const path = usePathname();
  useMeRefetch(path);
  useNavigationReset(path);
  useScrollToHash();
  useEffect(reserveListKeys, []);
  useEffect(recoverLostFocus, []);
  return (
    <div className="flex min-w-0 flex-1 flex-col">
      <main
        id="main"
        tabIndex={-1}
        data-density={useResolvedDensity()}
        className={mergeClasses(
          "@container/main mx-auto w-full min-w-0 max-w-[1680px] flex-1 px-4 outline-none sm:px-5 lg:px-6 min-[1440px]:px-8",
          className,
        )}
      >
        <PagePlaneContext value={planeOfPath(path)}>{children}</PagePlaneContext>
      </main>
      <CompareTray />
    </div>
  );
}

/** Scrolls a new page to the top. If the focus was on the previous page, moves it to the new page. */
function useNavigationReset(path: string): void {
  const previousPath = useRef(path);
  const isHistoryNavigation = useIsHistoryNavigation();
  const restoreRowFocus = useRestoreRowFocus(path);
  useEffect(() => {
    if (previousPath.current === path) return;
    previousPath.current = path;
    // When the user goes back, the browser restores the scroll position.
    if (isHistoryNavigation) restoreRowFocus();
    else window.scrollTo(0, 0);
    focusPage();
  }, [path, isHistoryNavigation, restoreRowFocus]);
}

/** Sets the window's title, and handles the global shortcuts and the dialog that lists them. */
export function useFrameServices(toggleNavigation: () => void) {
  const [isShortcutsOpen, setShortcutsOpen] = useOpenUntilNavigation();
  const openShortcuts = () => setShortcutsOpen(true);
  useDocumentTitle();
  useFrameKeys(openShortcuts, toggleNavigation);
  return {
    openShortcuts,
    shortcutsDialog: <KeyboardShortcutsDialog open={isShortcutsOpen} onOpenChange={setShortcutsOpen} />,
  };
}
