import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { DevTools } from "./devtools.ts";

export interface BrowserOptions {
  executable: string;
  /** The folder of its profile, which nothing else uses. */
  profile: string;
  /** The first window's address, which also tells the browser what belongs to the application. */
  url: string;
  width: number;
  height: number;
  /** The only hosts it may reach. */
  hosts: readonly string[];
  headless: boolean;
  /** Opens a port for tests to look on. */
  debuggable: boolean;
}

/** Where the system has no spelling dictionary of its own, the browser fetches one from here. */
const DICTIONARIES = "*.gvt1.com";

const SWITCHES = [
  "--remote-debugging-pipe",
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  "--disable-sync",
  "--no-pings",
  // Its own passwords; the application stores none in the browser.
  "--password-store=basic",
  "--use-mock-keychain",
  "--disable-features=Translate,MediaRouter,GlobalMediaControls,OptimizationHints,AutofillServerCommunication",
];

const PREFERENCES = {
  download: { prompt_for_download: true },
  // Its list of downloads would pop up over the window.
  download_bubble: { partial_view_enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { enable_spellchecking: true },
  spellcheck: { dictionaries: ["en-US"] },
};

/** Starts the browser with one application window. Only this process can talk to it. */
export function startBrowser(options: BrowserOptions): { process: ChildProcess; devtools: DevTools } {
  const preferences = join(options.profile, "Default", "Preferences");
  if (!existsSync(preferences)) {
    mkdirSync(join(options.profile, "Default"), { recursive: true, mode: 0o700 });
    writeFileSync(preferences, JSON.stringify(PREFERENCES));
  }
  const reachable = [...options.hosts, DICTIONARIES].map((host) => `, EXCLUDE ${host}`).join("");
  const child = spawn(
    options.executable,
    [
      ...SWITCHES,
      `--user-data-dir=${options.profile}`,
      `--window-size=${options.width},${options.height}`,
      `--host-resolver-rules=MAP * ~NOTFOUND${reachable}`,
      // The browser refuses to start as root with its sandbox.
      ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
      ...(options.headless ? ["--headless=new"] : []),
      ...(options.debuggable ? ["--remote-debugging-port=0"] : []),
      `--app=${options.url}`,
    ],
    { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] },
  );
  const [, , , input, output] = child.stdio;
  return { process: child, devtools: new DevTools(output as Readable, input as Writable) };
}
