import type { ChildProcess } from "node:child_process";
import type { Protocol } from "devtools-protocol";
import type { MessageBox, ShellWindow, WebContents, WindowEvents, WindowOptions } from "../contract.ts";
import { type BrowserOptions, startBrowser } from "./browser.ts";
import type { DevTools } from "./devtools.ts";
import type { Downloads } from "./downloads.ts";
import { Emitter } from "./emitter.ts";
import {
  describeBlockedTools,
  describeBrowserError,
  describeOldBrowser,
  describeWriteError,
  MIN_BROWSER_VERSION,
  reportStartError,
} from "./failed-start.ts";
import type { HostIpc } from "./host-ipc.ts";
import type { ParsedMenu } from "./menu.ts";
import { Page, type PageEnvironment, type Size } from "./page.ts";
import type { Requests } from "./requests.ts";

interface WindowSetup {
  browser: Pick<BrowserOptions, "executable" | "profile" | "headless" | "debuggable">;
  requests: Requests;
  downloads: Downloads;
  ipc: HostIpc;
  menu: ParsedMenu;
  permissions: readonly Protocol.Browser.PermissionType[];
  onPageCreated(contents: WebContents): void;
}

/** The reasons why a page's process ended, translated into the names that the host uses. */
const EXIT_REASONS: Record<string, string> = {
  normal: "clean-exit",
  abnormal: "abnormal-exit",
  "failed to launch": "launch-failed",
  "integrity failure": "integrity-failure",
};

/** The browser prints this if a policy doesn't allow it to be controlled through a pipe. */
const PIPE_FORBIDDEN = "remote debugging is disallowed";

/** Parses the features of `window.open`, such as "width=900". */
function parseSize(features: string[]): Size {
  const pairs = features.map((feature) => feature.split("="));
  const sizes = pairs.filter(([name]) => name === "width" || name === "height");
  return Object.fromEntries(sizes.map(([name, pixels]) => [name, Number(pixels)]));
}

/** Whether a window shows the browser's developer tools. */
const isInspector = (url: string) => url.startsWith("devtools:");

