/*
 * Handles Mod+B, Mod+J and "?" in one window key handler. Either Ctrl or the Meta key counts as
 * Mod, whatever the platform. The "?" key must also pass isShortcutKey, while the Mod shortcuts
 * work in text fields too.
 */
import { isShortcutKey, useWindowKeys } from "#ui/keyboard/page-keys.ts";
import { isFrameCovered } from "#ui/overlay/overlays.ts";
import { useAssistant } from "../assistant/assistant-state.tsx";

/** Handles the shortcuts that work on every page. The layout decides what Mod+B does. */
export function useFrameKeys(openShortcuts: () => void, toggleNavigation: () => void): void {
  const { sheetOpen, setSheetOpen } = useAssistant();

  useWindowKeys((event) => {
    const hasMod = event.metaKey || event.ctrlKey;
    // With Caps Lock on, the key can arrive as "B" without Shift.
    const key = event.key.toLowerCase();
    if (hasMod && !event.shiftKey && !event.altKey && (key === "b" || key === "j")) {
      event.preventDefault();
      // The default is prevented before this check, so the browser doesn't act on the key even
      // while it is held down or something covers the frame.
      if (event.repeat || isFrameCovered()) return;
      if (key === "b") toggleNavigation();
      else setSheetOpen(!sheetOpen);
    } else if (key === "?" && isShortcutKey(event) && !isFrameCovered()) {
      event.preventDefault();
      openShortcuts();
    }
  });
}
