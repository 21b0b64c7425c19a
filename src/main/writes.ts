import { setTimeout as sleep } from "node:timers/promises";
import type { HttpCall } from "./client-id.ts";

/**
 * A save can consist of several requests. After a response, the next request starts well within this time.
 */
const NEXT_REQUEST_MS = 50;

/** Tracks the requests that change something, so that the application doesn't quit during a save. */
export function watchWrites(call: HttpCall): { call: HttpCall; settled(): Promise<void> } {
  const writes = new Set<Promise<unknown>>();
  return {
    call(url, init) {
      const answer = call(url, init);
      if ((init?.method ?? "GET") === "GET") return answer;
      const write = answer.then(
        () => {},
        () => {},
      );
      writes.add(write);
      write.then(() => writes.delete(write));
      return answer;
    },
    async settled() {
      while (writes.size > 0) {
        await Promise.all(writes);
        await sleep(NEXT_REQUEST_MS);
      }
    },
  };
}