/** A window with its own browser process. */
export class BrowserWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly contents: Page;
  /** Resolves when the browser has exited. Null until the page is closed. */
  browserExited: Promise<void> | null = null;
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
  #requestedSize: Size = {};
  #isClosed = false;
  /**
   * The error to show if the browser exits before it has opened a page. Null if the window was closed on
   * purpose.
   */
  #startError: string | null;
  /** Whether `#startError` explains the problem. Until then, the browser's own output is added to it. */
  #isErrorExplained = false;

  constructor(setup: WindowSetup, options: WindowOptions) {
    super();
    const { requests, ipc, menu } = setup;
    this.#setup = setup;
    this.#startError = `${setup.browser.executable} didn't open a window.`;
    this.#environment = { requests, ipc, menu, options, launch: (url) => this.#launchBrowser(url) };
    this.contents = new Page(this.#environment, { hasBridge: true });
    let isShown = false;
    this.contents.on("did-finish-load", () => {
      if (!isShown) this.emit("ready-to-show");
      isShown = true;
    });
    setup.onPageCreated(this.contents);
  }

  isDestroyed = () => this.#isClosed;

  show() {
    this.#bringToFront().catch(() => {});
  }

  async #bringToFront() {
    if (!this.contents.connection) return;
    const { devtools, targetId, sessionId } = this.contents.connection;
    const { windowId, bounds } = await devtools.send("Browser.getWindowForTarget", { targetId });
    if (bounds.windowState === "minimized") {
      await devtools.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
    }
    devtools.sendAndForget("Page.bringToFront", undefined, sessionId);
  }

  close() {
    if (this.contents.connection) this.contents.close();
    else this.#closeWithError(null);
  }

  #closeWithError(errorMessage: string | null) {
    this.#startError = errorMessage;
    this.#isErrorExplained = true;
    if (this.#browser) this.#browser.process.kill();
    else this.#handleExit();
  }

  setBackgroundColor(color: string) {
    this.#environment.options.backgroundColor = color;
    this.contents.setBackground(color);
  }

  notify(notification: Parameters<Page["notify"]>[0]) {
    this.contents.notify(notification).catch(() => {});
  }

  showMessageBox(box: MessageBox) {
    return this.contents.showMessageBox(box);
  }

  #launchBrowser(url: string) {
    const { browser, requests, downloads, permissions } = this.#setup;
    const { width, height, backgroundColor } = this.#environment.options;
    const hosts = [
      ...requests.imageHosts,
      ...[...requests.headersByOrigin.keys()].map((origin) => new URL(origin).hostname),
    ];
    try {
      this.#browser = startBrowser({
        ...browser,
        url: requests.toBrowserUrl(url),
        width,
        height,
        backgroundColor,
        hosts,
      });
    } catch (error) {
      return this.#closeWithError(describeWriteError(browser.profile, error));
    }
    const { process, devtools } = this.#browser;
    process.on("error", () => this.#handleExit());
    process.on("exit", () => this.#handleExit());
    process.stderr?.setEncoding("utf8").on("data", (output: string) => this.#handleErrorOutput(output));

    requests.attach(devtools, async (frame, address, options) => {
      await this.#prepared.promise;
      const page = this.#findPage(frame);
      return page ? page.isNavigationAllowed(address, options) : requests.isOwnUrl(address);
    });
    downloads.attach(devtools);
    this.#listenToTargets(devtools);
    this.#listenToPages(devtools);

    devtools.sendAndForget("Target.setDiscoverTargets", {
      discover: true,
      filter: [{ type: "page" }, { type: "other" }],
    });
    devtools.sendAndForget("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }, { exclude: true }],
    });
    devtools.sendAndForget("Browser.grantPermissions", { permissions: [...permissions] });
    this.#closeOldBrowser(devtools).catch(() => {});
  }

  /** Closes the browser if it's too old. Its window would open, but the page would load forever. */
  async #closeOldBrowser(devtools: DevTools) {
    const { product } = await devtools.send("Browser.getVersion");
    const majorVersion = Number(product.match(/\/(\d+)/)?.[1]);
    const isTooOld = majorVersion < MIN_BROWSER_VERSION;
    if (!isTooOld) return;
    // Report the error here, because `#closeWithError` ignores it if the page is already connected.
    reportStartError(describeOldBrowser(this.#setup.browser.executable));
    this.#closeWithError(null);
  }

  #handleErrorOutput(output: string) {
    if (this.contents.connection) return;
    const { executable, profile } = this.#setup.browser;
    if (output.includes(PIPE_FORBIDDEN)) {
      this.#closeWithError(describeBlockedTools(executable));
      return;
    }
    const knownError = describeBrowserError(output, executable, profile);
    if (knownError) {
      this.#startError = knownError;
      this.#isErrorExplained = true;
    } else if (!this.#isErrorExplained) {
      this.#startError += `\n${output.trim()}`;
    }
  }

  #findPage(targetId: string | undefined): Page | undefined {
    return [...this.#pages.values()].find(({ connection }) => connection?.targetId === targetId);
  }

  #listenToTargets(devtools: DevTools) {
    devtools.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      this.#handleAttachedTarget(devtools, sessionId, targetInfo);
    });
    devtools.on("Target.detachedFromTarget", ({ sessionId }) => {
      const page = this.#pages.get(sessionId);
      this.#pages.delete(sessionId);
      const isMainPage = page === this.contents;
      if (!isMainPage) return;
      this.browserExited = new Promise((resolve) => this.on("closed", resolve));
      devtools.sendAndForget("Browser.close");
    });
    devtools.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      if (targetId === this.contents.connection?.targetId) {
        this.contents.handleCrash({ reason: EXIT_REASONS[status] ?? status, exitCode: errorCode });
      } else {
        devtools.sendAndForget("Target.closeTarget", { targetId });
      }
    });
    devtools.on("Target.targetCreated", ({ targetInfo }) => {
      this.#closeForbiddenInspector(devtools, targetInfo);
      return this.#attachToFirstPage(devtools, targetInfo);
    });
    devtools.on("Target.targetInfoChanged", ({ targetInfo }) =>
      this.#closeForbiddenInspector(devtools, targetInfo),
    );
  }

  /**
   * Attaches to the browser's first page if the browser hasn't done so itself. If a policy prevents that, closes
   * the window with an error.
   */
  async #attachToFirstPage(devtools: DevTools, { type, targetId }: Protocol.Target.TargetInfo) {
    if (type !== "page" || this.contents.connection) return;
    // By the time the browser responds, it has attached all pages that it lets the shell control.
    await devtools.send("Browser.getVersion");
    if (this.contents.connection) return;
    try {
      await devtools.send("Target.attachToTarget", { targetId, flatten: true });
    } catch {
      if (this.contents.connection) return;
      this.#closeWithError(describeBlockedTools(this.#setup.browser.executable));
    }
  }

  /**
   * Closes a window with developer tools if this is a release. The PDF viewer's menu still offers them, and the
   * settings that would disable them also disable the pipe.
   */
  #closeForbiddenInspector(devtools: DevTools, { targetId, url }: Protocol.Target.TargetInfo) {
    if (isInspector(url) && !this.#environment.options.hasDevTools) {
      devtools.sendAndForget("Target.closeTarget", { targetId });
    }
  }

  #handleAttachedTarget(
    devtools: DevTools,
    sessionId: string,
    { targetId, url, openerId }: Protocol.Target.TargetInfo,
  ) {
    const connection = { devtools, targetId, sessionId };
    const isFirstPage = !this.contents.connection;
    if (isFirstPage) {
      this.#pages.set(sessionId, this.contents);
      this.contents.start(connection).then(this.#prepared.resolve, () => {});
      this.contents.loadURL(this.contents.url);
      return;
    }
    if (isInspector(url) && this.#environment.options.hasDevTools) {
      devtools.sendAndForget("Runtime.runIfWaitingForDebugger", undefined, sessionId);
      return;
    }
    const opener = this.#findPage(openerId);
    const target = {
      url: this.#setup.requests.toAppUrl(url || "about:blank"),
      openerUrl: opener?.url ?? "",
    };
    if (opener?.windowOpenHandler(target) !== "allow") {
      devtools.sendAndForget("Target.closeTarget", { targetId });
      return;
    }
    const page = new Page(this.#environment, { hasBridge: false });
    this.#pages.set(sessionId, page);
    this.#setup.onPageCreated(page);
    page.start(connection).catch(() => {});
    page.resize(this.#requestedSize).catch(() => {});
  }

  #listenToPages(devtools: DevTools) {
    const getPage = (session: string | undefined) => this.#pages.get(session);
    devtools.on("Page.windowOpen", ({ windowFeatures }) => {
      this.#requestedSize = parseSize(windowFeatures);
    });
    devtools.on("Page.loadEventFired", (_event, session) => getPage(session)?.handleLoad());
    devtools.on("Page.frameNavigated", ({ frame }, session) =>
      getPage(session)?.handleNavigation(frame.id, frame.url),
    );
    devtools.on("Page.navigatedWithinDocument", ({ frameId, url }, session) =>
      getPage(session)?.handleNavigation(frameId, url),
    );
    devtools.on("Runtime.executionContextCreated", ({ context }, session) =>
      getPage(session)?.addContext(context.id, context.name, context.auxData?.frameId),
    );
    devtools.on("Runtime.executionContextDestroyed", ({ executionContextId }, session) =>
      getPage(session)?.removeContext(executionContextId),
    );
    devtools.on("Runtime.executionContextsCleared", (_event, session) => getPage(session)?.clearContexts());
    devtools.on("Runtime.bindingCalled", ({ executionContextId, payload }, session) =>
      getPage(session)?.handleMessage(executionContextId, payload),
    );
    let isUnloading = false;
    devtools.on("Page.javascriptDialogOpening", ({ type, hasBrowserHandler }, session) => {
      isUnloading = type === "beforeunload";
      // Without a display, nobody can answer the prompt, so keep the unsaved work.
      if (isUnloading && !hasBrowserHandler && !this.#setup.browser.debuggable)
        devtools.sendAndForget("Page.handleJavaScriptDialog", { accept: false }, session);
    });
    devtools.on("Page.javascriptDialogClosed", ({ result }, session) => {
      if (isUnloading && !result) getPage(session)?.emit("unload-prevented");
    });
  }

  #handleExit() {
    if (this.#isClosed) return;
    this.#isClosed = true;
    if (!this.contents.connection && this.#startError) reportStartError(this.#startError);
    this.emit("closed");
  }
}
