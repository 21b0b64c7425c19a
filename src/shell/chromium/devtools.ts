import type { Readable, Writable } from "node:stream";
import type { Protocol } from "devtools-protocol";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping";

export type Commands = ProtocolMapping.Commands;
export type Events = ProtocolMapping.Events;

type Params<C extends keyof Commands> = Commands[C]["paramsType"];
type Listener<E extends keyof Events> = (params: Events[E][0], sessionId: string | undefined) => unknown;

/** The browser returned an error, or closed before it responded. */
class DevToolsError extends Error {
  override name = "DevToolsError";
}

/**
 * The number of bytes to encode at once. It is a multiple of three, so that the Base64 strings can be joined.
 * It is small, because strings above 128 KiB are much slower to allocate.
 */
const BASE64_STEP = 72 * 1024;

/**
 * Runs an event listener. Pages can trigger many of these events, so an error must not end the application.
 */
async function runListener(event: string, listener: () => unknown) {
  try {
    await listener();
  } catch (error) {
    // Log only the name, because the message can contain data from the page.
    if (!(error instanceof DevToolsError))
      console.warn(`${event} failed: ${error instanceof Error && error.name}`);
  }
}

/** Controls the browser with its DevTools protocol: JSON messages that end with a NUL character. */
export class DevTools {
  #out: Writable;
  #lastId = 0;
  #pendingCalls = new Map<number, { resolve: (result: never) => void; reject: (error: Error) => void }>();
  #listeners = new Map<string, ((params: never, sessionId: string | undefined) => unknown)[]>();
  #unfinishedMessage: Buffer[] = [];

  constructor(input: Readable, output: Writable) {
    this.#out = output;
    output.on("error", () => {});
    input.on("error", () => {});
    input.on("data", (data: Buffer) => this.#read(data));
    input.on("close", () => {
      for (const { reject } of this.#pendingCalls.values()) reject(new DevToolsError("The browser has gone"));
      this.#pendingCalls.clear();
    });
  }

  send<C extends keyof Commands>(
    method: C,
    params?: Params<C>[0],
    sessionId?: string,
  ): Promise<Commands[C]["returnType"]> {
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#pendingCalls.set(id, { resolve, reject });
      this.#out.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** Sends a command and ignores the result, because the target may already be gone. */
  sendAndForget<C extends keyof Commands>(method: C, params?: Params<C>[0], sessionId?: string) {
    this.send(method, params, sessionId).catch(() => {});
  }

  /** Responds to a paused request. */
  fulfill(response: Omit<Protocol.Fetch.FulfillRequestRequest, "body">, body: Uint8Array) {
    const id = ++this.#lastId;
    const params = { ...response, body: "" };
    const text = JSON.stringify({ id, method: "Fetch.fulfillRequest", params });
    const closingBrackets = '"}}';
    const bytes = Buffer.from(body.buffer, body.byteOffset, body.length);
    this.#out.cork();
    this.#out.write(text.slice(0, -closingBrackets.length));
    for (let offset = 0; offset < bytes.length; offset += BASE64_STEP) {
      this.#out.write(bytes.toString("base64", offset, offset + BASE64_STEP), "latin1");
    }
    this.#out.write(`${closingBrackets}\0`);
    this.#out.uncork();
  }

  on<E extends keyof Events>(event: E, listener: Listener<E>) {
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener]);
  }

  #read(data: Buffer) {
    let rest = data;
    for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
      const text = Buffer.concat([...this.#unfinishedMessage, rest.subarray(0, end)]).toString();
      this.#unfinishedMessage = [];
      rest = rest.subarray(end + 1);
      this.#handleMessage(JSON.parse(text));
    }
    if (rest.length > 0) this.#unfinishedMessage.push(rest);
  }

  #handleMessage(message: {
    id?: number;
    result: never;
    error?: { message: string };
    method: string;
    params: never;
    sessionId?: string;
  }) {
    const { id, result, error, method, params, sessionId } = message;
    if (id === undefined) {
      for (const listener of this.#listeners.get(method) ?? []) {
        runListener(method, () => listener(params, sessionId));
      }
      return;
    }
    const call = this.#pendingCalls.get(id);
    this.#pendingCalls.delete(id);
    if (error) call?.reject(new DevToolsError(error.message));
    else call?.resolve(result);
  }
}
