/*
 * Finds, downloads and installs updates in three steps that depend on each other.
 * `checkForUpdates` remembers the update that the feed offers, `downloadUpdate` fetches its
 * package and remembers the file once its hash matches, and `quitAndInstall` hands that file to
 * the installer after the application has quit. The network, the application and the installer
 * come in through the constructor, so tests can replace them. Failures that callers may want to
 * tell apart carry a `code`.
 */
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream, existsSync, mkdirSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { replaceFile } from "#shared/atomic-file.ts";
import type { DownloadProgress, SelfUpdater, UpdateFeed, UpdateInfo, UpdatePackage } from "../contract.ts";

interface UpdatableApp {
  getPath(name: "userData"): string;
  /** Quits, and then runs the callback instead of `beforeExit`. The user can prevent quitting. */
  quit(beforeExit: () => void): void;
  beforeExit: (() => void) | null;
}

interface UpdaterDependencies {
  app: UpdatableApp;
  platform: string;
  fetch: typeof fetch;
  /** Starts the installer and, if `shouldRestart` is set, the application again. */
  runInstaller(file: string, options: { shouldRestart: boolean }): void;
}

/** Report the progress after this many bytes. */
const PROGRESS_STEP = 1024 * 1024;

/** The type of package that the application can install itself, by system. */
const EXTENSIONS: Record<string, string> = { win32: ".exe", darwin: ".zip" };

const createError = (code: string, message: string) => Object.assign(new Error(message), { code });

/** Downloads updates from a feed, and installs them when the application exits. */
export class Updater implements SelfUpdater {
  autoDownload = false;
  autoInstallOnAppQuit = false;
  allowDowngrade = false;
  allowPrerelease = false;
  #deps: UpdaterDependencies;
  #feed: UpdateFeed | null = null;
  #offeredUpdate: UpdateInfo | null = null;
  /**
   * Set only after the file's hash has matched the feed's, and `quitAndInstall` relies on that.
   */
  #downloadedFile: string | null = null;
  #listeners: ((progress: DownloadProgress) => void)[] = [];

  constructor(dependencies: UpdaterDependencies) {
    this.#deps = dependencies;
  }

  setFeed(feed: UpdateFeed) {
    this.#feed = feed;
  }

  onProgress(listener: (progress: DownloadProgress) => void) {
    this.#listeners.push(listener);
  }

  async checkForUpdates(): Promise<UpdateInfo | null> {
    if (!this.#feed) return null;
    // Import this only when it's needed, so that the application starts faster.
    const { parse } = await import("yaml");
    // The feed decides which addresses to read and how to choose a release. It gets the file name
    // for this platform and the tools to fetch and parse it.
    this.#offeredUpdate = await this.#feed.fetchLatest({
      channelFile: this.#deps.platform === "darwin" ? "latest-mac.yml" : "latest.yml",
      fetchText: async (url) => (await this.#fetch(url)).text(),
      // Refuses YAML aliases, with which a small file could expand into a huge structure.
      parse: (metadata) => parse(metadata, { maxAliasCount: 0 }),
    });
    // A failed download also makes the check fail, although the offered update is already
    // remembered by then.
    if (this.autoDownload) await this.downloadUpdate();
    return this.#offeredUpdate;
  }

