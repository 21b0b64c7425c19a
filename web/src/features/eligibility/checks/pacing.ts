/** The number of products in one request to Amazon. */
const CHECK_CHUNK = 25;

/** How long the visible rows must stay the same before they are checked. */
export const CHECK_DELAY_MS = 150;

export const CHECK_FAILED = "Couldn't check eligibility; recheck to try again";

export const chunkList = <Item>(list: readonly Item[], size = CHECK_CHUNK): Item[][] =>
  Array.from({ length: Math.ceil(list.length / size) }, (_, n) => list.slice(n * size, (n + 1) * size));

/** A debounce timer. Each `restart` replaces the pending callback. */
export function createPause(ms: number) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return {
    restart(work: () => void) {
      clearTimeout(timer);
      timer = setTimeout(work, ms);
    },
    cancel: () => clearTimeout(timer),
  };
}
