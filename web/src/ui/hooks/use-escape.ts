import { useEffect, useRef } from "react";
import { useLatestCallback } from "./use-latest-callback.ts";

/**
 * For a field that saves itself. If something was typed, the first Escape calls `drop`, which should restore the saved
 * value, and only the second one closes the surrounding dialog. Pass undefined if nothing was typed. Returns a `ref`
 * for the field.
 */
export function useEscape(drop: (() => void) | undefined) {
  const field = useRef<HTMLInputElement>(null);
  const onKeyDown = useLatestCallback((event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.isComposing || event.target !== field.current) return;
    event.preventDefault();
    drop?.();
  });
  const isTyped = drop !== undefined;
  useEffect(() => {
    if (!isTyped) return;
    window.addEventListener("keydown", onKeyDown, true);
    return () => window.removeEventListener("keydown", onKeyDown, true);
  }, [isTyped, onKeyDown]);
  return field;
}
