import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { browserPlaces, isSnap } from "./browser.ts";

test("prefers other browsers to Edge on Windows", () => {
  const env = { ProgramFiles: "C:\\Program Files", LOCALAPPDATA: "C:\\Users\\Jörg Ott\\AppData\\Local" };
  const places = browserPlaces("win32", env, "");
  const own = places.indexOf("C:\\Users\\Jörg Ott\\AppData\\Local\\Google\\Chrome\\Application\\chrome.exe");
  const edge = places.indexOf("C:\\Program Files\\Microsoft\\Edge\\Application\\msedge.exe");
  expect([own, edge].every((at) => at >= 0) && own < edge).toBe(true);
});

test("finds browsers in the user's own folder on macOS", () => {
  expect(browserPlaces("darwin", {}, "/Users/jo")).toContain(
    "/Users/jo/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  );
});

test("recognizes a snap by its path, or by the script that starts it", () => {
  const folder = mkdtempSync(join(tmpdir(), "zq-browser-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const script = (name: string, program: string) => {
    writeFileSync(join(folder, name), `#!/bin/sh\nexec ${program} "$@"\n`);
    return join(folder, name);
  };
  expect(isSnap("/snap/bin/chromium")).toBe(true);
  expect(isSnap(script("chromium-browser", "/snap/bin/chromium"))).toBe(true);
  expect(isSnap(script("chromium", "/usr/lib/chromium/chromium"))).toBe(false);
});
