import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join, win32 } from "node:path";
import { SANDBOX_MESSAGE } from "#shell/chromium/failed-start.ts";
import { exitWithError, findTool, hasTool, installTools } from "./system.ts";

const PROGRAM_NAMES = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge",
];

export const BROWSER_MISSING_MESSAGE =
  "Zanquill needs Chromium, Google Chrome or Microsoft Edge. Install one of them and start Zanquill again.";

const MAC_BROWSERS = ["Google Chrome", "Chromium", "Microsoft Edge"];
const WINDOWS_BROWSERS = ["Google\\Chrome\\Application\\chrome.exe", "Chromium\\Application\\chrome.exe"];
/** Edge comes last, because every Windows computer has it. */
const EDGE = "Microsoft\\Edge\\Application\\msedge.exe";

/**
 * Returns the paths where browsers are usually installed, for all users or only for this one. The best ones
 * come first.
 */
export function getBrowserPaths(platform: string, env: NodeJS.ProcessEnv, home: string): string[] {
  if (platform === "darwin") {
    return MAC_BROWSERS.flatMap((name) =>
      ["", home].map((root) => `${root}/Applications/${name}.app/Contents/MacOS/${name}`),
    );
  }
  if (platform !== "win32") return [];
  const roots = [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA].filter(
    (root) => root !== undefined,
  );
  return [...WINDOWS_BROWSERS, EDGE].flatMap((file) => roots.map((root) => win32.join(root, file)));
}

const SNAP_FOLDER = "/snap/";
const MAX_SCRIPT_BYTES = 100_000;

/** Whether the file is a snap, or a script that starts one. Snaps can't write to the folder of the window's profile. */
export const isSnap = (file: string) =>
  file.includes(SNAP_FOLDER) ||
  (statSync(file).size < MAX_SCRIPT_BYTES && readFileSync(file, "utf8").includes(SNAP_FOLDER));

/** Stores the path of the downloaded browser, because asking its installer takes a second. */
const DOWNLOADED_PATH_FILE = join(import.meta.dirname, "../../.cache/browser");

export const findInstalledBrowser = (): string | undefined =>
  getBrowserPaths(process.platform, process.env, homedir()).find((file) => existsSync(file)) ??
  PROGRAM_NAMES.map((name) => findTool(name, (file) => !isSnap(file))).find(Boolean);

function findBrowser(): string | undefined {
  const installedPath = findInstalledBrowser();
  if (installedPath || !existsSync(DOWNLOADED_PATH_FILE)) return installedPath;
  const downloadedPath = readFileSync(DOWNLOADED_PATH_FILE, "utf8");
  return existsSync(downloadedPath) ? downloadedPath : undefined;
}

const NAMESPACE_SETTING = "/proc/sys/kernel/apparmor_restrict_unprivileged_userns";

/** Downloads the browser that Playwright provides. */
function downloadBrowser(): string | undefined {
  const isRoot = process.getuid?.() === 0;
  if (!isRoot && existsSync(NAMESPACE_SETTING) && readFileSync(NAMESPACE_SETTING, "utf8").trim() === "1")
    exitWithError(SANDBOX_MESSAGE);
  console.log("Downloading Chromium for the window (about 200 MB) …");
  const library = join(import.meta.dirname, "../../node_modules/playwright-core");
  const runNode = (...args: string[]) => spawnSync(process.execPath, args, { encoding: "utf8" });
  const packageFlags = isRoot && hasTool("apt-get") ? ["--with-deps"] : [];
  const { status } = runNode(`${library}/cli.js`, "install", "--no-shell", ...packageFlags, "chromium");
  if (status !== 0) return undefined;
  const file = runNode("-p", "require(process.argv[1]).chromium.executablePath()", library).stdout.trim();
  mkdirSync(dirname(DOWNLOADED_PATH_FILE), { recursive: true });
  writeFileSync(DOWNLOADED_PATH_FILE, file);
  return file;
}

function installBrowser(): string | undefined {
  const packagedBrowser = installTools("chromium") ? findBrowser() : undefined;
  if (packagedBrowser) return packagedBrowser;
  // Windows always has Edge.
  return process.platform === "win32" ? undefined : downloadBrowser();
}

/**
 * Finds or installs a browser for the window. Sets `ZQ_BROWSER`, so that child processes use the same one.
 */
export function ensureBrowser(): string {
  const requestedBrowser = process.env.ZQ_BROWSER;
  if (requestedBrowser) {
    if (existsSync(requestedBrowser)) return requestedBrowser;
    exitWithError(`ZQ_BROWSER is set to ${requestedBrowser}, which doesn't exist.`);
  }
  const browser = findBrowser() ?? installBrowser();
  if (!browser || !existsSync(browser)) exitWithError(BROWSER_MISSING_MESSAGE);
  process.env.ZQ_BROWSER = browser;
  return browser;
}
