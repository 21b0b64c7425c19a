import { type Channel, Channels } from "#shared/channels.ts";
import type { NavigateMessage } from "#shared/ipc.ts";
import type { GoneDetails, PageBridge, Shell, ShellWindow } from "#shell/contract.ts";
import type { Inflight } from "./api-proxy.ts";
import { BOX_LOOK, type WindowAppearance } from "./appearance.ts";
import { goneDiagnostic, RendererRecovery } from "./renderer-recovery.ts";

interface MainWindowSetup {
  shell: Pick<Shell, "app" | "dialog" | "createWindow">;
  title: string;
  url: string;
  bridge: PageBridge;
  isDev: boolean;
  appearance: WindowAppearance;
  inflight: Inflight;
}

/** The main window. It queues navigation until the page has loaded. */
export class MainWindow {
  /** Null while no window is open. */
  current: ShellWindow | null = null;
  #setup: MainWindowSetup;
  #recovery = new RendererRecovery();
  #rendererReady = false;
  #pendingNavigation: NavigateMessage[] = [];

  constructor(setup: MainWindowSetup) {
    this.#setup = setup;
  }

  open() {
    const { shell, title, url, bridge, isDev, appearance } = this.#setup;
    this.#rendererReady = false;
    const window = shell.createWindow({
      title,
      width: 1440,
      height: 900,
      minWidth: 1024,
      minHeight: 680,
      backgroundColor: appearance.windowBackground,
      boxes: BOX_LOOK,
      bridge,
      devTools: isDev,
      autoHideMenuBar: process.platform !== "darwin",
    });
    this.current = window;
    window.on("ready-to-show", () => window.show());
    window.on("closed", () => {
      this.current = null;
      this.#rendererReady = false;
    });
    const ready = () => {
      this.#rendererReady = true;
      for (const message of this.#pendingNavigation.splice(0)) this.navigate(message);
    };
    window.contents.on("did-navigate", () => {
      this.#rendererReady = false;
    });
    window.contents.on("did-finish-load", ready);
    window.contents.on("unload-prevented", ready);
    window.contents.on("render-process-gone", (details) => this.#recover(window, details));
    window.contents.loadURL(url);
  }

  show() {
    this.current?.show();
  }

  reload() {
    if (!this.current) return;
    this.#rendererReady = false;
    this.current.contents.reload();
  }

  send(channel: Channel, payload: unknown) {
    this.current?.contents.send(channel, payload);
  }

  /** Opens one of the application's pages, as soon as the window has loaded. */
  navigate(message: NavigateMessage) {
    if (!this.current || !this.#rendererReady) {
      this.#pendingNavigation.push(message);
      return;
    }
    this.show();
    this.send(Channels.navigate, message);
  }

  async #recover(window: ShellWindow, details: GoneDetails) {
    const { shell, inflight } = this.#setup;
    console.warn(goneDiagnostic(details));
    this.#rendererReady = false;
    for (const request of inflight.values()) request.abort();
    inflight.clear();
    const prompt = this.#recovery.onGone(details);
    if (!prompt) return;
    try {
      const chosen = await shell.dialog.showMessageBox(window, prompt);
      if (prompt.actions[chosen] === "quit") shell.app.quit();
      else if (!window.isDestroyed()) this.reload();
    } finally {
      this.#recovery.settled();
    }
  }
}
