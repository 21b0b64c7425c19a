import { expect, test } from "vitest";
import { browserPlaces } from "./browser.ts";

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
