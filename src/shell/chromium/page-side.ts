// These functions run in the page, so they can only use their arguments.
import type { MessageBox, PageBridge, PageIpc, WindowOptions } from "../contract.ts";
import type { EditCommand } from "./edit-menu.ts";
import type { PageMenu } from "./menu-bar.ts";

/**
 * A message from the page, in JSON. Byte arrays are sent before it, in pieces such as "<number>:<base64>".
 */
export type PageMessage =
  | { call: number; channel: string; payload?: unknown }
  | { navigate: string }
  | { open: string }
  | { menuAction: number }
  | { edit: EditCommand }
  | { clickedNotification: number }
  | { tooSmall: true };

/** A message from the host. */
export type HostMessage =
  | { callId: number; value?: unknown }
  | { callId: number; failure: { name: string; message: string } }
  | { event: string; payload?: unknown };

/**
 * The placeholder for a byte array in a message. It contains the array's number, its content in Base64, or
 * the URLs of its pieces.
 */
export type BytesPlaceholder = { $bytes: number | string | { length: number; pieces: string[] } };

export interface IsolatedSetup {
  /** The names of the functions that send messages to the host and receive them. */
  binding: string;
  receiver: string;
  /** The event with which `setUpPageWorld` connects to `setUpIsolatedWorld`. */
  handshake: string;
  /** The size of the pieces in which byte arrays are sent. */
  pieceBytes: number;
  /** The title and minimum size of the main window. Null for other windows. */
  window: Pick<WindowOptions, "title" | "minWidth" | "minHeight"> | null;
  menu: PageMenu[];
  /** Browser shortcuts to disable. */
  disabledShortcuts: string[];
}

/**
 * Connects a page to the host. This function runs in a separate JavaScript world, which the page's scripts
 * can't access.
 */
