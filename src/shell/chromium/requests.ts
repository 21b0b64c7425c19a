import { randomUUID } from "node:crypto";
import type { Protocol } from "devtools-protocol";
import type { SchemeHandler } from "../contract.ts";
import type { DevTools } from "./devtools.ts";

type Paused = Protocol.Fetch.RequestPausedEvent;

/** Decides about a request that would replace the document of a frame. */
type MayNavigate = (frame: string, url: string, redirected: boolean) => Promise<boolean>;

/** What the browser has within itself: documents of the page, developer tools, the viewer of PDF files. */
const INNER = ["blob:", "data:", "devtools:", "chrome:", "chrome-untrusted:", "chrome-extension:", "edge:"];

const PIECES = "/~bytes/";

/**
 * The browser knows no private scheme. `app://zanquill` therefore lives at `https://zanquill.localhost`, a
 * secure address that never reaches the network: it is answered here, and translated both ways.
 */
export class Requests {
  scheme = "";
  schemeHandler: SchemeHandler = async () => new Response(null, { status: 404 });
  imageHosts: readonly string[] = [];
  /** Origins that pages may load from, with the headers of their answers. */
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

  /** An address, good for one request, under which a page of the app finds these bytes. */
  offer(bytes: Uint8Array): string {
    const address = PIECES + randomUUID();
    this.#pieces.set(address, bytes);
    return address;
  }

  withdrawAll() {
    this.#pieces.clear();
  }

  /** Answers every request of the browser; `mayNavigate` is asked about documents. */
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
      return devtools.fulfil({ requestId, responseCode: 200 }, piece);
    }

    const url = this.fromStandIn(request.url);
    const isDocument = resourceType === "Document";
    if (isDocument && !(await mayNavigate(frameId, url, redirectedRequestId !== undefined))) {
      // The page stays where it is.
      return devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    }
    if (url !== request.url) {
      const response = await this.schemeHandler(url, isDocument).catch(
        () => new Response(null, { status: 500 }),
      );
      const answer = { responseCode: response.status, responseHeaders: headerList(response.headers) };
      return devtools.fulfil({ requestId, ...answer }, await response.bytes());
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
