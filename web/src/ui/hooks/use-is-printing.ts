import { useEffect } from "react";
import { flushSync } from "react-dom";
import { createStore } from "#core/page/store.ts";

const isPrintingStore = createStore(false);

/**
 * Rerenders immediately, because the browser lays out the printed page right after this event. All components share one
 * store, so this only happens once.
 */
const updatePrinting = ({ type }: Event) => flushSync(() => isPrintingStore.set(type === "beforeprint"));

export function useIsPrinting(): boolean {
  useEffect(() => {
    // No cleanup is needed, because adding the same listener again has no effect.
    window.addEventListener("beforeprint", updatePrinting);
    window.addEventListener("afterprint", updatePrinting);
  }, []);
  return isPrintingStore.use();
}
