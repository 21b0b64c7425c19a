import type { IpcCall, ShellIpc } from "../contract.ts";
import type { BytesMark, ToPage } from "./page-side.ts";
import type { Requests } from "./requests.ts";

/** Larger byte arrays are sent in pieces of this size. */
export const PIECE = 256 * 1024;

/** Byte arrays up to this size are part of the message. */
const INLINE = 64 * 1024;

/** Handles the page's calls, and encodes messages to the page. */
export class HostIpc implements ShellIpc {
  #requests: Requests;
  #handlers = new Map<string, (call: IpcCall, payload: unknown) => unknown>();

  constructor(requests: Requests) {
    this.#requests = requests;
  }

  handle(channel: string, handler: (call: IpcCall, payload: unknown) => unknown) {
    this.#handlers.set(channel, handler);
  }

  async call(id: number, channel: string, payload: unknown, sender: IpcCall): Promise<string> {
    let answer: ToPage;
    try {
      const handler = this.#handlers.get(channel);
      if (!handler) throw new Error(`No handler for "${channel}"`);
      answer = { answer: id, value: await handler(sender, payload) };
    } catch (error) {
      const { name, message } = error instanceof Error ? error : new Error(String(error));
      answer = { answer: id, failure: { name, message } };
    }
    return this.encode(answer);
  }

  encode(message: ToPage): string {
    const mark = (bytes: Uint8Array): BytesMark => {
      if (bytes.length <= INLINE) return { $bytes: Buffer.from(bytes).toString("base64") };
      const count = Math.ceil(bytes.length / PIECE);
      const pieces = Array.from({ length: count }, (_, i) =>
        this.#requests.offer(bytes.subarray(i * PIECE, (i + 1) * PIECE)),
      );
      return { $bytes: { length: bytes.length, pieces } };
    };
    // Check the original value, because a Buffer's `toJSON` has already converted `value` to a plain object.
    return JSON.stringify(message, function (this: Record<string, unknown>, key, value) {
      const original = this[key];
      return original instanceof Uint8Array ? mark(original) : value;
    });
  }
}

/** Puts together messages whose byte arrays arrive in pieces. */
export class MessageReader {
  #arrays = new Map<number, Buffer[]>();

  /** Returns the complete message, or null for a piece of a byte array. */
  read<T>(text: string): T | null {
    const colon = text.startsWith("{") ? -1 : text.indexOf(":");
    if (colon >= 0) {
      const array = Number(text.slice(0, colon));
      const pieces = this.#arrays.get(array) ?? [];
      this.#arrays.set(array, pieces);
      pieces.push(Buffer.from(text.slice(colon + 1), "base64"));
      return null;
    }
    return JSON.parse(text, (_key, value) => {
      const array = value?.$bytes;
      if (typeof array !== "number") return value;
      const pieces = this.#arrays.get(array) ?? [];
      this.#arrays.delete(array);
      return new Uint8Array(Buffer.concat(pieces));
    });
  }
}
