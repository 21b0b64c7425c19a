import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { LAST_WRITES_TIMEOUT_MS } from "#shared/limits.ts";
import type { AppEvents, ProtocolCommand, ShellApp } from "../contract.ts";
import { Emitter } from "./emitter.ts";
import { describeWriteError, reportStartError } from "./failed-start.ts";
import { lockInstance } from "./instance-lock.ts";
import { schemeRegistry } from "./system-links.ts";
import type { BrowserWindow } from "./window.ts";

export interface AppOptions {
  name: string;
  version: string;
  isPackaged: boolean;
  execPath: string;
  /**
   * The script to run, if `execPath` is only Node.js. The command that opens the application's links needs
   * both.
   */
  script?: string;
  argv: readonly string[];
  resources: string;
  /** Replaces the default folder for user data. */
  userData?: string;
}

/** A single Ctrl+C can send the signal twice: once from the terminal and once from npm. */
const SAME_SIGNAL_MS = 1000;

export function getUserDataFolder(name: string): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === "win32" && APPDATA) return join(APPDATA, name);
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", name);
  return join(XDG_CONFIG_HOME || join(homedir(), ".config"), name);
}

export class App extends Emitter<AppEvents> implements ShellApp {
  readonly name: string;
  readonly version: string;
  readonly isPackaged: boolean;
  readonly defaultApp: boolean;
  readonly execPath: string;
  readonly argv: readonly string[];
  readonly windows = new Set<BrowserWindow>();
  /** Runs right before the process exits, unless `quit` got its own callback. */
  beforeExit: (() => void) | null = null;
  about = { name: "", version: "", copyright: "", website: "" };
  #linkCommand: ProtocolCommand;
  #paths: { userData: string; temp: string; resources: string };
  #isQuitting = false;
  #isExiting = false;
  #quitCallback: (() => void) | null = null;
  #signalledAt: number | null = null;

  constructor(options: AppOptions) {
    super();
    this.name = options.name;
    this.version = options.version;
    this.isPackaged = options.isPackaged;
    this.defaultApp = !options.isPackaged;
    this.execPath = options.execPath;
    this.argv = options.argv;
    this.#linkCommand = { executable: options.execPath, args: options.script ? [options.script] : [] };
    this.#paths = {
      userData: options.userData ?? getUserDataFolder(options.name),
      temp: tmpdir(),
      resources: options.resources,
    };
  }

  getPath = (name: "userData" | "temp" | "resources") => this.#paths[name];

  requestSingleInstanceLock = () =>
    lockInstance(this.getPath("userData"), this.argv, async (argv) => {
      await Promise.all(Array.from(this.windows, ({ browserExited }) => browserExited));
      if (this.#isExiting) return false;
      // On macOS, the application keeps running without a window. A second start must open a new window.
      if (this.windows.size === 0) this.emit("activate");
      this.emit("second-instance", argv);
      return true;
    }).catch((error) => {
      reportStartError(describeWriteError(this.getPath("userData"), error));
      return false;
    });

  // Does nothing, because the browser's windows have their own id.
  setAppUserModelId() {}

  setAboutPanel(about: typeof this.about) {
    this.about = about;
  }

  isDefaultProtocolClient = (scheme: string) => schemeRegistry.isRegistered(scheme);

  setAsDefaultProtocolClient = (scheme: string, command?: ProtocolCommand) =>
    schemeRegistry.register(scheme, this.name, command ?? this.#linkCommand);

  removeAsDefaultProtocolClient = (scheme: string) => schemeRegistry.remove(scheme);

  whenReady = async () => {};

  quit(beforeExit: (() => void) | null = null) {
    this.#isQuitting = true;
    this.#quitCallback = beforeExit;
    for (const window of this.windows) window.close();
    if (this.windows.size === 0) this.#exit();
  }

  /**
   * Quits as if the user had chosen to, so unsaved work can prevent it. A second signal exits immediately.
   * SIGHUP never does, because it only means that the terminal was closed.
   */
  handleSignal(signal: NodeJS.Signals) {
    if (this.#signalledAt === null) {
      this.#signalledAt = Date.now();
      this.quit();
    } else if (signal !== "SIGHUP" && Date.now() - this.#signalledAt > SAME_SIGNAL_MS) process.exit(1);
  }

  /** Call this when the user stays because of unsaved work. */
  cancelQuit() {
    this.#isQuitting = false;
    this.#quitCallback = null;
    this.#signalledAt = null;
  }

  handleWindowClosed(window: BrowserWindow) {
    this.windows.delete(window);
    if (this.windows.size > 0) return;
    if (this.#isQuitting) this.#exit();
    else this.emit("window-all-closed");
  }

  async #exit() {
    if (this.#isExiting) return;
    this.#isExiting = true;
    const work: Promise<unknown>[] = [];
    this.emit("will-quit", { waitUntil: (promise) => work.push(promise) });
    const timeout = new Promise((resolve) => setTimeout(resolve, LAST_WRITES_TIMEOUT_MS));
    await Promise.race([Promise.allSettled(work), timeout]);
    (this.#quitCallback ?? this.beforeExit)?.();
    process.exit();
  }
}
