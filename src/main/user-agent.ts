/** The part of `fetch` that the host uses. */
export type HttpCall = (url: string | URL, init?: RequestInit) => Promise<Response>;

const SYSTEMS: Record<string, string> = { darwin: "mac", win32: "win", linux: "linux" };

export function desktopUserAgent(version: string, platform: string, channel: string) {
  // The pattern covers the whole text, so a line break can't reach the header; "1.2" becomes
  // "0.0.0" too.
  const safeVersion = /^\d{1,4}\.\d{1,4}\.\d{1,6}(-[a-z\d.-]{1,40})?$/i.test(version) ? version : "0.0.0";
  const safeChannel = /^[a-z-]{1,20}$/.test(channel) ? channel : "unknown";
  return `ZanquillDesktop/${safeVersion} (${SYSTEMS[platform] ?? "other"}; ${safeChannel})`;
}

export const withUserAgent =
  (send: HttpCall, userAgent: string): HttpCall =>
  (url, init) => {
    // Copies the headers, so the caller's init isn't changed. A user agent that the caller has
    // set, in any capitalization, is kept.
    const headers = new Headers(init?.headers);
    if (!headers.has("user-agent")) headers.set("user-agent", userAgent);
    return send(url, { ...init, headers });
  };
