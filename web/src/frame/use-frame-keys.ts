/*
 * Handles Mod+B, Mod+J and the question mark with one listener on the window, which is added once
 * and still uses the latest callbacks and sheet state.
 */
import { useEffect, useEffectEvent } from "react";
import { isTypingTarget } from "#ui/page-keys.ts";
import { useAssistant } from "./assistant/assistant-state.tsx";

/** The keys that work on every page, with what Mod+B does in the layout. */
export function useFrameKeys(openShortcuts: () => void, toggleNavigation: () => void): void {
  const { sheetOpen, setSheetOpen } = useAssistant();

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const hasMod = event.metaKey || event.ctrlKey;
    const key = event.key.toLowerCase();
    if (hasMod && !event.shiftKey && !event.altKey && (key === "b" || key === "j")) {
      // Comes before the check for repeats, so that holding the keys neither toggles again nor
      // triggers the browser's own shortcut.
      event.preventDefault();
      if (event.repeat) return;
      if (key === "b") toggleNavigation();
      else setSheetOpen(!sheetOpen);
    } else if (key === "?" && !hasMod && !event.altKey) {
      // A question mark typed into a field is text. Shift isn't checked, because many keyboards
      // need it for this key.
      if (event.defaultPrevented || isTypingTarget(event.target)) return;
      event.preventDefault();
      openShortcuts();
    }
  });

  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);
}