  async downloadUpdate(): Promise<void> {
    const extension = EXTENSIONS[this.#deps.platform];
    // A platform without an entry in `EXTENSIONS`, such as Linux, matches no file and gets the
    // error below. So does a call before any update was found.
    const updatePackage = this.#offeredUpdate?.files.find(({ url }) => extension && url.endsWith(extension));
    if (!this.#feed || !updatePackage)
      throw createError("ERR_NO_PACKAGE", "The update has no package for this system");
    const folder = join(this.#deps.app.getPath("userData"), "updates");
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    // `basename` drops any folders in the package's URL, so the file lands directly in the updates
    // folder.
    const file = join(folder, basename(updatePackage.url));
    // Hashes a file from an earlier download again instead of relying on its name. An intact one
    // is reused without a request, and a damaged one is downloaded anew.
    if (!existsSync(file) || (await hashFile(file)) !== updatePackage.sha512)
      await this.#download(updatePackage, file);
    this.#downloadedFile = file;
    const { app, runInstaller } = this.#deps;
    // The flag is read at this point, so it must be set before the download finishes. The
    // application doesn't restart here, because the user wanted to quit.
    if (this.autoInstallOnAppQuit) app.beforeExit = () => runInstaller(file, { shouldRestart: false });
  }

  quitAndInstall({ restart }: { silent: boolean; restart: boolean }) {
    const { app, runInstaller } = this.#deps;
    const file = this.#downloadedFile;
    if (!file) throw createError("ERR_NOT_READY", "No update is ready to install");
    // The callback holds the file that was ready at the time of this call. If the user prevents
    // quitting, the installer doesn't run.
    app.quit(() => runInstaller(file, { shouldRestart: restart }));
  }

  async #fetch(url: string): Promise<Response> {
    // A redirect counts as a failure, so the response comes from the address that was asked for.
    const response = await this.#deps.fetch(url, { redirect: "error" });
    if (!response.ok) throw createError("ERR_HTTP", `HttpError: ${response.status} for ${url}`);
    return response;
  }

  /**
   * Writes to a `.part` file first and gives it the final name only after its hash has matched. An
   * interrupted or wrong download therefore never appears under the name that `downloadUpdate`
   * looks for.
   */
  async #download({ url, sha512: expectedHash, size }: UpdatePackage, file: string) {
    const response = await this.#fetch(`${this.#feed!.url}/${url}`);
    // The feed's size takes precedence over the server's header. A total of 0 means unknown, and
    // the percentage then stays at 0.
    const total = size ?? Number(response.headers.get("content-length") ?? 0);
    const startedAt = Date.now();
    const partFile = `${file}.part`;
    let transferred = 0;
    let reportedBytes = 0;
    const reportProgress = () => {
      reportedBytes = transferred;
      // The minimum of one millisecond avoids dividing by zero when the first report comes at
      // once.
      const bytesPerSecond = transferred / Math.max(0.001, (Date.now() - startedAt) / 1000);
      const percent = total > 0 ? (transferred / total) * 100 : 0;
      for (const listener of this.#listeners) listener({ percent, transferred, total, bytesPerSecond });
    };
    try {
      await pipeline(
        Readable.fromWeb(response.body! as Parameters<typeof Readable.fromWeb>[0]),
        async function* (pieces: AsyncIterable<Uint8Array>) {
          for await (const piece of pieces) {
            transferred += piece.length;
            // Stops reading once the response exceeds the announced size, so that it can't fill
            // the disk. The hash check then judges what was written.
            if (size && transferred > size) break;
            // With pieces of 64 KiB, for example, this reports after every 16th piece.
            if (transferred - reportedBytes >= PROGRESS_STEP) reportProgress();
            yield piece;
          }
        },
        createWriteStream(partFile, { mode: 0o600 }),
      );
      if ((await hashFile(partFile)) !== expectedHash)
        throw createError("ERR_CHECKSUM", "sha512 checksum mismatch");
      replaceFile(partFile, file);
      // Covers the bytes since the last step, and comes only after the package has passed its
      // check.
      reportProgress();
    } finally {
      // Cleans up after a failure. `force` ignores a missing file, for example when the stream
      // failed before creating it.
      rmSync(partFile, { force: true });
    }
  }
}

/**
 * Streams the file, so that a large package needn't fit in memory. The result is base64, the form
 * in which the feed's hash is compared.
 */
async function hashFile(file: string): Promise<string> {
  const hash = createHash("sha512");
  await pipeline(createReadStream(file), hash);
  return hash.digest("base64");
}
