import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { win32 } from "node:path";
import { findTool, giveUp, installTools } from "./system.ts";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "microsoft-edge"];

const MAC = ["Google Chrome", "Chromium", "Microsoft Edge"];
const WINDOWS = ["Google\\Chrome\\Application\\chrome.exe", "Chromium\\Application\\chrome.exe"];
/** Every Windows has it, so it comes last. */
const EDGE = "Microsoft\\Edge\\Application\\msedge.exe";

/** Where installers put browsers, for all users or for this one. The best comes first. */
export function browserPlaces(platform: string, env: NodeJS.ProcessEnv, home: string): string[] {
  if (platform === "darwin") {
    return MAC.flatMap((name) =>
      ["", home].map((root) => `${root}/Applications/${name}.app/Contents/MacOS/${name}`),
    );
  }
  if (platform !== "win32") return [];
  const roots = [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA].filter(
    (root) => root !== undefined,
  );
  return [...WINDOWS, EDGE].flatMap((file) => roots.map((root) => win32.join(root, file)));
}

const find = (): string | undefined =>
  browserPlaces(process.platform, process.env, homedir()).find((file) => existsSync(file)) ??
  NAMES.map(findTool).find(Boolean);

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