export function setUpIsolatedWorld(setup: IsolatedSetup) {
  type Base64Bytes = { toBase64(): string };
  type Navigation = EventTarget;
  type NavigateEvent = Event & { destination: { url: string }; downloadRequest: string | null };

  const world = globalThis as unknown as Record<string, unknown>;
  const send = world[setup.binding] as (text: string) => void;
  const sendMessage = (message: PageMessage) => send(JSON.stringify(message));
  const fromBase64 = (Uint8Array as unknown as { fromBase64(text: string): Uint8Array<ArrayBuffer> })
    .fromBase64;
  let port: MessagePort | undefined;
  let lastArrayId = 0;

  async function forwardCall(id: number, { channel, payload }: { channel: string; payload: unknown }) {
    const arrays: [number, Uint8Array][] = [];
    const text = JSON.stringify({ call: id, channel, payload }, (_key, value) => {
      if (!(value instanceof Uint8Array)) return value;
      arrays.push([++lastArrayId, value]);
      return { $bytes: lastArrayId };
    });
    for (const [arrayId, bytes] of arrays) {
      for (let offset = 0; offset < bytes.length; offset += setup.pieceBytes) {
        // Let the page do other work between the pieces.
        if (offset > 0) await new Promise((done) => setTimeout(done));
        const piece = bytes.subarray(offset, offset + setup.pieceBytes) as unknown as Base64Bytes;
        send(`${arrayId}:${piece.toBase64()}`);
      }
    }
    send(text);
  }

  /** Fills the array with the pieces from these URLs, and loads three of them at a time. */
  async function loadPieces(array: Uint8Array, urls: string[]) {
    const remainingPieces = urls.entries();
    async function loadRemaining() {
      for (const [i, url] of remainingPieces) {
        const response = await fetch(url);
        array.set(new Uint8Array(await response.arrayBuffer()), i * setup.pieceBytes);
      }
    }
    await Promise.all([loadRemaining(), loadRemaining(), loadRemaining()]);
  }

  async function receive(text: string) {
    const buffers: ArrayBuffer[] = [];
    const pendingLoads: Promise<void>[] = [];
    const message: HostMessage = JSON.parse(text, (_key, value) => {
      const content = (value as BytesPlaceholder | null)?.$bytes;
      let array: Uint8Array<ArrayBuffer>;
      if (typeof content === "string") {
        array = fromBase64(content);
      } else if (typeof content === "object") {
        array = new Uint8Array(content.length);
        pendingLoads.push(loadPieces(array, content.pieces));
      } else {
        return value;
      }
      buffers.push(array.buffer);
      return array;
    });
    await Promise.all(pendingLoads);
    port?.postMessage(message, buffers);
  }
  world[setup.receiver] = receive;

  addEventListener(
    setup.handshake,
    (event) => {
      event.stopImmediatePropagation();
      port = (event as MessageEvent).ports[0]!;
      port.addEventListener("call", (event) => {
        const { data, lastEventId } = event as MessageEvent;
        const callId = Number(lastEventId);
        forwardCall(callId, data).catch(() => {
          const failure = { name: "TypeError", message: "Only plain data can be sent to the host" };
          port?.postMessage({ callId, failure } satisfies HostMessage);
        });
      });
      port.addEventListener("open", (event) => sendMessage({ open: (event as MessageEvent).data }));
    },
    { once: true },
  );

  if (window !== top) return;

  // Let the host decide about links that leave the application, before the page asks about unsaved work.
  (world.navigation as Navigation).addEventListener("navigate", (event) => {
    const { destination, downloadRequest, cancelable } = event as NavigateEvent;
    const { origin, protocol } = new URL(destination.url);
    // Files that the page creates have the same origin, but must open in their own window.
    const isInternal = origin === location.origin && !(setup.window && protocol === "blob:");
    if (downloadRequest !== null || !cancelable || isInternal) return;
    event.preventDefault();
    sendMessage({ navigate: destination.url });
  });

  function openLinkElsewhere(event: MouseEvent) {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented || link.hasAttribute("download") || event.button > 1) return;
    const isMiddleClick = event.button === 1;
    const hasModifier = event.ctrlKey || event.metaKey || event.shiftKey;
    const hasNamedTarget = !["", "_self", "_top", "_parent"].includes(link.target);
    const isFile = link.protocol === "blob:";
    const isFileInMainWindow = isFile && setup.window !== null;
    const opensNewWindow = isMiddleClick || hasModifier || hasNamedTarget || isFileInMainWindow;
    if (!opensNewWindow) return;
    event.preventDefault();
    if (isFile) open(link.href, "_blank", "popup");
    else sendMessage({ open: link.href });
  }
  addEventListener("click", openLinkElsewhere);
  addEventListener("auxclick", openLinkElsewhere);

  // Prevent the browser from opening a dropped file in place of the page.
  for (const type of ["dragover", "drop"]) addEventListener(type, (event) => event.preventDefault());

  addEventListener("keydown", (event) => {
    // Ignore keyboard events without a key. They come from edit commands.
    if (event.defaultPrevented || !event.key) return;
    const digit = /^Digit(\d)$/.exec(event.code)?.[1];
    const combination = [
      (event.ctrlKey || event.metaKey) && "CmdOrCtrl",
      event.altKey && "Alt",
      event.shiftKey && "Shift",
      digit ?? (event.key.length === 1 ? event.key.toUpperCase() : event.key),
    ];
    const shortcut = combination.filter(Boolean).join("+");
    const menuItem = setup.menu
      .flatMap(({ items }) => items)
      .find((item) => item?.shortcut === shortcut && !item.isBrowserShortcut);
    const actionIndex = menuItem?.actionIndex ?? null;
    if (actionIndex !== null || setup.disabledShortcuts.includes(shortcut)) event.preventDefault();
    if (actionIndex !== null) sendMessage({ menuAction: actionIndex });
  });

  if (!setup.window) return;
  const { title, minWidth, minHeight } = setup.window;

  addEventListener("resize", () => {
    if (outerWidth < minWidth || outerHeight < minHeight) sendMessage({ tooSmall: true });
  });

  addEventListener("DOMContentLoaded", () => {
    const keepTitle = () => {
      if (document.title !== title) document.title = title;
    };
    keepTitle();
    const observedChanges = { childList: true, characterData: true, subtree: true };
    new MutationObserver(keepTitle).observe(document.head, observedChanges);
  });
}

