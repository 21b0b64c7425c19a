/*
 * Requests files from the application's scheme handler, using a real temporary folder with a page
 * and one file beside it, and checks the policy text with and without a development server.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createAppHandler, rendererCsp } from "./protocol.ts";

let folder: string;
const csp = rendererCsp(null);
/**
 * Creates the handler on each call, because `folder` has no value until `beforeAll` has run.
 * Passing `false` sends the path through the file lookup instead of straight to `index.html`.
 */
const fetchFile = (path: string, origin = "app://zanquill") =>
  createAppHandler(join(folder, "page"), csp)(origin + path, false);

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "zq-page-"));
  mkdirSync(join(folder, "page"));
  writeFileSync(join(folder, "page/index.html"), "entry");
  writeFileSync(join(folder, "page/app.js"), "script");
  // Its path starts with the page folder's path, so a prefix check without the separator would
  // accept it.
  writeFileSync(join(folder, "page-secret.json"), "secret");
});
afterAll(() => rmSync(folder, { recursive: true }));

// An unknown extension such as ". Ives" falls back to the entry page, but a missing script gives a
// 404. Encoded separators survive URL parsing and are resolved only after decoding.
test.each([
  ["/", 200, "entry"],
  ["/research/B0EXAMPLE1", 200, "entry"],
  ["/brands/St.%20Ives", 200, "entry"],
  ["/missing.html", 200, "entry"],
  ["/app.js?v=1", 200, "script"],
  ["/missing.js", 404, "Not found"],
  ["/..%2Fpage-secret.json", 404, "Not found"],
  ["/%5C..%5C..%5Cpage-secret.json", 404, "Not found"],
  ["/%E0%A4%A", 404, "Not found"],
  ["/app.js%00", 404, "Not found"],
])("%s returns %i %s", async (path, status, body) => {
  const response = await fetchFile(path);
  expect([response.status, await response.text()]).toEqual([status, body]);
  expect(response.headers.get("content-security-policy")).toBe(csp);
  if (status === 200 && body === "entry")
    expect(response.headers.get("content-type")).toBe("text/html; charset=utf-8");
});

test("serves no files for other hosts", async () => {
  expect((await fetchFile("/app.js", "app://elsewhere")).status).toBe(404);
});

test("gives the development server the same rights as the application's own origin, including its WebSocket", () => {
  // The semicolon right after `'self'` shows that no other script source was added.
  expect(csp).toContain("script-src 'self'; ");
  const dev = rendererCsp("http://127.0.0.1:5173");
  expect(dev).toContain("connect-src 'self' http://127.0.0.1:5173 ws://127.0.0.1:5173;");
  expect(dev).toContain("style-src 'self' http://127.0.0.1:5173 'unsafe-inline';");
});
