import { randomUUID } from "node:crypto";
import type { Protocol } from "devtools-protocol";
import type { SchemeHandler } from "../contract.ts";
import type { DevTools } from "./devtools.ts";

type Paused = Protocol.Fetch.RequestPausedEvent;

/** Decides whether a frame may load a new document. */
type MayNavigate = (frame: string, url: string, redirected: boolean) => Promise<boolean>;

/**
 * The schemes of content that the browser provides itself: files created by the page, developer tools and the
 * PDF viewer.
 */
const INNER = ["blob:", "data:", "devtools:", "chrome:", "chrome-untrusted:", "chrome-extension:", "edge:"];

const PIECES = "/~bytes/";

/**
 * Handles all of the browser's requests. The browser doesn't support the application's own scheme, so
 * `app://zanquill` becomes `https://zanquill.localhost` there. Requests to this address never reach the
 * network.
 */
export class Requests {
  scheme = "";
  schemeHandler: SchemeHandler = async () => new Response(null, { status: 404 });
  imageHosts: readonly string[] = [];
  /** Other origins that pages may load from, with the headers to add to their responses. */
  readonly origins = new Map<string, Record<string, string>>();
  #pieces = new Map<string, Uint8Array>();

  toStandIn(url: string): string {
    const { protocol, host, pathname, search, hash } = new URL(url);
    return protocol === `${this.scheme}:` ? `https://${host}.localhost${pathname}${search}${hash}` : url;
  }

  fromStandIn(url: string): string {
    const own = /^(blob:)?https:\/\/([^/:@]+)\.localhost(?=\/|$)/;
    return url.replace(own, (_all, blob = "", host) => `${blob}${this.scheme}://${host}`);
  }

  isOwn(url: string): boolean {
    return url.startsWith(`${this.scheme}:`) || this.origins.has(new URL(url).origin);
  }

  /** Returns a URL from which the page can load these bytes once. */
  offer(bytes: Uint8Array): string {
    const address = PIECES + randomUUID();
    this.#pieces.set(address, bytes);
    return address;
  }

  withdrawAll() {
    this.#pieces.clear();
  }

  /** Handles all of the browser's requests, and asks `mayNavigate` about new documents. */
  attach(devtools: DevTools, mayNavigate: MayNavigate) {
    devtools.on("Fetch.requestPaused", (paused) => this.#answer(devtools, paused, mayNavigate));
    devtools.tell("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
  }

  async #answer(
    devtools: DevTools,
    { requestId, request, resourceType, frameId, redirectedRequestId, ...answer }: Paused,
    mayNavigate: MayNavigate,
  ) {
    const { origin, protocol, host, pathname } = new URL(request.url);
    const headers = this.origins.get(origin);
    if (answer.responseStatusCode !== undefined) {
      const kept = (answer.responseHeaders ?? []).filter(({ name }) => !hasHeader(headers, name));
      await devtools.send("Fetch.continueResponse", {
        requestId,
        responseCode: answer.responseStatusCode,
        responseHeaders: [...kept, ...headerList(Object.entries(headers ?? {}))],
      });
      return;
    }

    const piece = this.#pieces.get(pathname);
    if (piece) {
      this.#pieces.delete(pathname);
      return devtools.fulfill({ requestId, responseCode: 200 }, piece);
    }

    const url = this.fromStandIn(request.url);
    const isDocument = resourceType === "Document";
    if (isDocument && !(await mayNavigate(frameId, url, redirectedRequestId !== undefined))) {
      // Abort the request, so that the window keeps showing the current page.
      return devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    }
    if (url !== request.url) {
      const response = await this.schemeHandler(url, isDocument).catch(
        () => new Response(null, { status: 500 }),
      );
      const answer = { responseCode: response.status, responseHeaders: headerList(response.headers) };
      return devtools.fulfill({ requestId, ...answer }, await response.bytes());
    }
    if (headers) return devtools.send("Fetch.continueRequest", { requestId, interceptResponse: true });
    const picture = resourceType === "Image" && protocol === "https:" && this.imageHosts.includes(host);
    if (picture || INNER.includes(protocol)) {
      return devtools.send("Fetch.continueRequest", { requestId });
    }
    return devtools.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
  }
}

const hasHeader = (headers: Record<string, string> | undefined, name: string) =>
  Object.keys(headers ?? {}).some((own) => own.toLowerCase() === name.toLowerCase());

const headerList = (headers: Iterable<[string, string]>) =>
  [...headers].map(([name, value]) => ({ name, value }));