/** Adds the bridge to the page's global variables, and connects it to `setUpIsolatedWorld`. */
export function setUpPageWorld(
  handshake: string,
  name: string,
  create: (ipc: PageIpc, data: never) => object,
  data: PageBridge["data"],
) {
  type PendingCall = { resolve(value: unknown): void; reject(error: Error): void };
  const { port1: port, port2 } = new MessageChannel();
  const pendingCalls = new Map<number, PendingCall>();
  const listeners = new Map<string, Set<{ callback(payload: unknown): void }>>();
  let lastCallId = 0;

  port.onmessage = ({ data: message }: MessageEvent<HostMessage>) => {
    if ("event" in message) {
      for (const listener of [...(listeners.get(message.event) ?? [])]) listener.callback(message.payload);
      return;
    }
    const call = pendingCalls.get(message.callId);
    pendingCalls.delete(message.callId);
    if ("failure" in message) {
      const { name, message: text } = message.failure;
      call?.reject(Object.assign(new Error(text), { name }));
    } else call?.resolve(message.value);
  };
  dispatchEvent(new MessageEvent(handshake, { ports: [port2] }));

  // Use an event, because it arrives immediately. A posted message would get lost if the page is closing.
  const dispatchToHost = (type: "call" | "open", data: unknown, id = 0) =>
    port2.dispatchEvent(new MessageEvent(type, { data, lastEventId: String(id) }));

  const ipc: PageIpc = {
    invoke: (channel, payload) =>
      new Promise((resolve, reject) => {
        pendingCalls.set(++lastCallId, { resolve, reject });
        dispatchToHost("call", { channel, payload }, lastCallId);
      }),
    on(channel, callback) {
      const listener = { callback };
      const channelListeners = listeners.get(channel) ?? new Set();
      listeners.set(channel, channelListeners.add(listener));
      return () => channelListeners.delete(listener);
    },
  };
  const freezeDeeply = (value: object): object => {
    for (const member of Object.values(value)) if (typeof member === "object") freezeDeeply(member);
    return Object.freeze(value);
  };
  Object.defineProperty(globalThis, name, {
    value: freezeDeeply(create(ipc, data as never)),
    enumerable: true,
  });

  // Let the host handle links to other pages. Otherwise, an empty window would flash up first.
  const open = window.open.bind(window);
  window.open = (url = "", name, features) => {
    const target = new URL(url || "about:blank", document.baseURI);
    // Open a popup by default, because it has no tabs and no address bar.
    if (["about:", "blob:"].includes(target.protocol)) return open(url, name, features || "popup");
    dispatchToHost("open", target.href);
    return null;
  };
}

/** Shows a system notification, and resolves when it has appeared. */
export function notifyInPage(
  binding: string,
  id: number,
  { title, body }: { title: string; body: string },
): Promise<void> {
  const send = (globalThis as unknown as Record<string, (text: string) => void>)[binding]!;
  const notification = new Notification(title, { body });
  notification.onclick = () => {
    notification.close();
    send(JSON.stringify({ clickedNotification: id }));
  };
  return new Promise((done) => {
    notification.onshow = notification.onerror = () => done();
  });
}

/** Shows a dialog over the page. Resolves to the index of the chosen button. */
export function showDialogInPage(
  box: Pick<MessageBox, "title" | "message" | "detail" | "buttons" | "defaultId" | "cancelId">,
  styles: string,
): Promise<number> {
  const createElement = <K extends keyof HTMLElementTagNameMap>(tag: K, text = "") => {
    const node = document.createElement(tag);
    node.textContent = text;
    return node;
  };
  const dialog = createElement("dialog");
  dialog.className = "box question";
  dialog.ariaLabel = box.title;
  const form = createElement("form");
  form.method = "dialog";
  dialog.append(createElement("h1", box.message), createElement("p", box.detail), form);
  box.buttons.forEach((label, i) => {
    const button = createElement("button", label);
    button.value = String(i);
    button.autofocus = i === box.defaultId;
    if (button.autofocus) button.className = "main";
    form.append(button);
  });
  const host = createElement("div");
  const root = host.attachShadow({ mode: "open" });
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(styles);
  root.adoptedStyleSheets = [sheet];
  root.append(dialog);
  document.documentElement.append(host);
  return new Promise((resolve) => {
    dialog.addEventListener("close", () => {
      host.remove();
      resolve(dialog.returnValue === "" ? box.cancelId : Number(dialog.returnValue));
    });
    dialog.showModal();
  });
}
