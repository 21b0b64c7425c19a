import { existsSync } from "node:fs";
import { join } from "node:path";
import { findTool, giveUp, installTools } from "./system.ts";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "microsoft-edge"];

const PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: [
    "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
    "/Applications/Chromium.app/Contents/MacOS/Chromium",
    "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
  ],
  win32: ["ProgramFiles", "ProgramFiles(x86)", "LocalAppData"].flatMap((folder) =>
    ["Google\\Chrome\\Application\\chrome.exe", "Microsoft\\Edge\\Application\\msedge.exe"].map((file) =>
      join(process.env[folder] ?? "", file),
    ),
  ),
};

const find = (): string | undefined =>
  PLACES[process.platform]?.find((file) => existsSync(file)) ?? NAMES.map(findTool).find(Boolean);

/** The browser that draws the window. Sets `ZQ_BROWSER`, so that everything started from here uses the same. */
export function ensureBrowser(): string {
  const browser = process.env.ZQ_BROWSER || find() || (installTools("chromium") && find());
  if (!browser || !existsSync(browser))
    giveUp(
      process.env.ZQ_BROWSER
        ? `ZQ_BROWSER names ${browser}, which doesn't exist.`
        : "Zanquill needs Chromium, Google Chrome or Microsoft Edge: install one of them and start again.",
    );
  process.env.ZQ_BROWSER = browser;
  return browser;
}
