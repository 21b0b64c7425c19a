/** The number of products in one request to Amazon. */
const CHECK_CHUNK_SIZE = 25;

/** How long the visible rows must stay the same before they are checked. */
export const CHECK_DELAY_MS = 150;

export const CHECK_FAILED_MESSAGE = "Couldn't check eligibility; recheck to try again";

export const chunkList = <Item>(list: readonly Item[], size = CHECK_CHUNK_SIZE): Item[][] =>
  Array.from({ length: Math.ceil(list.length / size) }, (_, n) => list.slice(n * size, (n + 1) * size));

/** A debounce timer. Each `restart` replaces the pending callback. */
export function createDebounceTimer(ms: number) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return {
    restart(callback: () => void) {
      clearTimeout(timer);
      timer = setTimeout(callback, ms);
    },
    cancel: () => clearTimeout(timer),
  };
}
