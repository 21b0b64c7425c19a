import { randomUUID } from "node:crypto";
import type { Protocol } from "devtools-protocol";
import type {
  ContentsEvents,
  ExitDetails,
  MessageBox,
  ShellNotifications,
  WebContents,
  WindowOptions,
} from "../contract.ts";
import { buildBoxStyles } from "./box-styles.ts";
import { CAPABILITIES, restrictApis } from "./capabilities.ts";
import type { Commands, DevTools } from "./devtools.ts";
import { type EditCommand, installEditMenu } from "./edit-menu.ts";
import { Emitter } from "./emitter.ts";
import { type HostIpc, MessageReader, PIECE_BYTES } from "./host-ipc.ts";
import type { MenuTarget, ParsedMenu } from "./menu.ts";
import { installMenuBar } from "./menu-bar.ts";
import {
  type IsolatedSetup,
  notifyInPage,
  type PageMessage,
  setUpIsolatedWorld,
  setUpPageWorld,
  showDialogInPage,
} from "./page-side.ts";
import type { Requests } from "./requests.ts";

/** What a page needs from the shell. */
export interface PageEnvironment {
  requests: Requests;
  ipc: HostIpc;
  options: WindowOptions;
  menu: ParsedMenu;
  /** Starts the browser with this URL. */
  launch(url: string): void;
}

const WORLD_NAME = "shell";
/** Shown behind the prompt after the page has crashed. */
const EMPTY_PAGE = "data:text/html,";
const CLOSE_RETRY_MS = 50;

/** Browser shortcuts that don't make sense in an application. */
const BROWSER_SHORTCUTS = [
  ...["N", "T", "O", "U", "S", "J", "H", "D", "L"].map((key) => `CmdOrCtrl+${key}`),
  ...["N", "T", "O", "B", "D", "A", "M"].map((key) => `CmdOrCtrl+Shift+${key}`),
  "Shift+Escape",
];
const DEVELOPER_SHORTCUTS = [
  ...["F5", "Shift+F5", "F12"],
  ...["R", "Shift+R", "F5", "Shift+I", "Shift+J", "Shift+C"].map((key) => `CmdOrCtrl+${key}`),
];

interface PageConnection {
  devtools: DevTools;
  /** The browser's id for the page. Its main frame has the same id. */
  targetId: string;
  sessionId: string;
}

export type Size = Pick<Protocol.Browser.Bounds, "width" | "height">;

type CallMessage = Extract<PageMessage, { call: number }>;
type Notification = Parameters<ShellNotifications["show"]>[0];

/** Returns a script that calls one of the functions in `page-side.ts`. */
const createCallScript = <Args extends unknown[]>(callback: (...args: Args) => unknown, ...args: Args) =>
  `(${callback})(${args.map((argument) => JSON.stringify(argument))})`;

let lastPageId = 0;
let lastNotificationId = 0;

/** A page in the browser, and its connection to the host. */
export class Page extends Emitter<ContentsEvents> implements WebContents, MenuTarget {
  readonly id = ++lastPageId;
  /** The page's URL, with the application's own scheme. */
  url = "about:blank";
  windowOpenHandler: (target: { url: string; openerUrl: string }) => "allow" | "deny" = () => "deny";
  connection: PageConnection | null = null;
  #environment: PageEnvironment;
  #hasBridge: boolean;
  #hasCrashed = false;
  /** True from a crash until the application has loaded again. */
  #isRecovering = false;
  #binding = `send${randomUUID()}`;
  #receiver = `receive${randomUUID()}`;
  #notificationClickHandlers = new Map<number, () => void>();
  #urlByFrameId = new Map<string, string>();
  #contexts = new Map<number, { frame: string; reader: MessageReader }>();

  constructor(environment: PageEnvironment, { hasBridge }: { hasBridge: boolean }) {
    super();
    this.#environment = environment;
    this.#hasBridge = hasBridge;
  }

