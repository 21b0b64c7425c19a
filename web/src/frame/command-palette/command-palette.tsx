import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from "react";
import { useAppRouter } from "#core/session/router-hooks.ts";
import { isTypingTarget, searchFieldOnScreen } from "#ui/page-keys.ts";
import { GO_TO_KEYS } from "../go-to-keys.ts";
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
  // Palette and page map take each other's place.
  useEffect(() => {
    if (isMapOpen) setOpen(false);
  }, [isMapOpen]);
  return (
    <CommandPaletteContext value={palette}>
      {children}
      {dialog && <dialog.PaletteDialog open={isOpen} onOpenChange={setOpen} />}
    </CommandPaletteContext>
  );
}

/** How long a "g" waits for the key of a page, in milliseconds. */
const GO_TO_WAIT = 1200;

/** Mod+K, "/", and "g" with the key of a page. */
function usePaletteKeys(open: () => void, toggle: () => void): void {
  const router = useAppRouter();
  const waitingSince = useRef<number>(null);

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const key = event.key.toLowerCase();
    if ((event.metaKey || event.ctrlKey) && key === "k") {
      event.preventDefault();
      if (!event.repeat) toggle();
      return;
    }
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    if (event.defaultPrevented || isTypingTarget(event.target)) return;

    if (key === "/") {
      // What lies open above the page keeps the key from it.
      if (document.querySelector("[role=dialog]")) return;
      event.preventDefault();
      const field = searchFieldOnScreen();
      if (field) field.focus();
      else open();
      return;
    }
    const since = waitingSince.current;
    if (since !== null && performance.now() - since < GO_TO_WAIT) {
      waitingSince.current = null;
      const href = GO_TO_KEYS[key];
      if (!href) return;
      event.preventDefault();
      router.push(href);
    } else if (key === "g" && !event.shiftKey) waitingSince.current = performance.now();
  });

  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);
}
