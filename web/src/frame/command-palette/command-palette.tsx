import { createContext, type ReactNode, useContext, useEffect, useMemo, useRef, useState } from "react";
import { useAppRouter } from "#core/page/router-hooks.ts";
import { isPageKey, searchFieldOnScreen, useWindowKeys } from "#ui/keyboard/page-keys.ts";
import { isFrameCovered } from "#ui/overlay/overlays.ts";
import { Contained } from "#ui/status/contained.tsx";
import { GO_TO_KEYS } from "../keyboard/go-to-keys.ts";
import { usePageMap } from "../page-map/page-map.tsx";
import { useLoadedAhead } from "../use-loaded-ahead.ts";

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
  const dialog = useLoadedAhead(loadDialog, isOpen);
  const [isMapOpen, setMapOpen] = usePageMap();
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
      <Contained silent>{dialog && <dialog.PaletteDialog open={isOpen} onOpenChange={setOpen} />}</Contained>
    </CommandPaletteContext>
  );
}

/** How long the user can wait after "g" before pressing the next key, in milliseconds. */
const GO_TO_WAIT = 1200;

/** Handles Mod+K, "/", and "g" followed by the key of a page. */
function usePaletteKeys(open: () => void, toggle: () => void): void {
  const router = useAppRouter();
  const waitingSince = useRef<number>(null);

  const isWaiting = () =>
    waitingSince.current !== null && performance.now() - waitingSince.current < GO_TO_WAIT;

  // Runs before the page's own shortcuts, which may use the same key.
  useWindowKeys(
    (event) => {
      const href = GO_TO_KEYS[event.key.toLowerCase()];
      if (!href || !isWaiting() || !isPageKey(event)) return;
      waitingSince.current = null;
      event.preventDefault();
      router.push(href);
    },
    { first: true },
  );

  useWindowKeys((event) => {
    const key = event.key.toLowerCase();
    if ((event.metaKey || event.ctrlKey) && key === "k") {
      event.preventDefault();
      if (!event.repeat && !isFrameCovered()) toggle();
      return;
    }
    if (!isPageKey(event)) return;
    if (key === "/") {
      event.preventDefault();
      const field = searchFieldOnScreen();
      if (field) field.focus();
      else open();
    } else waitingSince.current = key === "g" && !event.shiftKey && !isWaiting() ? performance.now() : null;
  });
}
