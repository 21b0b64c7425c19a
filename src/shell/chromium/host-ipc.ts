import type { IpcCall, ShellIpc } from "../contract.ts";
import type { BytesPlaceholder, HostMessage } from "./page-side.ts";
import type { Requests } from "./requests.ts";

/** Larger byte arrays are sent in pieces of this size. */
export const PIECE_BYTES = 256 * 1024;

/** Byte arrays up to this size are part of the message. */
const MAX_INLINE_BYTES = 64 * 1024;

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

  async handleCall(id: number, channel: string, payload: unknown, sender: IpcCall): Promise<string> {
    let response: HostMessage;
    try {
      const handler = this.#handlers.get(channel);
      if (!handler) throw new Error(`No handler for "${channel}"`);
      response = { callId: id, value: await handler(sender, payload) };
    } catch (error) {
      const { name, message } = error instanceof Error ? error : new Error(String(error));
      response = { callId: id, failure: { name, message } };
    }
    return this.encode(response);
  }

  encode(message: HostMessage): string {
    const toPlaceholder = (bytes: Uint8Array): BytesPlaceholder => {
      if (bytes.length <= MAX_INLINE_BYTES) return { $bytes: Buffer.from(bytes).toString("base64") };
      const count = Math.ceil(bytes.length / PIECE_BYTES);
      const pieces = Array.from({ length: count }, (_, i) =>
        this.#requests.createBytesUrl(bytes.subarray(i * PIECE_BYTES, (i + 1) * PIECE_BYTES)),
      );
      return { $bytes: { length: bytes.length, pieces } };
    };
    // Check the original value, because a Buffer's `toJSON` has already converted `value` to a plain object.
    return JSON.stringify(message, function (this: Record<string, unknown>, key, value) {
      const original = this[key];
      return original instanceof Uint8Array ? toPlaceholder(original) : value;
    });
  }
}

/** Puts together messages whose byte arrays arrive in pieces. */
export class MessageReader {
  #piecesByArrayId = new Map<number, Buffer[]>();

  /** Returns the complete message, or null for a piece of a byte array. */
  read<T>(text: string): T | null {
    const isPiece = !text.startsWith("{");
    if (isPiece) {
      const colonIndex = text.indexOf(":");
      const arrayId = Number(text.slice(0, colonIndex));
      const pieces = this.#piecesByArrayId.get(arrayId) ?? [];
      this.#piecesByArrayId.set(arrayId, pieces);
      pieces.push(Buffer.from(text.slice(colonIndex + 1), "base64"));
      return null;
    }
    return JSON.parse(text, (_key, value) => {
      const arrayId = value?.$bytes;
      if (typeof arrayId !== "number") return value;
      const pieces = this.#piecesByArrayId.get(arrayId) ?? [];
      this.#piecesByArrayId.delete(arrayId);
      return new Uint8Array(Buffer.concat(pieces));
    });
  }
}
