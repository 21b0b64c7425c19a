import { useEffect, useRef } from "react";
import { useLatestCallback } from "./use-latest-callback.ts";

/**
 * Escape in a field that saves itself drops what was typed, and only the next one closes the dialog around it, which
 * would hear of the key first. The field takes the ref; without `drop` there is nothing to drop.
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
