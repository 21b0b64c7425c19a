import { randomUUID } from "node:crypto";
import type { Protocol } from "devtools-protocol";
import type { SchemeHandler } from "../contract.ts";
import type { DevTools } from "./devtools.ts";

type PausedRequest = Protocol.Fetch.RequestPausedEvent;

/** Decides whether a frame may load a new document. */
type NavigationCheck = (frame: string, url: string, options: { isRedirect: boolean }) => Promise<boolean>;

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

const BYTES_PATH = "/~bytes/";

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
    const path = BYTES_PATH + randomUUID();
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
    paused: PausedRequest,
    isNavigationAllowed: NavigationCheck,
  ): Promise<unknown> {
    // If there is a status, the server has already responded.
    if (paused.responseStatusCode !== undefined) return this.#continueResponse(devtools, paused);

    const { requestId, request, resourceType, frameId, redirectedRequestId } = paused;
    const { origin, protocol, pathname } = new URL(request.url);
    const bytes = this.#bytesByPath.get(pathname);
    if (bytes) {
      this.#bytesByPath.delete(pathname);
      return devtools.fulfill({ requestId, responseCode: 200 }, bytes);
    }

    const url = this.toAppUrl(request.url);
    const isRedirect = redirectedRequestId !== undefined;
    if (resourceType === "Document" && !(await isNavigationAllowed(frameId, url, { isRedirect }))) {
      // Abort the request, so that the window keeps showing the current page.
      return devtools.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    }
    if (url !== request.url) return this.#serveAppUrl(devtools, paused);
    if (this.headersByOrigin.has(origin)) {
      return devtools.send("Fetch.continueRequest", { requestId, interceptResponse: true });
    }
    if (BROWSER_SCHEMES.includes(protocol) || this.#isAllowedImage(paused)) {
      return devtools.send("Fetch.continueRequest", { requestId });
    }
    return devtools.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
  }

  /** Passes the server's response on to the page, with the headers for its origin. */
  #continueResponse(
    devtools: DevTools,
    { requestId, request, responseStatusCode, responseHeaders = [] }: PausedRequest,
  ) {
    const headers = this.headersByOrigin.get(new URL(request.url).origin) ?? {};
    const replacedNames = Object.keys(headers).map((name) => name.toLowerCase());
    const otherHeaders = responseHeaders.filter(({ name }) => !replacedNames.includes(name.toLowerCase()));
    return devtools.send("Fetch.continueResponse", {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: [...otherHeaders, ...toHeaderList(Object.entries(headers))],
    });
  }

  /** Responds to a request for the application's own scheme. */
  async #serveAppUrl(devtools: DevTools, { requestId, request, resourceType }: PausedRequest) {
    const url = this.toAppUrl(request.url);
    const response = await this.schemeHandler(url, resourceType === "Document").catch(
      () => new Response(null, { status: 500 }),
    );
    const body = await response.bytes();
    const responseHeaders = toHeaderList(response.headers);
    devtools.fulfill({ requestId, responseCode: response.status, responseHeaders }, body);
  }

  #isAllowedImage({ request, resourceType }: PausedRequest): boolean {
    const { protocol, host } = new URL(request.url);
    return resourceType === "Image" && protocol === "https:" && this.imageHosts.includes(host);
  }
}

const toHeaderList = (headers: Iterable<[string, string]>) =>
  [...headers].map(([name, value]) => ({ name, value }));
