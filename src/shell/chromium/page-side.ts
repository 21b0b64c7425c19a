// These functions run in the page, so they can only use their arguments.
import type { MessageBox, PageBridge, PageIpc, WindowOptions } from "../contract.ts";
import type { EditCommand } from "./edit-menu.ts";
import type { DrawnMenu } from "./menu-bar.ts";

/**
 * A message from the page, in JSON. Byte arrays are sent before it, in pieces such as "<number>:<base64>".
 */
export type FromPage =
  | { call: number; channel: string; payload?: unknown }
  | { navigate: string }
  | { open: string }
  | { chosen: number }
  | { edit: EditCommand }
  | { clicked: number }
  | { tooSmall: true };

/** A message from the host. */
export type ToPage =
  | { answer: number; value?: unknown }
  | { answer: number; failure: { name: string; message: string } }
  | { event: string; payload?: unknown };

/**
 * The placeholder for a byte array in a message. It contains the array's number, its content in Base64, or
 * the URLs of its pieces.
 */
export type BytesMark = { $bytes: number | string | { length: number; pieces: string[] } };

export interface IsolatedSetup {
  /** The names of the functions that send messages to the host and receive them. */
  binding: string;
  receiver: string;
  /** The event with which `pageWorld` connects to `isolatedWorld`. */
  handshake: string;
  /** The size of the pieces in which byte arrays are sent. */
  piece: number;
  /** The title and minimum size of the main window. Null for other windows. */
  window: Pick<WindowOptions, "title" | "minWidth" | "minHeight"> | null;
  menu: DrawnMenu[];
  /** Browser shortcuts to disable. */
  swallowed: string[];
}

/**
 * Connects a page to the host. This function runs in a separate JavaScript world, which the page's scripts
 * can't access.
 */
export function isolatedWorld(setup: IsolatedSetup) {
  type Codec = { toBase64(): string };
  type Navigation = EventTarget;
  type NavigateEvent = Event & { destination: { url: string }; downloadRequest: string | null };

  const world = globalThis as unknown as Record<string, unknown>;
  const send = world[setup.binding] as (text: string) => void;
  const tell = (message: FromPage) => send(JSON.stringify(message));
  const fromBase64 = (Uint8Array as unknown as { fromBase64(text: string): Uint8Array<ArrayBuffer> })
    .fromBase64;
  let port: MessagePort | undefined;
  let lastArray = 0;

  async function call(id: number, { channel, payload }: { channel: string; payload: unknown }) {
    const arrays: [number, Uint8Array][] = [];
    const text = JSON.stringify({ call: id, channel, payload }, (_key, value) => {
      if (!(value instanceof Uint8Array)) return value;
      arrays.push([++lastArray, value]);
      return { $bytes: lastArray };
    });
    for (const [array, bytes] of arrays) {
      for (let at = 0; at < bytes.length; at += setup.piece) {
        // Let the page do other work between the pieces.
        if (at > 0) await new Promise((done) => setTimeout(done));
        const piece = bytes.subarray(at, at + setup.piece) as unknown as Codec;
        send(`${array}:${piece.toBase64()}`);
      }
    }
    send(text);
  }

  async function receive(text: string) {
    const buffers: ArrayBuffer[] = [];
    const loading: Promise<unknown>[] = [];
    async function load(target: Uint8Array, pieces: string[], at: number) {
      for (let i = at; i < pieces.length; i += 3) {
        const answer = await fetch(pieces[i]!);
        target.set(new Uint8Array(await answer.arrayBuffer()), i * setup.piece);
      }
    }
    const message: ToPage = JSON.parse(text, (_key, value) => {
      const bytes = (value as BytesMark | null)?.$bytes;
      if (typeof bytes !== "string" && typeof bytes !== "object") return value;
      const array = typeof bytes === "string" ? fromBase64(bytes) : new Uint8Array(bytes.length);
      if (typeof bytes === "object") for (const at of [0, 1, 2]) loading.push(load(array, bytes.pieces, at));
      buffers.push(array.buffer);
      return array;
    });
    await Promise.all(loading);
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
        const answer = Number(lastEventId);
        call(answer, data).catch(() => {
          const failure = { name: "TypeError", message: "Only plain data can be sent to the host" };
          port?.postMessage({ answer, failure } satisfies ToPage);
        });
      });
      port.addEventListener("open", (event) => tell({ open: (event as MessageEvent).data }));
    },
    { once: true },
  );

  if (window !== top) return;

  // Let the host decide about links that leave the application, before the page asks about unsaved work.
  (world.navigation as Navigation).addEventListener("navigate", (event) => {
    const { destination, downloadRequest, cancelable } = event as NavigateEvent;
    const { origin, protocol } = new URL(destination.url);
    // Files that the page creates have the same origin, but must open in their own window.
    const stays = origin === location.origin && !(setup.window && protocol === "blob:");
    if (downloadRequest !== null || !cancelable || stays) return;
    event.preventDefault();
    tell({ navigate: destination.url });
  });

  function openElsewhere(event: MouseEvent) {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented || link.hasAttribute("download")) return;
    const modified = event.ctrlKey || event.metaKey || event.shiftKey || event.button === 1;
    const named = !["", "_self", "_top", "_parent"].includes(link.target);
    const isFile = link.protocol === "blob:";
    if (event.button > 1 || !(modified || named || (isFile && setup.window))) return;
    event.preventDefault();
    if (isFile) open(link.href, "_blank", "popup");
    else tell({ open: link.href });
  }
  addEventListener("click", openElsewhere);
  addEventListener("auxclick", openElsewhere);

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
    const own = setup.menu.flatMap(({ items }) => items).filter((item) => item && !item.isBrowsers);
    const chosen = own.find((item) => item?.keys === shortcut)?.entry;
    if (chosen != null || setup.swallowed.includes(shortcut)) event.preventDefault();
    if (chosen != null) tell({ chosen });
  });

  if (!setup.window) return;
  const { title, minWidth, minHeight } = setup.window;

  addEventListener("resize", () => {
    if (outerWidth < minWidth || outerHeight < minHeight) tell({ tooSmall: true });
  });

  addEventListener("DOMContentLoaded", () => {
    const keepTitle = () => {
      if (document.title !== title) document.title = title;
    };
    keepTitle();
    const changes = { childList: true, characterData: true, subtree: true };
    new MutationObserver(keepTitle).observe(document.head, changes);
  });
}

