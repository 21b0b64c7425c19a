import type { DevTools } from "./devtools.ts";

/** Tracks whether downloads from the page are saved. */
export class Downloads {
  /** The URL of each running download, by the browser's id. */
  #urlById = new Map<string, string>();
  #resultByUrl = new Map<string, PromiseWithResolvers<boolean>>();

  attach(devtools: DevTools) {
    devtools.on("Browser.downloadWillBegin", ({ guid, url }) => void this.#urlById.set(guid, url));
    devtools.on("Browser.downloadProgress", ({ guid, state }) => {
      const url = this.#urlById.get(guid);
      // Ignore the progress, even when all bytes have arrived. The browser may still be asking where to save
      // the file.
      if (state === "inProgress" || !url) return;
      this.#urlById.delete(guid);
      this.#getResult(url).resolve(state === "completed");
    });
    devtools.sendAndForget("Browser.setDownloadBehavior", { behavior: "default", eventsEnabled: true });
  }

  /**
   * Waits until the download has ended, and returns whether the file was saved. Call it only once for each
   * URL.
   */
  async waitForDownload(url: string): Promise<boolean> {
    const isSaved = await this.#getResult(url).promise;
    this.#resultByUrl.delete(url);
    return isSaved;
  }

  #getResult(url: string): PromiseWithResolvers<boolean> {
    const result = this.#resultByUrl.get(url) ?? Promise.withResolvers<boolean>();
    this.#resultByUrl.set(url, result);
    return result;
  }
}
