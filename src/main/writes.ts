import { setTimeout as sleep } from "node:timers/promises";
import type { HttpCall } from "./user-agent.ts";

/**
 * A save can consist of several requests. After a response, the next request starts well within this time.
 */
const NEXT_REQUEST_MS = 50;

/** Tracks the requests that change something, so that the application doesn't quit during a save. */
export function trackWrites(send: HttpCall): { fetch: HttpCall; waitUntilSettled(): Promise<void> } {
  const pendingWrites = new Set<Promise<unknown>>();
  return {
    fetch(url, init) {
      const response = send(url, init);
      if ((init?.method ?? "GET") === "GET") return response;
      const write = response.then(
        () => {},
        () => {},
      );
      pendingWrites.add(write);
      write.then(() => pendingWrites.delete(write));
      return response;
    },
    async waitUntilSettled() {
      while (pendingWrites.size > 0) {
        await Promise.all(pendingWrites);
        await sleep(NEXT_REQUEST_MS);
      }
    },
  };
}
