import { randomUUID } from "node:crypto";
import type { Protocol } from "devtools-protocol";
import type {
  ContentsEvents,
  GoneDetails,
  MessageBox,
  ShellNotifications,
  WebContents,
  WindowOptions,
} from "../contract.ts";
import { boxStyles } from "./box-styles.ts";
import { CAPABILITIES, keepOnly } from "./capabilities.ts";
import type { Commands, DevTools } from "./devtools.ts";
import { type EditCommand, editMenu } from "./edit-menu.ts";
import { Emitter } from "./emitter.ts";
import { type HostIpc, MessageReader, PIECE } from "./host-ipc.ts";
import type { MenuTarget, ReadMenu } from "./menu.ts";
import { menuBar } from "./menu-bar.ts";
import {
  askInPage,
  type FromPage,
  type IsolatedSetup,
  isolatedWorld,
  notifyInPage,
  pageWorld,
} from "./page-side.ts";
import type { Requests } from "./requests.ts";

/** What a page needs from the shell. */
export interface PageEnvironment {
  requests: Requests;
  ipc: HostIpc;
  options: WindowOptions;
  menu: ReadMenu;
  /** Starts the browser with this URL. */
  launch(url: string): void;
}

const WORLD = "shell";
/** Shown behind the prompt after the page has crashed. */
const EMPTY_PAGE = "data:text/html,";
const CLOSE_AGAIN_MS = 50;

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
  target: string;
  session: string;
}

export type Size = Pick<Protocol.Browser.Bounds, "width" | "height">;

type Notification = Parameters<ShellNotifications["show"]>[0];

/** Returns a script that calls one of the functions in `page-side.ts`. */
const call = <Args extends unknown[]>(run: (...args: Args) => unknown, ...args: Args) =>
  `(${run})(${args.map((argument) => JSON.stringify(argument))})`;

let lastId = 0;
let lastNotification = 0;

/** A page in the browser, and its connection to the host. */
export class Page extends Emitter<ContentsEvents> implements WebContents, MenuTarget {
  readonly id = ++lastId;
  /** The page's URL, with the application's own scheme. */
  url = "about:blank";
  mayOpen: (target: { url: string; openerUrl: string }) => "allow" | "deny" = () => "deny";
  connection: PageConnection | null = null;
  #environment: PageEnvironment;
  #hasBridge: boolean;
  #crashed = false;
  /** True from a crash until the application has loaded again. */
  #recovering = false;
  #binding = `send${randomUUID()}`;
  #receiver = `receive${randomUUID()}`;
  #notifications = new Map<number, () => void>();
  #frames = new Map<string, string>();
  #contexts = new Map<number, { frame: string; reader: MessageReader }>();

  constructor(environment: PageEnvironment, hasBridge: boolean) {
    super();
    this.#environment = environment;
    this.#hasBridge = hasBridge;
  }

