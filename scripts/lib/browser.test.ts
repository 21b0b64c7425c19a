/*
 * Checks where browsers are searched for and how snaps are recognized. The platform, environment
 * and home folder are arguments, so the Windows and macOS cases run on any system, and the scripts
 * for the snap check are written to a temporary folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { getBrowserPaths, isSnap } from "./browser.ts";

test("prefers other browsers to Edge on Windows", () => {
  const env = { ProgramFiles: "C:\\Program Files", LOCALAPPDATA: "C:\\Users\\Jörg Ott\\AppData\\Local" };
  const places = getBrowserPaths("win32", env, "");
  const chromeIndex = places.indexOf(
    "C:\\Users\\Jörg Ott\\AppData\\Local\\Google\\Chrome\\Application\\chrome.exe",
  );
  const edgeIndex = places.indexOf("C:\\Program Files\\Microsoft\\Edge\\Application\\msedge.exe");
  // `indexOf` returns -1 for a missing path, which would also be less than Edge's index, so both
  // must be found.
  expect([chromeIndex, edgeIndex].every((at) => at >= 0) && chromeIndex < edgeIndex).toBe(true);
});

test("finds browsers in the user's own folder on macOS", () => {
  expect(getBrowserPaths("darwin", {}, "/Users/jo")).toContain(
    "/Users/jo/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  );
});

test("recognizes a snap by its path, or by the script that starts it", () => {
  const folder = mkdtempSync(join(tmpdir(), "zq-browser-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const createScript = (name: string, program: string) => {
    writeFileSync(join(folder, name), `#!/bin/sh\nexec ${program} "$@"\n`);
    return join(folder, name);
  };
  // This file doesn't have to exist, because the path already matches and nothing is read.
  expect(isSnap("/snap/bin/chromium")).toBe(true);
  expect(isSnap(createScript("chromium-browser", "/snap/bin/chromium"))).toBe(true);
  expect(isSnap(createScript("chromium", "/usr/lib/chromium/chromium"))).toBe(false);
});
