/*
 * Decides which addresses a page may load, which go to another program, and which links become
 * in-app routes. `hardenContents` applies `classifyNavigation` to navigation, redirects and new
 * windows. A link from the command line goes from `deepLinkFromArgv` to `parseDeepLink`, and its
 * `open` form on to `parseAppRoute`. The parsers return null for input that they refuse.
 */
import { isNavPath } from "#shared/app-routes.ts";
import type { NavigateMessage } from "#shared/ipc.ts";
import type { WebContents } from "#shell/contract.ts";
import { APP_ORIGIN } from "./protocol.ts";

/** Unlike `URL.origin`, this also works for the application's own scheme. */
export function originOf(address: string): string | null {
  // `URL.parse` returns null instead of throwing. Addresses without a host, such as `about:blank`
  // or `data:`, give null too.
  const url = URL.parse(address);
  return url?.host ? `${url.protocol}//${url.host}` : null;
}

const ONE_MAIL_ADDRESS = /^[^@\s]+@[^@\s]+$/;

/** Whether the address is safe to open in another program. */
export function isSafeExternalUrl(address: string): boolean {
  const url = URL.parse(address);
  if (url?.protocol === "https:") return url.host !== "" && !url.username && !url.password;
  if (url?.protocol !== "mailto:") return false;
  try {
    // Decoding comes first, so that `%40` counts as a second "@" and fails the pattern.
    return ONE_MAIL_ADDRESS.test(decodeURIComponent(url.pathname));
  } catch {
    return false;
  }
}

export function classifyNavigation(address: string, appOrigin: string): "allow" | "external" | "deny" {
  if (originOf(address) === appOrigin) return "allow";
  return isSafeExternalUrl(address) ? "external" : "deny";
}

/**
 * Prevents a page and its windows from navigating outside the application. Safe links open in the browser.
 */
export function hardenContents(
  contents: WebContents,
  devOrigin: string | null,
  openExternal: (url: string) => void,
) {
  const handleNavigation = (event: { preventDefault(): void }, url: string) => {
    const isOnDevServer = devOrigin !== null && originOf(url) === devOrigin;
    const verdict = classifyNavigation(url, APP_ORIGIN);
    if (isOnDevServer || verdict === "allow") return;
    event.preventDefault();
    if (verdict === "external") openExternal(url);
  };
  contents.on("will-navigate", handleNavigation);
  // A server's redirect doesn't raise `will-navigate`, so it needs its own listener.
  contents.on("will-redirect", handleNavigation);
  contents.on("will-attach-webview", (event) => event.preventDefault());
  contents.setWindowOpenHandler(({ url, openerUrl }) => {
    const openerOrigin = originOf(openerUrl);
    // Without the null check, an opener without an origin would equal a missing development
    // server.
    const isFromApp = openerOrigin === APP_ORIGIN || (openerOrigin !== null && openerOrigin === devOrigin);
    // Allow blank and blob windows. The page opens them to print or to show documents.
    if (isFromApp && (url === "about:blank" || url.startsWith(`blob:${openerOrigin}/`))) return "allow";
    // The window is denied either way, but an external link still opens outside the application.
    if (classifyNavigation(url, APP_ORIGIN) === "external") openExternal(url);
    return "deny";
  });
}

/**
 * Base for parsing relative routes. A route that changes the origin, such as `/\a.example`, is
 * refused.
 */
const DUMMY_ORIGIN = "https://app.invalid";
const QUERY_KEY = /^[a-z_]{1,32}$/;
const QUERY_VALUE = /^[\w.-]{1,64}$/;
const LINK_CODE = /^[\w-]{16,128}$/;
const PROVIDERS = ["amazon_spapi", "google_sheets"];

/** Parses an in-app route with its query, for example "/leads?stage=new". Returns null if it is invalid. */
export function parseAppRoute(route: unknown): NavigateMessage | null {
  if (typeof route !== "string" || route.length > 300 || !/^\/(?!\/)/.test(route)) return null;
  const url = URL.parse(route, DUMMY_ORIGIN);
  if (url?.origin !== DUMMY_ORIGIN || url.hash || !isNavPath(url.pathname)) return null;
  // Repeated keys count separately towards the limit of four, although `Object.fromEntries` keeps
  // just the last value.
  const pairs = [...url.searchParams];
  const isValidQuery = pairs.every(([key, value]) => QUERY_KEY.test(key) && QUERY_VALUE.test(value));
  if (pairs.length > 4 || !isValidQuery) return null;
  return { path: url.pathname, ...(pairs.length > 0 && { query: Object.fromEntries(pairs) }) };
}

export function parseDeepLink(link: string, scheme: string): NavigateMessage | null {
  const url = URL.parse(link);
  if (url?.protocol !== `${scheme}:` || !["", "/"].includes(url.pathname)) return null;
  const query = url.searchParams;
  // A route with its own query must be encoded inside `path`. An unencoded `&stage=new` makes the
  // size 2, and the link is refused rather than shortened.
  if (url.host === "open") return query.size === 1 ? parseAppRoute(query.get("path")) : null;
  if (url.host !== "integrations") return null;
  // A missing parameter becomes an empty string, which fails the checks below.
  const code = query.get("link") ?? "";
  const provider = query.get("provider") ?? "";
  return LINK_CODE.test(code) && PROVIDERS.includes(provider)
    ? { path: "/integrations", query: { link: code, provider } }
    : null;
}

/**
 * Returns the argument unchecked, or undefined if there is none. Pass it through `parseDeepLink`
 * before use.
 */
export const deepLinkFromArgv = (argv: readonly string[], scheme: string) =>
  argv.find((argument) => argument.startsWith(`${scheme}://`));
