import type { ChildProcess } from "node:child_process";
import type { Protocol } from "devtools-protocol";
import type { MessageBox, ShellWindow, WebContents, WindowEvents, WindowOptions } from "../contract.ts";
import { type BrowserOptions, startBrowser } from "./browser.ts";
import type { DevTools } from "./devtools.ts";
import type { Downloads } from "./downloads.ts";
import { Emitter } from "./emitter.ts";
import { failStart, toolsForbidden, whyNotWritten, whyNoWindow } from "./failed-start.ts";
import type { HostIpc } from "./host-ipc.ts";
import type { ReadMenu } from "./menu.ts";
import { Page, type PageEnvironment, type Size } from "./page.ts";
import type { Requests } from "./requests.ts";

interface WindowSetup {
  browser: Pick<BrowserOptions, "executable" | "profile" | "headless" | "debuggable">;
  requests: Requests;
  downloads: Downloads;
  ipc: HostIpc;
  menu: ReadMenu;
  permissions: readonly Protocol.Browser.PermissionType[];
  created(contents: WebContents): void;
}

/** The reasons why a page's process ended, translated into the names that the host uses. */
const REASONS: Record<string, string> = {
  normal: "clean-exit",
  abnormal: "abnormal-exit",
  "failed to launch": "launch-failed",
  "integrity failure": "integrity-failure",
};

/** The browser prints this if a policy doesn't allow it to be controlled through a pipe. */
const PIPE_FORBIDDEN = "remote debugging is disallowed";
/** The end of an error message. The browser's own output follows it. */
const NO_WINDOW = "didn't open a window.";

/** Parses the features of `window.open`, such as "width=900". */
function sizeOf(features: string[]): Size {
  const pairs = features.map((feature) => feature.split("="));
  const sizes = pairs.filter(([name]) => name === "width" || name === "height");
  return Object.fromEntries(sizes.map(([name, pixels]) => [name, Number(pixels)]));
}

