import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join, win32 } from "node:path";
import { SANDBOX_REFUSED } from "#shell/chromium/failed-start.ts";
import { findTool, giveUp, hasTool, installTools } from "./system.ts";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "microsoft-edge"];

export const BROWSER_MISSING =
  "Zanquill needs Chromium, Google Chrome or Microsoft Edge. Install one of them and start Zanquill again.";

const MAC = ["Google Chrome", "Chromium", "Microsoft Edge"];
const WINDOWS = ["Google\\Chrome\\Application\\chrome.exe", "Chromium\\Application\\chrome.exe"];
/** Edge comes last, because every Windows computer has it. */
const EDGE = "Microsoft\\Edge\\Application\\msedge.exe";

/**
 * Returns the paths where browsers are usually installed, for all users or only for this one. The best ones
 * come first.
 */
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

const SNAPS = "/snap/";
const LARGEST_SCRIPT = 100_000;

/** Whether the file is a snap, or a script that starts one. Snaps can't write to the folder of the window's profile. */
export const isSnap = (file: string) =>
  file.includes(SNAPS) ||
  (statSync(file).size < LARGEST_SCRIPT && readFileSync(file, "utf8").includes(SNAPS));

/** Stores the path of the downloaded browser, because asking its installer takes a second. */
const FETCHED = join(import.meta.dirname, "../../.cache/browser");

export const installedBrowser = (): string | undefined =>
  browserPlaces(process.platform, process.env, homedir()).find((file) => existsSync(file)) ??
  NAMES.map((name) => findTool(name, (file) => !isSnap(file))).find(Boolean);

function find(): string | undefined {
  const installed = installedBrowser();
  if (installed || !existsSync(FETCHED)) return installed;
  const fetched = readFileSync(FETCHED, "utf8");
  return existsSync(fetched) ? fetched : undefined;
}

const NAMESPACES = "/proc/sys/kernel/apparmor_restrict_unprivileged_userns";

/** Downloads the browser that Playwright provides. */
function fetchBrowser(): string | undefined {
  const isRoot = process.getuid?.() === 0;
  if (!isRoot && existsSync(NAMESPACES) && readFileSync(NAMESPACES, "utf8").trim() === "1")
    giveUp(SANDBOX_REFUSED);
  console.log("Downloading Chromium for the window (about 200 MB) …");
  const library = join(import.meta.dirname, "../../node_modules/playwright-core");
  const node = (...args: string[]) => spawnSync(process.execPath, args, { encoding: "utf8" });
  const packages = isRoot && hasTool("apt-get") ? ["--with-deps"] : [];
  const { status } = node(`${library}/cli.js`, "install", "--no-shell", ...packages, "chromium");
  if (status !== 0) return undefined;
  const file = node("-p", "require(process.argv[1]).chromium.executablePath()", library).stdout.trim();
  mkdirSync(dirname(FETCHED), { recursive: true });
  writeFileSync(FETCHED, file);
  return file;
}

/**
 * Finds or installs a browser for the window. Sets `ZQ_BROWSER`, so that child processes use the same one.
 */
export function ensureBrowser(): string {
  const browser =
    process.env.ZQ_BROWSER ||
    find() ||
    (installTools("chromium") && find()) ||
    // Windows always has Edge.
    (process.platform !== "win32" && fetchBrowser());
  if (!browser || !existsSync(browser))
    giveUp(
      process.env.ZQ_BROWSER ? `ZQ_BROWSER is set to ${browser}, which doesn't exist.` : BROWSER_MISSING,
    );
  process.env.ZQ_BROWSER = browser;
  return browser;
}