/** Adds the bridge to the page's global variables, and connects it to `isolatedWorld`. */
export function pageWorld(
  handshake: string,
  name: string,
  create: (ipc: PageIpc, data: never) => object,
  data: PageBridge["data"],
) {
  type Call = { resolve(value: unknown): void; reject(error: Error): void };
  const { port1: port, port2 } = new MessageChannel();
  const calls = new Map<number, Call>();
  const listeners = new Map<string, Set<{ hear(payload: unknown): void }>>();
  let lastCall = 0;

  port.onmessage = ({ data: message }: MessageEvent<ToPage>) => {
    if ("event" in message) {
      for (const listener of [...(listeners.get(message.event) ?? [])]) listener.hear(message.payload);
      return;
    }
    const call = calls.get(message.answer);
    calls.delete(message.answer);
    if ("failure" in message) {
      const { name, message: text } = message.failure;
      call?.reject(Object.assign(new Error(text), { name }));
    } else call?.resolve(message.value);
  };
  dispatchEvent(new MessageEvent(handshake, { ports: [port2] }));

  // Use an event, because it arrives immediately. A posted message would get lost if the page is closing.
  const tell = (type: "call" | "open", data: unknown, id = 0) =>
    port2.dispatchEvent(new MessageEvent(type, { data, lastEventId: String(id) }));

  const ipc: PageIpc = {
    invoke: (channel, payload) =>
      new Promise((resolve, reject) => {
        calls.set(++lastCall, { resolve, reject });
        tell("call", { channel, payload }, lastCall);
      }),
    on(channel, hear) {
      const listener = { hear };
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(listener));
      return () => all.delete(listener);
    },
  };
  const freeze = (value: object): object => {
    for (const member of Object.values(value)) if (typeof member === "object") freeze(member);
    return Object.freeze(value);
  };
  Object.defineProperty(globalThis, name, { value: freeze(create(ipc, data as never)), enumerable: true });

  // Let the host handle links to other pages. Otherwise, an empty window would flash up first.
  const open = window.open.bind(window);
  window.open = (url = "", name, features) => {
    const target = new URL(url || "about:blank", document.baseURI);
    // Open a popup by default, because it has no tabs and no address bar.
    if (["about:", "blob:"].includes(target.protocol)) return open(url, name, features || "popup");
    tell("open", target.href);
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
    send(JSON.stringify({ clicked: id }));
  };
  return new Promise((done) => {
    notification.onshow = notification.onerror = () => done();
  });
}

/** Shows a dialog over the page. Resolves to the index of the chosen button. */
export function askInPage(
  box: Pick<MessageBox, "title" | "message" | "detail" | "buttons" | "defaultId" | "cancelId">,
  styles: string,
): Promise<number> {
  const element = <K extends keyof HTMLElementTagNameMap>(tag: K, text = "") => {
    const made = document.createElement(tag);
    made.textContent = text;
    return made;
  };
  const dialog = element("dialog");
  dialog.className = "box question";
  dialog.ariaLabel = box.title;
  const row = element("form");
  row.method = "dialog";
  dialog.append(element("h1", box.message), element("p", box.detail), row);
  box.buttons.forEach((label, i) => {
    const button = element("button", label);
    button.value = String(i);
    button.autofocus = i === box.defaultId;
    if (button.autofocus) button.className = "main";
    row.append(button);
  });
  const host = element("div");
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
