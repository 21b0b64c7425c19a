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
import { Arrivals, PIECE, type Road } from "./road.ts";

/** What a page needs of the shell around it. */
export interface Surroundings {
  requests: Requests;
  road: Road;
  options: WindowOptions;
  menu: ReadMenu;
  /** Opens the window; its page then goes to this address. */
  launch(url: string): void;
}

const WORLD = "shell";
/** Shown in place of a page whose process has ended, under the question what to do. */
const EMPTY_PAGE = "data:text/html,";
const CLOSE_AGAIN_MS = 50;

/** Shortcuts of the browser that a window of an application doesn't have. */
const BROWSER_SHORTCUTS = [
  ...["N", "T", "O", "U", "S", "J", "H", "D", "L"].map((key) => `CmdOrCtrl+${key}`),
  ...["N", "T", "O", "B", "D", "A", "M"].map((key) => `CmdOrCtrl+Shift+${key}`),
  "Shift+Escape",
];
const DEVELOPER_SHORTCUTS = [
  ...["F5", "Shift+F5", "F12"],
  ...["R", "Shift+R", "F5", "Shift+I", "Shift+J", "Shift+C"].map((key) => `CmdOrCtrl+${key}`),
];

/** Where the page is in the browser. */
interface Place {
  devtools: DevTools;
  /** The browser's name for the page and for its outermost frame. */
  target: string;
  session: string;
}

export type Size = Pick<Protocol.Browser.Bounds, "width" | "height">;

type Notification = Parameters<ShellNotifications["show"]>[0];

/** A script that calls a function of `page-side.ts`. */
const call = <Args extends unknown[]>(run: (...args: Args) => unknown, ...args: Args) =>
  `(${run})(${args.map((argument) => JSON.stringify(argument))})`;

let lastId = 0;
let lastNotification = 0;

/** One page of the browser, with the road between it and the host. */
export class Page extends Emitter<ContentsEvents> implements WebContents, MenuTarget {
  readonly id = ++lastId;
  /** The address, as the host knows it. */
  url = "about:blank";
  mayOpen: (target: { url: string; openerUrl: string }) => "allow" | "deny" = () => "deny";
  place: Place | null = null;
  #around: Surroundings;
  #hasBridge: boolean;
  #crashed = false;
  /** From the end of its process until the application has loaded again. */
  #recovering = false;
  #binding = `send${randomUUID()}`;
  #receiver = `receive${randomUUID()}`;
  #notifications = new Map<number, () => void>();
  #frames = new Map<string, string>();
  #contexts = new Map<number, { frame: string; arrivals: Arrivals }>();

  constructor(around: Surroundings, hasBridge: boolean) {
    super();
    this.#around = around;
    this.#hasBridge = hasBridge;
  }

