import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { DevTools } from "./devtools.ts";
import { writePreferences } from "./preferences.ts";

export interface BrowserOptions {
  executable: string;
  /** The folder of the browser's profile. Only this application uses it. */
  profile: string;
  /** The page to open. The browser treats all other origins as external sites. */
  url: string;
  width: number;
  height: number;
  backgroundColor: string;
  /** The only hosts that the browser can reach. */
  hosts: readonly string[];
  headless: boolean;
  /** Opens a debugging port for tests. */
  debuggable: boolean;
}

/** The browser downloads a spelling dictionary from here if the system has none. */
const DICTIONARY_HOSTS = "*.gvt1.com";

const SWITCHES = [
  "--remote-debugging-pipe",
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  // Hides the warning that `--host-resolver-rules` is an unsupported switch.
  "--test-type",
  // Hides the message "only for automated testing", which some downloaded browsers show in a bar.
  "--disable-infobars",
  // On Windows, Chrome and Edge would otherwise restart without administrator rights, and lose the pipes.
  "--do-not-de-elevate",
  "--edge-skip-compat-layer-relaunch",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  "--disable-sync",
  "--no-pings",
  // Don't ask the user to unlock the system's key store. The browser saves no passwords here.
  "--password-store=basic",
  "--use-mock-keychain",
  "--disable-features=Translate,MediaRouter,GlobalMediaControls,OptimizationHints,AutofillServerCommunication",
];

/**
 * Starts the browser with one application window. This process controls it through pipes, which no other
 * process can use.
 */
export function startBrowser(options: BrowserOptions): { process: ChildProcess; devtools: DevTools } {
  writePreferences(options.profile, options.backgroundColor);
  const exclusions = [...options.hosts, DICTIONARY_HOSTS].map((host) => `, EXCLUDE ${host}`).join("");
  const child = spawn(
    options.executable,
    [
      ...SWITCHES,
      `--user-data-dir=${options.profile}`,
      `--window-size=${options.width},${options.height}`,
      `--host-resolver-rules=MAP * ~NOTFOUND${exclusions}`,
      // As root, the browser only starts without its sandbox.
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
      ...(options.headless ? ["--headless=new"] : []),
      ...(options.debuggable ? ["--remote-debugging-port=0"] : []),
      `--app=${options.url}`,
    ],
    {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // Detach the browser. Otherwise, Ctrl+C in the terminal would close it without asking about unsaved
      // work. The browser still closes when its pipes do.
      detached: true,
    },
  );
  child.stderr?.resume();
  // The first three are stdin, stdout and stderr.
  const [, , , input, output] = child.stdio;
  return { process: child, devtools: new DevTools(output as Readable, input as Writable) };
}
