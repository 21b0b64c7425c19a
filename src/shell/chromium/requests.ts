import { randomUUID } from "node:crypto";
import type { Protocol } from "devtools-protocol";
import type { SchemeHandler } from "../contract.ts";
import type { DevTools } from "./devtools.ts";

type PausedRequest = Protocol.Fetch.RequestPausedEvent;

/** Decides whether a frame may load a new document. */
type NavigationCheck = (frame: string, url: string, isRedirect: boolean) => Promise<boolean>;

/**
 * The schemes of content that the browser provides itself: files created by the page, developer tools and the
 * PDF viewer.
 */
const BROWSER_SCHEMES = [
  "blob:",
  "data:",
  "devtools:",
  "chrome:",
  "chrome-untrusted:",
  "chrome-extension:",
  "edge:",
];

const PIECE_PATH = "/~bytes/";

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
  readonly headersByOrigin = new Map<string, Record<string, string>>();
  #bytesByPath = new Map<string, Uint8Array>();

  toBrowserUrl(url: string): string {
    const { protocol, host, pathname, search, hash } = new URL(url);
    return protocol === `${this.scheme}:` ? `https://${host}.localhost${pathname}${search}${hash}` : url;
  }

  toAppUrl(url: string): string {
    const browserOrigin = /^(blob:)?https:\/\/([^/:@]+)\.localhost(?=\/|$)/;
    return url.replace(browserOrigin, (_all, blob = "", host) => `${blob}${this.scheme}://${host}`);
  }

  isOwnUrl(url: string): boolean {
    return url.startsWith(`${this.scheme}:`) || this.headersByOrigin.has(new URL(url).origin);
  }

  /** Returns a URL from which the page can load these bytes once. */
  createBytesUrl(bytes: Uint8Array): string {
    const path = PIECE_PATH + randomUUID();
    this.#bytesByPath.set(path, bytes);
    return path;
  }

  discardBytes() {
    this.#bytesByPath.clear();
  }

  /** Handles all of the browser's requests, and asks `isNavigationAllowed` about new documents. */
  attach(devtools: DevTools, isNavigationAllowed: NavigationCheck) {
    devtools.on("Fetch.requestPaused", (paused) =>
      this.#handleRequest(devtools, paused, isNavigationAllowed),
    );
    devtools.sendAndForget("Fetch.enable", { patterns: [{ urlPattern: "*" }] });
  }

  async #handleRequest(
    devtools: DevTools,
    { requestId, request, resourceType, frameId, redirectedRequestId, ...serverResponse }: PausedRequest,
    isNavigationAllowed: NavigationCheck,
  ) {
    const { origin, protocol, host, pathname } = new URL(request.url);
    const headers = this.headersByOrigin.get(origin);
    if (serverResponse.responseStatusCode !== undefined) {
      const otherHeaders = (serverResponse.responseHeaders ?? []).filter(
        ({ name }) => !hasHeader(headers, name),
      );
      await devtools.send("Fetch.continueResponse", {
        requestId,
        responseCode: serverResponse.responseStatusCode,
        responseHeaders: [...otherHeaders, ...toHeaderList(Object.entries(headers ?? {}))],
      });
      return;
    }

    const piece = this.#bytesByPath.get(pathname);
    if (piece) {
      this.#bytesByPath.delete(pathname);
      return devtools.fulfill({ requestId, responseCode: 200 }, piece);
    }

    const url = this.toAppUrl(request.url);
    const isDocument = resourceType === "Document";
    if (isDocument && !(await isNavigationAllowed(frameId, url, redirectedRequestId !== undefined))) {
      // Abort the request, so that the window keeps showing the current page.
      return devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    }
    if (url !== request.url) {
      const response = await this.schemeHandler(url, isDocument).catch(
        () => new Response(null, { status: 500 }),
      );
      const responseHead = { responseCode: response.status, responseHeaders: toHeaderList(response.headers) };
      return devtools.fulfill({ requestId, ...responseHead }, await response.bytes());
    }
    if (headers) return devtools.send("Fetch.continueRequest", { requestId, interceptResponse: true });
    const isAllowedImage =
      resourceType === "Image" && protocol === "https:" && this.imageHosts.includes(host);
    if (isAllowedImage || BROWSER_SCHEMES.includes(protocol)) {
      return devtools.send("Fetch.continueRequest", { requestId });
    }
    return devtools.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
  }
}

const hasHeader = (headers: Record<string, string> | undefined, name: string) =>
  Object.keys(headers ?? {}).some((key) => key.toLowerCase() === name.toLowerCase());

const toHeaderList = (headers: Iterable<[string, string]>) =>
  [...headers].map(([name, value]) => ({ name, value }));