  /** Prepares the page; no document may begin before that is done. */
  async start(place: Place): Promise<void> {
    this.place = place;
    const { options, menu } = this.#around;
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
      // A window that the page opens has its first document already.
      { source: call(keepOnly, CAPABILITIES), runImmediately: !this.#hasBridge },
    ];
    if (!options.devTools) scripts.push({ source: call(editMenu, this.#binding, styles), worldName: WORLD });
    if (this.#hasBridge) {
      const menuScript = call(menuBar, this.#binding, menu.drawn, styles);
      const given = [handshake, bridge.name].map((text) => JSON.stringify(text));
      const source = `(${pageWorld})(${given}, ${bridge.create}, ${JSON.stringify(bridge.data)})`;
      scripts.push({ source: menuScript, worldName: WORLD }, { source, worldName: "" });
    }
    const { devtools, session } = place;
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
    if (this.place) this.#tell("Page.navigate", { url: this.#around.requests.toStandIn(url) });
    else this.#around.launch(url);
  }

  reload(anew = false) {
    if (this.#crashed) this.loadURL(this.url);
    else this.#tell("Page.reload", { ignoreCache: anew });
  }

  edit(command: EditCommand) {
    this.#tell("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
  }

  openTools() {
    if (this.place) this.#tell("Target.openDevTools", { targetId: this.place.target });
  }

  send(event: string, payload: unknown) {
    const text = this.#around.road.encode({ event, payload });
    for (const [context, { frame }] of this.#contexts)
      if (frame === this.place?.target) this.#deliver(context, text);
  }

  setWindowOpenHandler(handler: typeof this.mayOpen) {
    this.mayOpen = handler;
  }

  close() {
    // The browser refuses for the moment in which one document gives way to the next.
    this.place?.devtools
      .send("Page.close", undefined, this.place.session)
      .catch(() => setTimeout(() => this.close(), CLOSE_AGAIN_MS).unref());
  }

  /** Whether the page may go there; asks the host. */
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
    if (!this.place) return box.cancelId;
    const { devtools, target, session } = this.place;
    try {
      if (this.#crashed) {
        const color = encodeURIComponent(this.#around.options.backgroundColor);
        await devtools.send("Page.navigate", { url: `${EMPTY_PAGE}<body bgcolor=${color}>` }, session);
      }
      const world = { frameId: target, worldName: "question" };
      const { executionContextId } = await devtools.send("Page.createIsolatedWorld", world, session);
      // Enter chooses the default button only where the page has the keyboard.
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
      // The window was closed, or the page reloaded, under the question.
      return box.cancelId;
    }
  }

  /** Shows a notification. Only for that moment pages of the origin may; they can't on their own. */
  async notify({ onClick, ...notification }: Notification) {
    const context = [...this.#contexts].find(([, { frame }]) => frame === this.place?.target)?.[0];
    if (!this.place || context === undefined) return;
    const { devtools, session } = this.place;
    const { origin } = new URL(this.#around.requests.toStandIn(this.url));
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
    const { backgroundColor, boxes } = this.#around.options;
    const isDark = Number.parseInt(backgroundColor.slice(1, 3), 16) < 128;
    return `${boxStyles(boxes)} .box { color-scheme: ${isDark ? "dark" : "light"}; }`;
  }

  // --- What the browser says about this page -----------------------------------------------------------------

  loaded() {
    // Back must lead neither to the empty page nor away from the question on it.
    if (this.#recovering) this.#tell("Page.resetNavigationHistory");
    this.#recovering = this.#crashed;
    if (!this.#crashed) this.emit("did-finish-load");
  }

  navigated(frame: string, url: string) {
    const known = this.#around.requests.fromStandIn(url);
    this.#frames.set(frame, known);
    if (frame !== this.place?.target || url.startsWith(EMPTY_PAGE)) return;
    this.url = known;
    this.#crashed = false;
  }

  contextCreated(id: number, name: string, frame: string) {
    if (name === WORLD) this.#contexts.set(id, { frame, arrivals: new Arrivals() });
  }

  contextDestroyed(id: number) {
    this.#contexts.delete(id);
  }

  /** A new document has begun; what was on its way to the old one never arrives. */
  contextsCleared() {
    this.#contexts.clear();
    if (this.#hasBridge) this.#around.requests.withdrawAll();
    this.emit("did-navigate");
  }

  async heard(context: number, text: string) {
    const from = this.#contexts.get(context);
    const message = from?.arrivals.take<FromPage>(text);
    if (!from || !message) return;
    const senderUrl = this.#frames.get(from.frame) ?? "about:blank";
    if ("call" in message) {
      if (!this.#hasBridge) return;
      const { call, channel, payload } = message;
      const sender = { senderId: this.id, senderUrl };
      this.#deliver(context, await this.#around.road.call(call, channel, payload, sender));
    } else if ("navigate" in message) {
      const url = this.#around.requests.fromStandIn(message.navigate);
      if (this.mayNavigate(url, false)) this.loadURL(url);
    } else if ("open" in message) {
      // Only windows that the page fills itself are ever allowed, and those it opens itself.
      this.mayOpen({ url: this.#around.requests.fromStandIn(message.open), openerUrl: senderUrl });
    } else if ("chosen" in message) {
      this.#around.menu.acts[message.chosen]?.(this);
    } else if ("edit" in message) {
      this.edit(message.edit);
    } else if ("clicked" in message) {
      this.#notifications.get(message.clicked)?.();
    } else {
      await this.#keepSize();
    }
  }

  async resize(size: Size) {
    if (!this.place) return;
    const { devtools, target: targetId } = this.place;
    const { windowId } = await devtools.send("Browser.getWindowForTarget", { targetId });
    devtools.tell("Browser.setWindowBounds", { windowId, bounds: size });
  }

  /** Into this state, or out of it. */
  async changeState(state: "minimized" | "fullscreen") {
    if (!this.place) return;
    const { devtools, target: targetId } = this.place;
    const { windowId, bounds } = await devtools.send("Browser.getWindowForTarget", { targetId });
    const windowState = bounds.windowState === state ? "normal" : state;
    devtools.tell("Browser.setWindowBounds", { windowId, bounds: { windowState } });
  }

  async #keepSize() {
    if (!this.place) return;
    const { devtools, target: targetId } = this.place;
    const { options } = this.#around;
    const { windowId, bounds } = await devtools.send("Browser.getWindowForTarget", { targetId });
    if (bounds.windowState !== "normal") return;
    const width = Math.max(bounds.width ?? 0, options.minWidth);
    const height = Math.max(bounds.height ?? 0, options.minHeight);
    devtools.tell("Browser.setWindowBounds", { windowId, bounds: { width, height } });
  }

  #deliver(contextId: number, text: string) {
    // The same function each time, which the page compiles once.
    this.#tell("Runtime.callFunctionOn", {
      functionDeclaration: `(text) => void globalThis["${this.#receiver}"](text)`,
      arguments: [{ value: text }],
      executionContextId: contextId,
      silent: true,
    });
  }

  #tell<C extends keyof Commands>(method: C, params?: Commands[C]["paramsType"][0]) {
    this.place?.devtools.tell(method, params, this.place.session);
  }
}
