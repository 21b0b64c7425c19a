/*
 * Creates the window through the shell and holds navigation back until its page can receive it.
 * One ready flag decides this: the page's events set and clear it, and a message is either sent or
 * queued by it. When the renderer process dies, the running API requests are aborted, and the user
 * may be asked whether to quit or reload.
 */
import { type Channel, Channels } from "#shared/channels.ts";
import type { NavigateMessage } from "#shared/ipc.ts";
import type { ExitDetails, PageBridge, Shell, ShellWindow } from "#shell/contract.ts";
import type { InflightRequests } from "./api-proxy.ts";
import { BOX_THEME, type WindowAppearance } from "./appearance.ts";
import { goneDiagnostic, RendererRecovery } from "./renderer-recovery.ts";

interface MainWindowSetup {
  shell: Pick<Shell, "app" | "dialog" | "createWindow">;
  title: string;
  url: string;
  bridge: PageBridge;
  isDev: boolean;
  appearance: WindowAppearance;
  inflight: InflightRequests;
}

/** The main window. It queues navigation until the page has loaded. */
export class MainWindow {
  /** Null while no window is open. */
  current: ShellWindow | null = null;
  #setup: MainWindowSetup;
  #recovery = new RendererRecovery();
  #isRendererReady = false;
  /**
   * Outlives a window: messages queued while none is open are sent once the next one has loaded.
   */
  #pendingNavigation: NavigateMessage[] = [];

  constructor(setup: MainWindowSetup) {
    this.#setup = setup;
  }

  open() {
    const { shell, title, url, bridge, isDev, appearance } = this.#setup;
    this.#isRendererReady = false;
    const window = shell.createWindow({
      title,
      width: 1440,
      height: 900,
      minWidth: 1024,
      minHeight: 680,
      backgroundColor: appearance.windowBackground,
      boxTheme: BOX_THEME,
      bridge,
      hasDevTools: isDev,
      autoHideMenuBar: process.platform !== "darwin",
    });
    this.current = window;
    window.on("ready-to-show", () => window.show());
    window.on("closed", () => {
      this.current = null;
      this.#isRendererReady = false;
    });
    const handleLoaded = () => {
      this.#isRendererReady = true;
      // `splice(0)` empties the queue before the loop, so a message that has to be queued again
      // isn't visited twice.
      for (const message of this.#pendingNavigation.splice(0)) this.navigate(message);
    };
    window.contents.on("did-navigate", () => {
      this.#isRendererReady = false;
    });
    window.contents.on("did-finish-load", handleLoaded);
    // A page that prevents its unload stays open, so the reload brings no load event. Without this
    // line, the flag that `reload` cleared would stay false and navigation would remain queued.
    window.contents.on("unload-prevented", handleLoaded);
    window.contents.on("render-process-gone", (details) => this.#recover(window, details));
    window.contents.loadURL(url);
  }

  show() {
    this.current?.show();
  }

  reload() {
    if (!this.current) return;
    this.#isRendererReady = false;
    this.current.contents.reload();
  }

  send(channel: Channel, payload: unknown) {
    this.current?.contents.send(channel, payload);
  }

  /** Opens one of the application's pages, as soon as the window has loaded. */
  navigate(message: NavigateMessage) {
    if (!this.current || !this.#isRendererReady) {
      this.#pendingNavigation.push(message);
      return;
    }
    this.show();
    this.send(Channels.navigate, message);
  }

  async #recover(window: ShellWindow, details: ExitDetails) {
    const { shell, inflight } = this.#setup;
    console.warn(goneDiagnostic(details));
    this.#isRendererReady = false;
    // The page that waited for these responses is gone.
    for (const request of inflight.values()) request.abort();
    inflight.clear();
    const prompt = this.#recovery.onGone(details);
    if (!prompt) return;
    try {
      const buttonIndex = await shell.dialog.showMessageBox(window, prompt);
      // The button's index selects the action. The window may have been destroyed while the prompt
      // was open, so check it after the wait.
      if (prompt.actions[buttonIndex] === "quit") shell.app.quit();
      else if (!window.isDestroyed()) this.reload();
    } finally {
      // Runs even if the dialog fails, so that the recovery learns that the prompt is over.
      this.#recovery.onPromptClosed();
    }
  }
}
