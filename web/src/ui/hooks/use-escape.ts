import { useEffect, useRef } from "react";
import { useLatestCallback } from "./use-latest-callback.ts";

/**
 * For a field that saves itself. If something was typed, the first Escape calls `restore`, which should restore the
 * saved value, and only the second one closes the surrounding dialog. Pass undefined if nothing was typed. Returns a
 * `ref` for the field.
 */
export function useEscape(restore: (() => void) | undefined) {
  const field = useRef<HTMLInputElement>(null);
  const onKeyDown = useLatestCallback((event: KeyboardEvent) => {
    if (event.key !== "Escape" || event.isComposing || event.target !== field.current) return;
    event.preventDefault();
    restore?.();
  });
  const hasTypedText = restore !== undefined;
  useEffect(() => {
    if (!hasTypedText) return;
    window.addEventListener("keydown", onKeyDown, true);
    return () => window.removeEventListener("keydown", onKeyDown, true);
  }, [hasTypedText, onKeyDown]);
  return field;
}
