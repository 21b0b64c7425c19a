/*
 * Keeps whether the command palette is open, shares a function that opens it through React
 * context, and loads and renders the dialog. Window key listeners set up by the same provider open
 * or toggle the palette, focus a search field, or go to a page after a two-key sequence. The
 * palette and the page map exclude each other: opening either one closes the other.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useRef, useState } from "react";
import { useAppRouter } from "#core/page/router-hooks.ts";
import { findSearchField, isPageShortcut, useWindowKeys } from "#ui/keyboard/page-keys.ts";
import { isFrameCovered } from "#ui/overlay/overlays.ts";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { GO_TO_KEYS } from "../keyboard/go-to-keys.ts";
import { usePageMap } from "../page-map/page-map.tsx";
import { usePreloadedModule } from "../use-preloaded-module.ts";

interface CommandPalette {
  open(): void;
}

const CommandPaletteContext = createContext<CommandPalette | null>(null);

export function useCommandPalette(): CommandPalette {
  const palette = useContext(CommandPaletteContext);
  if (!palette) throw new Error("useCommandPalette must be used inside <CommandPaletteProvider>");
  return palette;
}

const loadDialog = () => import("./palette-dialog.tsx");

export function CommandPaletteProvider({ children }: { children: ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  const dialogModule = usePreloadedModule(loadDialog, isOpen);
  const [isMapOpen, setMapOpen] = usePageMap();
  // Memoized so that consumers of the context don't render again when isOpen changes.
  const palette = useMemo(
    () => ({
      open() {
        setMapOpen(false);
        setOpen(true);
      },
    }),
    [setMapOpen],
  );
  usePaletteKeys(palette.open, () => (isOpen ? setOpen(false) : palette.open()));
  // Opening the page map closes the palette.
  useEffect(() => {
    if (isMapOpen) setOpen(false);
  }, [isMapOpen]);
  return (
    <CommandPaletteContext value={palette}>
      {children}
      <RetryErrorBoundary silent>
        {dialogModule && <dialogModule.PaletteDialog open={isOpen} onOpenChange={setOpen} />}
      </RetryErrorBoundary>
    </CommandPaletteContext>
  );
}

/** How long the user can wait after "g" before pressing the next key, in milliseconds. */
const GO_TO_TIMEOUT_MS = 1200;

/** Handles Mod+K, "/", and "g" followed by the key of a page. */
function usePaletteKeys(open: () => void, toggle: () => void): void {
  const router = useAppRouter();
  // A ref rather than state, because both key listeners need the latest value at once and nothing
  // on screen depends on it.
  const goToStartedAt = useRef<number>(null);

  const isGoToPending = () =>
    goToStartedAt.current !== null && performance.now() - goToStartedAt.current < GO_TO_TIMEOUT_MS;

  // Runs before the page's own shortcuts, which may use the same key.
  useWindowKeys(
    (event) => {
      const href = GO_TO_KEYS[event.key.toLowerCase()];
      // Without a recent "g", the key is left alone for the page's own shortcuts.
      if (!href || !isGoToPending() || !isPageShortcut(event)) return;
      goToStartedAt.current = null;
      event.preventDefault();
      router.push(href);
    },
    { capture: true },
  );

  function onModK(event: KeyboardEvent) {
    event.preventDefault();
    // Holding the keys down sends repeated events, which would otherwise flip the palette open and
    // closed.
    if (!event.repeat && !isFrameCovered()) toggle();
  }

  function onSlash(event: KeyboardEvent) {
    event.preventDefault();
    const field = findSearchField();
    if (field) field.focus();
    else open();
  }

  useWindowKeys((event) => {
    const key = event.key.toLowerCase();
    if (key === "k" && (event.metaKey || event.ctrlKey)) return onModK(event);
    if (!isPageShortcut(event)) return;
    if (key === "/") return onSlash(event);
    // A second "g" within the time limit clears the wait instead of restarting it, as does another
    // page shortcut key. For example, "g" at 0 ms and again at 500 ms leaves nothing pending.
    const startsGoTo = key === "g" && !event.shiftKey && !isGoToPending();
    goToStartedAt.current = startsGoTo ? performance.now() : null;
  });
}
