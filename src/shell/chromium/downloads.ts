import type { DevTools } from "./devtools.ts";

/** What becomes of the files that pages hand over for saving. */
export class Downloads {
  /** By the browser's own id, the address that a download comes from. */
  #addresses = new Map<string, string>();
  #ends = new Map<string, PromiseWithResolvers<boolean>>();

  attach(devtools: DevTools) {
    devtools.on("Browser.downloadWillBegin", ({ guid, url }) => void this.#addresses.set(guid, url));
    devtools.on("Browser.downloadProgress", ({ guid, state }) => {
      const url = this.#addresses.get(guid);
      // All bytes may have been received while the browser still asks where to save them.
      if (state === "inProgress" || !url) return;
      this.#addresses.delete(guid);
      this.#endOf(url).resolve(state === "completed");
    });
    devtools.tell("Browser.setDownloadBehavior", { behavior: "default", eventsEnabled: true });
  }

  /** Whether the file has been saved, once that is known. Each address can be asked about once. */
  async wasSaved(url: string): Promise<boolean> {
    const saved = await this.#endOf(url).promise;
    this.#ends.delete(url);
    return saved;
  }

  #endOf(url: string): PromiseWithResolvers<boolean> {
    const end = this.#ends.get(url) ?? Promise.withResolvers<boolean>();
    this.#ends.set(url, end);
    return end;
  }
}