  /** Prepares the page. It must not load a document before this has finished. */
  async start(connection: PageConnection): Promise<void> {
    this.connection = connection;
    const { options, menu } = this.#environment;
    const { bridge } = options;
    const styles = buildBoxStyles(options.boxTheme);
    const handshake = randomUUID();
    const disabledShortcuts = [...BROWSER_SHORTCUTS, ...(options.hasDevTools ? [] : DEVELOPER_SHORTCUTS)];
    const setup: IsolatedSetup = {
      binding: this.#binding,
      receiver: this.#receiver,
      handshake,
      pieceBytes: PIECE_BYTES,
      // Windows that the page opens have their own title and size.
      window: this.#hasBridge ? options : null,
      menu: menu.pageMenus,
      disabledShortcuts,
    };
    const scripts: Protocol.Page.AddScriptToEvaluateOnNewDocumentRequest[] = [
      { source: createCallScript(setUpIsolatedWorld, setup), worldName: WORLD_NAME },
      // Run this immediately in windows that the page opens, because they already have a document.
      { source: createCallScript(restrictApis, CAPABILITIES), runImmediately: !this.#hasBridge },
    ];
    if (!options.hasDevTools)
      scripts.push({
        source: createCallScript(installEditMenu, this.#binding, styles),
        worldName: WORLD_NAME,
      });
    if (this.#hasBridge) {
      const menuScript = createCallScript(installMenuBar, this.#binding, menu.pageMenus, styles);
      const pageArguments = [handshake, bridge.name].map((text) => JSON.stringify(text));
      const source = `(${setUpPageWorld})(${pageArguments}, ${bridge.create}, ${JSON.stringify(bridge.data)})`;
      scripts.push({ source: menuScript, worldName: WORLD_NAME }, { source, worldName: "" });
    }
    const { devtools, sessionId } = connection;
    if (this.#hasBridge) this.setBackground(options.backgroundColor);
    const prepared = Promise.all([
      devtools.send("Page.enable", undefined, sessionId),
      devtools.send("Runtime.enable", undefined, sessionId),
      devtools.send(
        "Runtime.addBinding",
        { name: this.#binding, executionContextName: WORLD_NAME },
        sessionId,
      ),
      ...scripts.map((script) => devtools.send("Page.addScriptToEvaluateOnNewDocument", script, sessionId)),
    ]);
    this.#sendAndForget("Runtime.runIfWaitingForDebugger");
    await prepared;
  }

  setBackground(color: string) {
    const [r, g, b] = [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));
    this.#sendAndForget("Emulation.setDefaultBackgroundColorOverride", { color: { r: r!, g: g!, b: b! } });
  }

  loadURL(url: string) {
    this.url = url;
    if (this.connection)
      this.#sendAndForget("Page.navigate", { url: this.#environment.requests.toBrowserUrl(url) });
    else this.#environment.launch(url);
  }

  reload({ ignoreCache } = { ignoreCache: false }) {
    if (this.#hasCrashed) this.loadURL(this.url);
    else this.#sendAndForget("Page.reload", { ignoreCache });
  }

  edit(command: EditCommand) {
    this.#sendAndForget("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
  }

  openDevTools() {
    if (this.connection) this.#sendAndForget("Target.openDevTools", { targetId: this.connection.targetId });
  }

  send(event: string, payload: unknown) {
    const text = this.#environment.ipc.encode({ event, payload });
    for (const contextId of this.#mainFrameContextIds) this.#deliver(contextId, text);
  }

  setWindowOpenHandler(handler: typeof this.windowOpenHandler) {
    this.windowOpenHandler = handler;
  }

  close() {
    // The browser refuses to close a page while it's navigating, so try again.
    this.connection?.devtools
      .send("Page.close", undefined, this.connection.sessionId)
      .catch(() => setTimeout(() => this.close(), CLOSE_RETRY_MS).unref());
  }

  /** Asks the host whether the page may load this URL. */
  isNavigationAllowed(url: string, { isRedirect = false } = {}): boolean {
    if (url.startsWith(EMPTY_PAGE)) return true;
    return !this.emitPreventable(isRedirect ? "will-redirect" : "will-navigate", url);
  }

  handleCrash(details: ExitDetails) {
    this.#hasCrashed = true;
    this.#isRecovering = true;
    this.#contexts.clear();
    this.emit("render-process-gone", details);
  }

  async showMessageBox(box: MessageBox): Promise<number> {
    if (!this.connection) return box.cancelId;
    const { devtools, targetId, sessionId } = this.connection;
    try {
      if (this.#hasCrashed) {
        const color = encodeURIComponent(this.#environment.options.backgroundColor);
        await devtools.send("Page.navigate", { url: `${EMPTY_PAGE}<body bgcolor=${color}>` }, sessionId);
      }
      const world = { frameId: targetId, worldName: "question" };
      const { executionContextId } = await devtools.send("Page.createIsolatedWorld", world, sessionId);
      // The page needs the keyboard focus, so that Enter chooses the default button.
      this.#sendAndForget("Page.bringToFront");
      const { result } = await devtools.send(
        "Runtime.evaluate",
        {
          expression: createCallScript(showDialogInPage, box, this.#dialogStyles),
          contextId: executionContextId,
          awaitPromise: true,
          returnByValue: true,
        },
        sessionId,
      );
      return result.value;
    } catch {
      // The window was closed or reloaded while the dialog was open.
      return box.cancelId;
    }
  }

  /**
   * Shows a notification. Grants the permission only for a moment, so that pages can't show notifications
   * themselves.
   */
  async notify({ onClick, ...notification }: Notification) {
    const [contextId] = this.#mainFrameContextIds;
    if (!this.connection || contextId === undefined) return;
    const { devtools, sessionId } = this.connection;
    const { origin } = new URL(this.#environment.requests.toBrowserUrl(this.url));
    const setPermission = (setting: "granted" | "denied") =>
      devtools.send("Browser.setPermission", { permission: { name: "notifications" }, setting, origin });
    const id = ++lastNotificationId;
    if (onClick) this.#notificationClickHandlers.set(id, onClick);
    await setPermission("granted");
    try {
      const expression = createCallScript(notifyInPage, this.#binding, id, notification);
      const evaluateParams = { expression, contextId, awaitPromise: true };
      await devtools.send("Runtime.evaluate", evaluateParams, sessionId);
    } finally {
      await setPermission("denied");
    }
  }

  get #mainFrameContextIds(): number[] {
    const mainFrameContexts = [...this.#contexts].filter(
      ([, { frame }]) => frame === this.connection?.targetId,
    );
    return mainFrameContexts.map(([id]) => id);
  }

  get #dialogStyles() {
    const { backgroundColor, boxTheme } = this.#environment.options;
    const isDark = Number.parseInt(backgroundColor.slice(1, 3), 16) < 128;
    return `${buildBoxStyles(boxTheme)} .box { color-scheme: ${isDark ? "dark" : "light"}; }`;
  }

  // --- Events from the browser -------------------------------------------------------------------------------

  handleLoad() {
    // Clear the history. Otherwise, "Back" would lead to the empty page, or away from the prompt on it.
    if (this.#isRecovering) this.#sendAndForget("Page.resetNavigationHistory");
    this.#isRecovering = this.#hasCrashed;
    if (!this.#hasCrashed) this.emit("did-finish-load");
  }

  handleNavigation(frame: string, url: string) {
    const appUrl = this.#environment.requests.toAppUrl(url);
    this.#urlByFrameId.set(frame, appUrl);
    if (frame !== this.connection?.targetId || url.startsWith(EMPTY_PAGE)) return;
    this.url = appUrl;
    this.#hasCrashed = false;
  }

  addContext(id: number, name: string, frame: string) {
    if (name === WORLD_NAME) this.#contexts.set(id, { frame, reader: new MessageReader() });
  }

  removeContext(id: number) {
    this.#contexts.delete(id);
  }

  /** A new document is loading. Discards data that was meant for the old one. */
  clearContexts() {
    this.#contexts.clear();
    if (this.#hasBridge) this.#environment.requests.discardBytes();
    this.emit("did-navigate");
  }

  async handleMessage(context: number, text: string) {
    const source = this.#contexts.get(context);
    const message = source?.reader.read<PageMessage>(text);
    if (!source || !message) return;
    const senderUrl = this.#urlByFrameId.get(source.frame) ?? "about:blank";
    if ("call" in message) await this.#handleCall(context, senderUrl, message);
    if ("navigate" in message) this.#navigate(message.navigate);
    if ("open" in message) this.#openLink(message.open, senderUrl);
    if ("menuAction" in message) this.#environment.menu.actions[message.menuAction]?.(this);
    if ("edit" in message) this.edit(message.edit);
    if ("clickedNotification" in message)
      this.#notificationClickHandlers.get(message.clickedNotification)?.();
    if ("tooSmall" in message) await this.#enforceMinSize();
  }

  async #handleCall(context: number, senderUrl: string, { call, channel, payload }: CallMessage) {
    if (!this.#hasBridge) return;
    const sender = { senderId: this.id, senderUrl };
    this.#deliver(context, await this.#environment.ipc.handleCall(call, channel, payload, sender));
  }

  #navigate(browserUrl: string) {
    const url = this.#environment.requests.toAppUrl(browserUrl);
    if (this.isNavigationAllowed(url)) this.loadURL(url);
  }

  #openLink(browserUrl: string, openerUrl: string) {
    // Ignore the result: the page has already opened the windows that are allowed. The handler opens other
    // links in the user's browser.
    this.windowOpenHandler({ url: this.#environment.requests.toAppUrl(browserUrl), openerUrl });
  }

  async resize(size: Size) {
    if (!this.connection) return;
    const { devtools, targetId } = this.connection;
    const { windowId } = await devtools.send("Browser.getWindowForTarget", { targetId });
    devtools.sendAndForget("Browser.setWindowBounds", { windowId, bounds: size });
  }

  /** Enters the state, or leaves it if the window is already in it. */
  async toggleState(state: "minimized" | "fullscreen") {
    if (!this.connection) return;
    const { devtools, targetId } = this.connection;
    const { windowId, bounds } = await devtools.send("Browser.getWindowForTarget", { targetId });
    const windowState = bounds.windowState === state ? "normal" : state;
    devtools.sendAndForget("Browser.setWindowBounds", { windowId, bounds: { windowState } });
  }

  async #enforceMinSize() {
    if (!this.connection) return;
    const { devtools, targetId } = this.connection;
    const { options } = this.#environment;
    const { windowId, bounds } = await devtools.send("Browser.getWindowForTarget", { targetId });
    if (bounds.windowState !== "normal") return;
    const width = Math.max(bounds.width ?? 0, options.minWidth);
    const height = Math.max(bounds.height ?? 0, options.minHeight);
    devtools.sendAndForget("Browser.setWindowBounds", { windowId, bounds: { width, height } });
  }

  #deliver(contextId: number, text: string) {
    // Always send the same function, so that the page compiles it only once.
    this.#sendAndForget("Runtime.callFunctionOn", {
      functionDeclaration: `(text) => void globalThis["${this.#receiver}"](text)`,
      arguments: [{ value: text }],
      executionContextId: contextId,
      silent: true,
    });
  }

  #sendAndForget<C extends keyof Commands>(method: C, params?: Commands[C]["paramsType"][0]) {
    this.connection?.devtools.sendAndForget(method, params, this.connection.sessionId);
  }
}
