/*
 * Checks which addresses may leave the application, where a page may navigate, and how routes and
 * links are parsed. The page tests call `hardenContents` once with a fake that stores the
 * listeners, then call those listeners directly and look at the results and at `opened`.
 */
import { describe, expect, test } from "vitest";
import type { ContentsEvents, WebContents } from "#shell/contract.ts";
import {
  deepLinkFromArgv,
  hardenContents,
  isSafeExternalUrl,
  parseAppRoute,
  parseDeepLink,
} from "./security.ts";

// Rejects user names in web addresses, several mail recipients and malformed percent encoding, but
// allows a mail subject.
test.each([
  ["https://a.example/path", true],
  ["https://user@a.example/", false],
  ["http://a.example/", false],
  ["mailto:help@a.example?subject=Hi%20there", true],
  ["mailto:a@a.example,b@a.example", false],
  ["mailto:%E0%A4%A", false],
  ["file:///etc/passwd", false],
  ["javascript:alert(1)", false],
  ["nonsense", false],
])("whether %s is safe to open: %s", (url, safe) => {
  expect(isSafeExternalUrl(url)).toBe(safe);
});

describe("a page", () => {
  const opened: string[] = [];
  const events: Partial<ContentsEvents> = {};
  let mayOpen: (target: { url: string; openerUrl: string }) => string = () => "";
  const contents = {
    // Stores one listener per event name, and a second registration would replace the first.
    on: (event: keyof ContentsEvents, listener: never) => Object.assign(events, { [event]: listener }),
    setWindowOpenHandler(handler: typeof mayOpen) {
      mayOpen = handler;
    },
  };
  hardenContents(contents as unknown as WebContents, "http://127.0.0.1:5173", (url) => opened.push(url));

  function isNavigationBlocked(url: string) {
    let prevented = false;
    const preventDefault = () => {
      prevented = true;
    };
    // Without a registered listener this reports "not blocked", so the blocked cases also prove
    // that the listener exists.
    events["will-navigate"]?.({ preventDefault }, url);
    return prevented;
  }

  test.each([
    ["app://zanquill/leads", false, false],
    ["http://127.0.0.1:5173/leads", false, false],
    // Starts like the development server's URL.
    ["http://127.0.0.1:51731/", true, false],
    ["app://elsewhere/", true, false],
    ["https://a.example/", true, true],
    ["data:text/html,x", true, false],
  ])("navigating to %s: blocked %s, opened in the browser %s", (url, isBlocked, outside) => {
    // The cases share this array. Setting the length empties it in place, while the callback keeps
    // pushing to the same object.
    opened.length = 0;
    expect(isNavigationBlocked(url)).toBe(isBlocked);
    expect(opened).toEqual(outside ? [url] : []);
  });

  // A blob must belong to the opener's origin. An opener at `about:blank` has no origin, so it may
  // open nothing, and even an in-app page gets no second window.
  test.each([
    ["about:blank", "app://zanquill/labels", "allow"],
    ["blob:app://zanquill/1b", "app://zanquill/labels", "allow"],
    ["blob:app://elsewhere/1b", "app://zanquill/labels", "deny"],
    ["about:blank", "about:blank", "deny"],
    ["app://zanquill/leads", "app://zanquill/", "deny"],
    ["https://a.example/", "app://zanquill/", "deny"],
  ])("opening a window with %s from %s: %s", (url, openerUrl, verdict) => {
    expect(mayOpen({ url, openerUrl })).toBe(verdict);
  });
});

// Dot segments are resolved before the path is checked, and the last of two equal keys wins. The
// URL parser reads a backslash as a slash, so `/\a.example` would lead to another host. Five
// parameters exceed the limit of four.
test.each([
  ["/leads?stage=new", { path: "/leads", query: { stage: "new" } }],
  ["/research/../leads", { path: "/leads" }],
  ["/leads?a=1&a=2", { path: "/leads", query: { a: "2" } }],
  ["//a.example/leads", null],
  ["/\\a.example/leads", null],
  ["/leads#top", null],
  ["/leads?Stage=new", null],
  ["/leads?stage=a%20b", null],
  ["/leads?a=1&b=1&c=1&d=1&e=1", null],
  ["/nowhere", null],
])("parses the route %s as %o", (route, message) => {
  expect(parseAppRoute(route)).toEqual(message);
});

/**
 * Exactly 16 characters, the minimum for a link code, so `slice(1)` is one too short.
 */
const CODE = "0123456789abcdef";
// An `open` link with a second parameter is refused, while an `integrations` link just loses its
// extra ones.
test.each([
  ["zq://open?path=%2Fresearch%2FB0EXAMPLE1", { path: "/research/B0EXAMPLE1" }],
  ["zq://open?path=%2Fleads&stage=new", null],
  ["zq://open/more?path=%2Fleads", null],
  ["other://open?path=%2Fleads", null],
  [
    `zq://integrations?link=${CODE}&provider=amazon_spapi&more=1`,
    { path: "/integrations", query: { link: CODE, provider: "amazon_spapi" } },
  ],
  [`zq://integrations?link=${CODE.slice(1)}&provider=amazon_spapi`, null],
  [`zq://integrations?link=${CODE}&provider=else`, null],
])("parses the link %s as %o", (link, message) => {
  expect(parseDeepLink(link, "zq")).toEqual(message);
});

// The search doesn't parse: `path=a` is no valid route, yet the link is returned.
test("takes the first link on the command line", () => {
  expect(deepLinkFromArgv(["--flag", "zq://open?path=a", "zq://open?path=b"], "zq")).toBe("zq://open?path=a");
});
