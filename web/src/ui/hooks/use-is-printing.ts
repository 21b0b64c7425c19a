import { useEffect } from "react";
import { flushSync } from "react-dom";
import { createStore } from "#core/page/store.ts";

const printing = createStore(false);

/** The page is laid out for the paper right after the event. All hear of it at once, so that it is drawn once. */
const follow = ({ type }: Event) => flushSync(() => printing.set(type === "beforeprint"));

export function useIsPrinting(): boolean {
  useEffect(() => {
    // The same listener is added only once, and stays.
    window.addEventListener("beforeprint", follow);
    window.addEventListener("afterprint", follow);
  }, []);
  return printing.use();
}
