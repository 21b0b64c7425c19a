import { createHash } from "node:crypto";
import { createReadStream, createWriteStream, existsSync, mkdirSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { replaceFile } from "#shared/whole-file.ts";
import type { DownloadProgress, SelfUpdater, UpdateFeed, UpdateInfo, UpdatePackage } from "../contract.ts";

interface UpdatableApp {
  path(name: "userData"): string;
  /** Quits, and then runs the callback instead of `beforeExit`. The user can prevent quitting. */
  quit(beforeExit: () => void): void;
  beforeExit: (() => void) | null;
}

interface UpdaterDependencies {
  app: UpdatableApp;
  platform: string;
  fetch: typeof fetch;
  /** Starts the installer and, if `restart` is set, the application again. */
  runInstaller(file: string, restart: boolean): void;
}

/** Report the progress after this many bytes. */
const PROGRESS_STEP = 1024 * 1024;

/** The type of package that the application can install itself, by system. */
const EXTENSIONS: Record<string, string> = { win32: ".exe", darwin: ".zip" };

const failure = (code: string, message: string) => Object.assign(new Error(message), { code });

/** Downloads updates from a feed, and installs them when the application exits. */
export class Updater implements SelfUpdater {
  autoDownload = false;
  autoInstallOnAppQuit = false;
  allowDowngrade = false;
  allowPrerelease = false;
  #deps: UpdaterDependencies;
  #feed: UpdateFeed | null = null;
  #offered: UpdateInfo | null = null;
  #ready: string | null = null;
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
    this.#offered = await this.#feed.latest({
      channelFile: this.#deps.platform === "darwin" ? "latest-mac.yml" : "latest.yml",
      fetchText: async (url) => (await this.#get(url)).text(),
      parse: (metadata) => parse(metadata, { maxAliasCount: 0 }),
    });
    if (this.autoDownload) await this.downloadUpdate();
    return this.#offered;
  }

  async downloadUpdate(): Promise<void> {
    const extension = EXTENSIONS[this.#deps.platform];
    const wanted = this.#offered?.files.find(({ url }) => extension && url.endsWith(extension));
    if (!this.#feed || !wanted) throw failure("ERR_NO_PACKAGE", "The update has no package for this system");
    const folder = join(this.#deps.app.path("userData"), "updates");
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const file = join(folder, basename(wanted.url));
    if (!existsSync(file) || (await sha512(file)) !== wanted.sha512) await this.#download(wanted, file);
    this.#ready = file;
    const { app, runInstaller } = this.#deps;
    if (this.autoInstallOnAppQuit) app.beforeExit = () => runInstaller(file, false);
  }

  quitAndInstall({ restart }: { silent: boolean; restart: boolean }) {
    const { app, runInstaller } = this.#deps;
    const file = this.#ready;
    if (!file) throw failure("ERR_NOT_READY", "No update is ready to install");
    app.quit(() => runInstaller(file, restart));
  }

  async #get(url: string): Promise<Response> {
    const answer = await this.#deps.fetch(url, { redirect: "error" });
    if (!answer.ok) throw failure("ERR_HTTP", `HttpError: ${answer.status} for ${url}`);
    return answer;
  }

  async #download({ url, sha512: expected, size }: UpdatePackage, file: string) {
    const answer = await this.#get(`${this.#feed!.url}/${url}`);
    const total = size ?? Number(answer.headers.get("content-length") ?? 0);
    const started = Date.now();
    const part = `${file}.part`;
    let transferred = 0;
    let told = 0;
    const tell = () => {
      told = transferred;
      const bytesPerSecond = transferred / Math.max(0.001, (Date.now() - started) / 1000);
      const percent = total > 0 ? (transferred / total) * 100 : 0;
      for (const listener of this.#listeners) listener({ percent, transferred, total, bytesPerSecond });
    };
    try {
      await pipeline(
        Readable.fromWeb(answer.body! as Parameters<typeof Readable.fromWeb>[0]),
        async function* (pieces: AsyncIterable<Uint8Array>) {
          for await (const piece of pieces) {
            transferred += piece.length;
            if (size && transferred > size) break;
            if (transferred - told >= PROGRESS_STEP) tell();
            yield piece;
          }
        },
        createWriteStream(part, { mode: 0o600 }),
      );
      if ((await sha512(part)) !== expected) throw failure("ERR_CHECKSUM", "sha512 checksum mismatch");
      replaceFile(part, file);
      tell();
    } finally {
      rmSync(part, { force: true });
    }
  }
}

async function sha512(file: string): Promise<string> {
  const hash = createHash("sha512");
  await pipeline(createReadStream(file), hash);
  return hash.digest("base64");
}
