import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { LAST_WORK_MS } from "#shared/limits.ts";
import type { AppEvents, ProtocolCommand, ShellApp } from "../contract.ts";
import { Emitter } from "./emitter.ts";
import { failStart, whyNotWritten } from "./failed-start.ts";
import { lockInstance } from "./instance-lock.ts";
import { schemeRegistry } from "./system-links.ts";
import type { BrowserWindow } from "./window.ts";

export interface AppOptions {
  name: string;
  version: string;
  packaged: boolean;
  /** The program that was started, and the rest of its command line. */
  execPath: string;
  /** What `execPath` runs, where that is only a Node.js. A link of ours starts both. */
  script?: string;
  argv: readonly string[];
  resources: string;
  /** In place of the system's folder for the user's data. */
  userData?: string;
}

/** One Ctrl+C can arrive twice: from the terminal, and handed on by npm. */
const SAME_SIGNAL_MS = 1000;

export function userDataFolder(name: string): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === "win32" && APPDATA) return join(APPDATA, name);
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", name);
  return join(XDG_CONFIG_HOME || join(homedir(), ".config"), name);
}

export class App extends Emitter<AppEvents> implements ShellApp {
  readonly name: string;
  readonly version: string;
  readonly packaged: boolean;
  readonly defaultApp: boolean;
  readonly execPath: string;
  readonly argv: readonly string[];
  readonly windows = new Set<BrowserWindow>();
  /** Runs when everything else has ended, unless `quit` was given something else for that moment. */
  lastAct: (() => void) | null = null;
  about = { name: "", version: "", copyright: "", website: "" };
  #command: ProtocolCommand;
  #paths: { userData: string; temp: string; resources: string };
  #quitting = false;
  #ending = false;
  #actNow: (() => void) | null = null;
  #signalledAt: number | null = null;

  constructor(options: AppOptions) {
    super();
    this.name = options.name;
    this.version = options.version;
    this.packaged = options.packaged;
    this.defaultApp = !options.packaged;
    this.execPath = options.execPath;
    this.argv = options.argv;
    this.#command = { executable: options.execPath, args: options.script ? [options.script] : [] };
    this.#paths = {
      userData: options.userData ?? userDataFolder(options.name),
      temp: tmpdir(),
      resources: options.resources,
    };
  }

  path = (name: "userData" | "temp" | "resources") => this.#paths[name];

  requestSingleInstanceLock = () =>
    lockInstance(this.path("userData"), this.argv, async (argv) => {
      await Promise.all(Array.from(this.windows, ({ leaving }) => leaving));
      if (this.#ending) return false;
      // Where the program outlives its windows, this is the only way back to it.
      if (this.windows.size === 0) this.emit("activate");
      this.emit("second-instance", argv);
      return true;
    }).catch((error) => {
      failStart(whyNotWritten(this.path("userData"), error));
      return false;
    });

  // The browser's windows have an id of their own.
  setAppUserModelId() {}

  setAboutPanel(about: typeof this.about) {
    this.about = about;
  }

  isDefaultProtocolClient = (scheme: string) => schemeRegistry.isOurs(scheme);

  setAsDefaultProtocolClient = (scheme: string, command?: ProtocolCommand) =>
    schemeRegistry.register(scheme, this.name, command ?? this.#command);

  removeAsDefaultProtocolClient = (scheme: string) => schemeRegistry.remove(scheme);

  whenReady = async () => {};

  quit(lastAct: (() => void) | null = null) {
    this.#quitting = true;
    this.#actNow = lastAct;
    for (const window of this.windows) window.close();
    if (this.windows.size === 0) this.#end();
  }

  /**
   * Quits as the user would. A signal that is repeated waits neither for an answer nor for the last work; a hang-up
   * only tells that whoever started the program has gone.
   */
  signalled(signal: NodeJS.Signals) {
    if (this.#signalledAt === null) {
      this.#signalledAt = Date.now();
      this.quit();
    } else if (signal !== "SIGHUP" && Date.now() - this.#signalledAt > SAME_SIGNAL_MS) process.exit(1);
  }

  /** The user chose to stay with unsaved work. */
  stay() {
    this.#quitting = false;
    this.#actNow = null;
    this.#signalledAt = null;
  }

  windowClosed(window: BrowserWindow) {
    this.windows.delete(window);
    if (this.windows.size > 0) return;
    if (this.#quitting) this.#end();
    else this.emit("window-all-closed");
  }

  async #end() {
    if (this.#ending) return;
    this.#ending = true;
    const work: Promise<unknown>[] = [];
    this.emit("will-quit", { waitUntil: (promise) => work.push(promise) });
    const enough = new Promise((resolve) => setTimeout(resolve, LAST_WORK_MS));
    await Promise.race([Promise.allSettled(work), enough]);
    (this.#actNow ?? this.lastAct)?.();
    process.exit();
  }
}
