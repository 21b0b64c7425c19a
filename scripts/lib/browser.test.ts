import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { browserPlaces, isSnap } from "./browser.ts";

test("on Windows a browser of one's own comes before Edge, which every system has", () => {
  const env = { ProgramFiles: "C:\\Program Files", LOCALAPPDATA: "C:\\Users\\Jörg Ott\\AppData\\Local" };
  const places = browserPlaces("win32", env, "");
  const own = places.indexOf("C:\\Users\\Jörg Ott\\AppData\\Local\\Google\\Chrome\\Application\\chrome.exe");
  const edge = places.indexOf("C:\\Program Files\\Microsoft\\Edge\\Application\\msedge.exe");
  expect([own, edge].every((at) => at >= 0) && own < edge).toBe(true);
});

test("on macOS it may be in the person's own folder", () => {
  expect(browserPlaces("darwin", {}, "/Users/jo")).toContain(
    "/Users/jo/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  );
});

test("a snap is told by its place, and by the script that stands for it", () => {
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
