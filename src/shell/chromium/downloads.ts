import type { DevTools } from "./devtools.ts";

/** Tracks whether downloads from the page are saved. */
export class Downloads {
  /** The URL of each running download, by the browser's id. */
  #addresses = new Map<string, string>();
  #ends = new Map<string, PromiseWithResolvers<boolean>>();

  attach(devtools: DevTools) {
    devtools.on("Browser.downloadWillBegin", ({ guid, url }) => void this.#addresses.set(guid, url));
    devtools.on("Browser.downloadProgress", ({ guid, state }) => {
      const url = this.#addresses.get(guid);
      // Ignore the progress, even when all bytes have arrived. The browser may still be asking where to save
      // the file.
      if (state === "inProgress" || !url) return;
      this.#addresses.delete(guid);
      this.#endOf(url).resolve(state === "completed");
    });
    devtools.tell("Browser.setDownloadBehavior", { behavior: "default", eventsEnabled: true });
  }

  /**
   * Waits until the download has ended, and returns whether the file was saved. Call it only once for each
   * URL.
   */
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
