import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { DevTools } from "./devtools.ts";
import { colourFirstWindow } from "./first-colour.ts";
import { writePreferences } from "./preferences.ts";

export interface BrowserOptions {
  executable: string;
  /** The folder of its profile, which nothing else uses. */
  profile: string;
  /** The first window's address, which also tells the browser what belongs to the application. */
  url: string;
  width: number;
  height: number;
  backgroundColor: string;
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
  // Or a bar above the page would warn of the list of hosts as "an unsupported command-line flag".
  "--test-type",
  // Another one would say of a browser that was fetched for the window that it is "only for automated testing".
  "--disable-infobars",
  // On Windows, Chrome and Edge would start themselves anew without an administrator's rights, and without the pipes.
  "--do-not-de-elevate",
  "--edge-skip-compat-layer-relaunch",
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

/** Starts the browser with one application window. Only this process can talk to it. */
export function startBrowser(options: BrowserOptions): { process: ChildProcess; devtools: DevTools } {
  writePreferences(options.profile, options.backgroundColor);
  const reachable = [...options.hosts, DICTIONARIES].map((host) => `, EXCLUDE ${host}`).join("");
  const child = spawn(
    options.executable,
    [
      ...SWITCHES,
      `--user-data-dir=${options.profile}`,
      `--window-size=${options.width},${options.height}`,
      `--host-resolver-rules=MAP * ~NOTFOUND${reachable}`,
      // The browser refuses to start as root with its sandbox.
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
      ...(options.headless ? ["--headless=new"] : []),
      ...(options.debuggable ? ["--remote-debugging-port=0"] : []),
      `--app=${options.url}`,
    ],
    {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // Apart from the terminal, whose Ctrl+C would end it without a question. It ends when its pipes close.
      detached: true,
    },
  );
  child.stderr?.resume();
  if (child.pid && process.platform === "linux" && process.env.DISPLAY && !options.headless) {
    colourFirstWindow(child.pid, options.backgroundColor).catch(() => {});
  }
  const [, , , input, output] = child.stdio;
  return { process: child, devtools: new DevTools(output as Readable, input as Writable) };
}