  /** Prepares the page. It must not load a document before this has finished. */
  async start(connection: PageConnection): Promise<void> {
    this.connection = connection;
    const { options, menu } = this.#environment;
    const { bridge } = options;
    const styles = boxStyles(options.boxes);
    const handshake = randomUUID();
    const swallowed = [...BROWSER_SHORTCUTS, ...(options.devTools ? [] : DEVELOPER_SHORTCUTS)];
    const setup: IsolatedSetup = {
      binding: this.#binding,
      receiver: this.#receiver,
      handshake,
      piece: PIECE,
      // Windows that the page opens have their own title and size.
      window: this.#hasBridge ? options : null,
      menu: menu.drawn,
      swallowed,
    };
    const scripts: Protocol.Page.AddScriptToEvaluateOnNewDocumentRequest[] = [
      { source: call(isolatedWorld, setup), worldName: WORLD },
      // Run this immediately in windows that the page opens, because they already have a document.
      { source: call(keepOnly, CAPABILITIES), runImmediately: !this.#hasBridge },
    ];
    if (!options.devTools) scripts.push({ source: call(editMenu, this.#binding, styles), worldName: WORLD });
    if (this.#hasBridge) {
      const menuScript = call(menuBar, this.#binding, menu.drawn, styles);
      const given = [handshake, bridge.name].map((text) => JSON.stringify(text));
      const source = `(${pageWorld})(${given}, ${bridge.create}, ${JSON.stringify(bridge.data)})`;
      scripts.push({ source: menuScript, worldName: WORLD }, { source, worldName: "" });
    }
    const { devtools, session } = connection;
    if (this.#hasBridge) this.setBackground(options.backgroundColor);
    const done = Promise.all([
      devtools.send("Page.enable", undefined, session),
      devtools.send("Runtime.enable", undefined, session),
      devtools.send("Runtime.addBinding", { name: this.#binding, executionContextName: WORLD }, session),
      ...scripts.map((script) => devtools.send("Page.addScriptToEvaluateOnNewDocument", script, session)),
    ]);
    this.#tell("Runtime.runIfWaitingForDebugger");
    await done;
  }

  setBackground(color: string) {
    const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));
    this.#tell("Emulation.setDefaultBackgroundColorOverride", { color: { r: r!, g: g!, b: b! } });
  }

  loadURL(url: string) {
    this.url = url;
    if (this.connection) this.#tell("Page.navigate", { url: this.#environment.requests.toStandIn(url) });
    else this.#environment.launch(url);
  }

  reload(ignoreCache = false) {
    if (this.#crashed) this.loadURL(this.url);
    else this.#tell("Page.reload", { ignoreCache });
  }

  edit(command: EditCommand) {
    this.#tell("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
  }

  openTools() {
    if (this.connection) this.#tell("Target.openDevTools", { targetId: this.connection.target });
  }

  send(event: string, payload: unknown) {
    const text = this.#environment.ipc.encode({ event, payload });
    for (const [context, { frame }] of this.#contexts)
      if (frame === this.connection?.target) this.#deliver(context, text);
  }

  setWindowOpenHandler(handler: typeof this.mayOpen) {
    this.mayOpen = handler;
  }

  close() {
    // The browser refuses to close a page while it's navigating, so try again.
    this.connection?.devtools
      .send("Page.close", undefined, this.connection.session)
      .catch(() => setTimeout(() => this.close(), CLOSE_AGAIN_MS).unref());
  }

  /** Asks the host whether the page may load this URL. */
  mayNavigate(url: string, redirected: boolean): boolean {
    return url.startsWith(EMPTY_PAGE) || !this.prevented(redirected ? "will-redirect" : "will-navigate", url);
  }

  gone(details: GoneDetails) {
    this.#crashed = true;
    this.#recovering = true;
    this.#contexts.clear();
    this.emit("render-process-gone", details);
  }

  async ask(box: MessageBox): Promise<number> {
    if (!this.connection) return box.cancelId;
    const { devtools, target, session } = this.connection;
    try {
      if (this.#crashed) {
        const color = encodeURIComponent(this.#environment.options.backgroundColor);
        await devtools.send("Page.navigate", { url: `${EMPTY_PAGE}<body bgcolor=${color}>` }, session);
      }
      const world = { frameId: target, worldName: "question" };
      const { executionContextId } = await devtools.send("Page.createIsolatedWorld", world, session);
      // The page needs the keyboard focus, so that Enter chooses the default button.
      this.#tell("Page.bringToFront");
      const { result } = await devtools.send(
        "Runtime.evaluate",
        {
          expression: call(askInPage, box, this.#questionStyles),
          contextId: executionContextId,
          awaitPromise: true,
          returnByValue: true,
        },
        session,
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
    const context = [...this.#contexts].find(([, { frame }]) => frame === this.connection?.target)?.[0];
    if (!this.connection || context === undefined) return;
    const { devtools, session } = this.connection;
    const { origin } = new URL(this.#environment.requests.toStandIn(this.url));
    const allow = (setting: "granted" | "denied") =>
      devtools.send("Browser.setPermission", { permission: { name: "notifications" }, setting, origin });
    const id = ++lastNotification;
    if (onClick) this.#notifications.set(id, onClick);
    await allow("granted");
    try {
      const expression = call(notifyInPage, this.#binding, id, notification);
      const shown = { expression, contextId: context, awaitPromise: true };
      await devtools.send("Runtime.evaluate", shown, session);
    } finally {
      await allow("denied");
    }
  }

  get #questionStyles() {
    const { backgroundColor, boxes } = this.#environment.options;
    const isDark = Number.parseInt(backgroundColor.slice(1, 3), 16) < 128;
    return `${boxStyles(boxes)} .box { color-scheme: ${isDark ? "dark" : "light"}; }`;
  }

  // --- Events from the browser -------------------------------------------------------------------------------

  loaded() {
    // Clear the history. Otherwise, "Back" would lead to the empty page, or away from the prompt on it.
    if (this.#recovering) this.#tell("Page.resetNavigationHistory");
    this.#recovering = this.#crashed;
    if (!this.#crashed) this.emit("did-finish-load");
  }

  navigated(frame: string, url: string) {
    const known = this.#environment.requests.fromStandIn(url);
    this.#frames.set(frame, known);
    if (frame !== this.connection?.target || url.startsWith(EMPTY_PAGE)) return;
    this.url = known;
    this.#crashed = false;
  }

  contextCreated(id: number, name: string, frame: string) {
    if (name === WORLD) this.#contexts.set(id, { frame, reader: new MessageReader() });
  }

  contextDestroyed(id: number) {
    this.#contexts.delete(id);
  }

  /** A new document is loading. Discards data that was meant for the old one. */
  contextsCleared() {
    this.#contexts.clear();
    if (this.#hasBridge) this.#environment.requests.withdrawAll();
    this.emit("did-navigate");
  }

  async heard(context: number, text: string) {
    const from = this.#contexts.get(context);
    const message = from?.reader.read<FromPage>(text);
    if (!from || !message) return;
    const senderUrl = this.#frames.get(from.frame) ?? "about:blank";
    if ("call" in message) {
      if (!this.#hasBridge) return;
      const { call, channel, payload } = message;
      const sender = { senderId: this.id, senderUrl };
      this.#deliver(context, await this.#environment.ipc.call(call, channel, payload, sender));
    } else if ("navigate" in message) {
      const url = this.#environment.requests.fromStandIn(message.navigate);
      if (this.mayNavigate(url, false)) this.loadURL(url);
    } else if ("open" in message) {
      // Ignore the result: the page has already opened the windows that are allowed. The handler opens other
      // links in the user's browser.
      this.mayOpen({ url: this.#environment.requests.fromStandIn(message.open), openerUrl: senderUrl });
    } else if ("chosen" in message) {
      this.#environment.menu.acts[message.chosen]?.(this);
    } else if ("edit" in message) {
      this.edit(message.edit);
    } else if ("clicked" in message) {
      this.#notifications.get(message.clicked)?.();
    } else {
      await this.#keepSize();
    }
  }

  async resize(size: Size) {
    if (!this.connection) return;
    const { devtools, target: targetId } = this.connection;
    const { windowId } = await devtools.send("Browser.getWindowForTarget", { targetId });
    devtools.tell("Browser.setWindowBounds", { windowId, bounds: size });
  }

  /** Enters the state, or leaves it if the window is already in it. */
  async changeState(state: "minimized" | "fullscreen") {
    if (!this.connection) return;
    const { devtools, target: targetId } = this.connection;
    const { windowId, bounds } = await devtools.send("Browser.getWindowForTarget", { targetId });
    const windowState = bounds.windowState === state ? "normal" : state;
    devtools.tell("Browser.setWindowBounds", { windowId, bounds: { windowState } });
  }

  async #keepSize() {
    if (!this.connection) return;
    const { devtools, target: targetId } = this.connection;
    const { options } = this.#environment;
    const { windowId, bounds } = await devtools.send("Browser.getWindowForTarget", { targetId });
    if (bounds.windowState !== "normal") return;
    const width = Math.max(bounds.width ?? 0, options.minWidth);
    const height = Math.max(bounds.height ?? 0, options.minHeight);
    devtools.tell("Browser.setWindowBounds", { windowId, bounds: { width, height } });
  }

  #deliver(contextId: number, text: string) {
    // Always send the same function, so that the page compiles it only once.
    this.#tell("Runtime.callFunctionOn", {
      functionDeclaration: `(text) => void globalThis["${this.#receiver}"](text)`,
      arguments: [{ value: text }],
      executionContextId: contextId,
      silent: true,
    });
  }

  #tell<C extends keyof Commands>(method: C, params?: Commands[C]["paramsType"][0]) {
    this.connection?.devtools.tell(method, params, this.connection.session);
  }
}