/** A window with its own browser process. */
export class BrowserWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly contents: Page;
  /** Resolves when the browser has exited. Null until the page is closed. */
  leaving: Promise<void> | null = null;
  #setup: WindowSetup;
  #environment: PageEnvironment;
  #browser: { process: ChildProcess; devtools: DevTools } | null = null;
  /** The window's page and the pages it has opened, by DevTools session. */
  #pages = new Map<string | undefined, Page>();
  #prepared = Promise.withResolvers<void>();
  /**
   * The size that a page requested for its new window. Without it, the browser uses the size of the first
   * window.
   */
  #askedSize: Size = {};
  #closed = false;
  /**
   * The error to show if the browser exits before it has opened a page. Null if the window was closed on
   * purpose.
   */
  #whyNoPage: string | null;

  constructor(setup: WindowSetup, options: WindowOptions) {
    super();
    const { requests, ipc, menu } = setup;
    this.#setup = setup;
    this.#whyNoPage = `${setup.browser.executable} ${NO_WINDOW}`;
    this.#environment = { requests, ipc, menu, options, launch: (url) => this.#launch(url) };
    this.contents = new Page(this.#environment, true);
    let shown = false;
    this.contents.on("did-finish-load", () => {
      if (!shown) this.emit("ready-to-show");
      shown = true;
    });
    setup.created(this.contents);
  }

  isDestroyed = () => this.#closed;

  show() {
    this.#toFront().catch(() => {});
  }

  async #toFront() {
    if (!this.contents.connection) return;
    const { devtools, target: targetId, session } = this.contents.connection;
    const { windowId, bounds } = await devtools.send("Browser.getWindowForTarget", { targetId });
    if (bounds.windowState === "minimized") {
      await devtools.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
    }
    devtools.tell("Page.bringToFront", undefined, session);
  }

  close() {
    if (this.contents.connection) this.contents.close();
    else this.#giveUp(null);
  }

  #giveUp(why: string | null) {
    this.#whyNoPage = why;
    if (this.#browser) this.#browser.process.kill();
    else this.#end();
  }

  setBackgroundColor(color: string) {
    this.#environment.options.backgroundColor = color;
    this.contents.setBackground(color);
  }

  notify(notification: Parameters<Page["notify"]>[0]) {
    this.contents.notify(notification).catch(() => {});
  }

  ask(box: MessageBox) {
    return this.contents.ask(box);
  }

  #launch(url: string) {
    const { browser, requests, downloads, permissions } = this.#setup;
    const { width, height, backgroundColor } = this.#environment.options;
    const hosts = [
      ...requests.imageHosts,
      ...[...requests.origins.keys()].map((own) => new URL(own).hostname),
    ];
    try {
      this.#browser = startBrowser({
        ...browser,
        url: requests.toStandIn(url),
        width,
        height,
        backgroundColor,
        hosts,
      });
    } catch (error) {
      return this.#giveUp(whyNotWritten(browser.profile, error));
    }
    const { process, devtools } = this.#browser;
    process.on("error", () => this.#end());
    process.on("exit", () => this.#end());
    process.stderr?.setEncoding("utf8").on("data", (said: string) => {
      if (this.contents.connection) return;
      const why = whyNoWindow(said, browser.executable, browser.profile);
      if (said.includes(PIPE_FORBIDDEN)) this.#giveUp(toolsForbidden(browser.executable));
      else if (why) this.#whyNoPage = why;
      else if (this.#whyNoPage?.includes(NO_WINDOW)) this.#whyNoPage += `\n${said.trim()}`;
    });

    requests.attach(devtools, async (frame, address, redirected) => {
      await this.#prepared.promise;
      const page = [...this.#pages.values()].find(({ connection }) => connection?.target === frame);
      return page ? page.mayNavigate(address, redirected) : requests.isOwn(address);
    });
    downloads.attach(devtools);
    devtools.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      this.#attached(devtools, sessionId, targetInfo);
    });
    devtools.on("Target.detachedFromTarget", ({ sessionId }) => {
      const page = this.#pages.get(sessionId);
      this.#pages.delete(sessionId);
      if (page !== this.contents) return;
      this.leaving = new Promise((gone) => this.on("closed", gone));
      devtools.tell("Browser.close");
    });
    devtools.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      if (targetId === this.contents.connection?.target) {
        this.contents.gone({ reason: REASONS[status] ?? status, exitCode: errorCode });
      } else devtools.tell("Target.closeTarget", { targetId });
    });
    devtools.on("Target.targetCreated", ({ targetInfo }) => this.#found(devtools, targetInfo));
    devtools.on("Target.targetInfoChanged", ({ targetInfo }) => this.#closeTools(devtools, targetInfo));
    this.#listen(devtools);

    devtools.tell("Target.setDiscoverTargets", {
      discover: true,
      filter: [{ type: "page" }, { type: "other" }],
    });
    devtools.tell("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }, { exclude: true }],
    });
    devtools.tell("Browser.grantPermissions", { permissions: [...permissions] });
  }

  async #found(devtools: DevTools, target: Protocol.Target.TargetInfo) {
    this.#closeTools(devtools, target);
    if (target.type !== "page" || this.contents.connection) return;
    // By the time the browser responds, it has attached all pages that it lets the shell control.
    await devtools.send("Browser.getVersion");
    if (this.contents.connection) return;
    await devtools
      .send("Target.attachToTarget", { targetId: target.targetId, flatten: true })
      .catch(() => this.contents.connection ?? this.#giveUp(toolsForbidden(this.#setup.browser.executable)));
  }

  /**
   * Closes developer tools in releases. The PDF viewer's menu still offers them, and the settings that would
   * disable them also disable the pipe.
   */
  #closeTools(devtools: DevTools, { targetId, url }: Protocol.Target.TargetInfo) {
    if (url.startsWith("devtools:") && !this.#environment.options.devTools) {
      devtools.tell("Target.closeTarget", { targetId });
    }
  }

  #attached(devtools: DevTools, session: string, { targetId, url, openerId }: Protocol.Target.TargetInfo) {
    const connection = { devtools, target: targetId, session };
    if (!this.contents.connection) {
      this.#pages.set(session, this.contents);
      this.contents.start(connection).then(this.#prepared.resolve, () => {});
      this.contents.loadURL(this.contents.url);
      return;
    }
    if (url.startsWith("devtools:") && this.#environment.options.devTools) {
      devtools.tell("Runtime.runIfWaitingForDebugger", undefined, session);
      return;
    }
    const opener = [...this.#pages.values()].find(({ connection }) => connection?.target === openerId);
    const target = {
      url: this.#setup.requests.fromStandIn(url || "about:blank"),
      openerUrl: opener?.url ?? "",
    };
    if (opener?.mayOpen(target) !== "allow") {
      devtools.tell("Target.closeTarget", { targetId });
      return;
    }
    const page = new Page(this.#environment, false);
    this.#pages.set(session, page);
    this.#setup.created(page);
    page.start(connection).catch(() => {});
    page.resize(this.#askedSize).catch(() => {});
  }

  #listen(devtools: DevTools) {
    const page = (session: string | undefined) => this.#pages.get(session);
    devtools.on("Page.windowOpen", ({ windowFeatures }) => {
      this.#askedSize = sizeOf(windowFeatures);
    });
    devtools.on("Page.loadEventFired", (_event, session) => page(session)?.loaded());
    devtools.on("Page.frameNavigated", ({ frame }, session) => page(session)?.navigated(frame.id, frame.url));
    devtools.on("Page.navigatedWithinDocument", ({ frameId, url }, session) =>
      page(session)?.navigated(frameId, url),
    );
    devtools.on("Runtime.executionContextCreated", ({ context }, session) =>
      page(session)?.contextCreated(context.id, context.name, context.auxData?.frameId),
    );
    devtools.on("Runtime.executionContextDestroyed", ({ executionContextId }, session) =>
      page(session)?.contextDestroyed(executionContextId),
    );
    devtools.on("Runtime.executionContextsCleared", (_event, session) => page(session)?.contextsCleared());
    devtools.on("Runtime.bindingCalled", ({ executionContextId, payload }, session) =>
      page(session)?.heard(executionContextId, payload),
    );
    let leaving = false;
    devtools.on("Page.javascriptDialogOpening", ({ type, hasBrowserHandler }, session) => {
      leaving = type === "beforeunload";
      // Without a display, nobody can answer the prompt, so keep the unsaved work.
      if (leaving && !hasBrowserHandler && !this.#setup.browser.debuggable)
        devtools.tell("Page.handleJavaScriptDialog", { accept: false }, session);
    });
    devtools.on("Page.javascriptDialogClosed", ({ result }, session) => {
      if (leaving && !result) page(session)?.emit("unload-prevented");
    });
  }

  #end() {
    if (this.#closed) return;
    this.#closed = true;
    if (!this.contents.connection && this.#whyNoPage) failStart(this.#whyNoPage);
    this.emit("closed");
  }
}
