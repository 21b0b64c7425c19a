import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { type Browser, chromium, type Page } from "playwright-core";

const root = fileURLToPath(new URL("../..", import.meta.url));

export interface LaunchOptions {
  /** The URL of the service. */
  service: string;
  /** An existing data folder to use. By default, the application gets a new one, which `close` deletes. */
  userData?: string;
  /** The folder with the page's files, if it isn't the built page. */
  pageFolder?: string;
  /** Opens a real window, on the display from `env`. */
  headed?: boolean;
  /** More command-line arguments, such as a deep link. */
  args?: string[];
  env?: NodeJS.ProcessEnv;
}

export interface LaunchedApp {
  page: Page;
  browser: Browser;
  host: ChildProcess;
  userData: string;
  /** Returns the host's output so far. */
  getOutput(): string;
  close(): Promise<void>;
}

/** The browser writes its debugging port to this file. */
const PORT_FILE = "browser/DevToolsActivePort";
const START_LIMIT_MS = 50_000;

const throwEarlyExit = (): never => {
  throw new Error("The application exited before its window opened");
};
const isReady = () => "zanquill" in globalThis && document.readyState === "complete";

export function startHost({ service, userData, pageFolder, headed, args = [], env }: LaunchOptions) {
  const host = spawn(process.execPath, [join(root, "scripts/run-host.ts"), ...args], {
    stdio: ["ignore", "pipe", "pipe", "ipc"],
    env: {
      ...process.env,
      ZQ_API_ORIGIN: service,
      ZQ_USER_DATA: userData,
      ZQ_DEBUGGABLE: "1",
      NODE_COMPILE_CACHE: join(root, ".cache/node"),
      ...(!headed && { ZQ_HEADLESS: "1" }),
      ...(pageFolder && { ZQ_PAGES: pageFolder }),
      ...env,
    },
  });
  let output = "";
  for (const stream of [host.stdout, host.stderr]) stream?.on("data", (data) => (output += data));
  return { host, getOutput: () => output };
}

/** Connects to the browser. Call this again after the page has crashed. */
export async function connect(userData: string, deadline = Date.now() + START_LIMIT_MS) {
  const portFile = join(userData, PORT_FILE);
  const readPortFile = () => (existsSync(portFile) ? readFileSync(portFile, "utf8").split("\n") : []);
  while (readPortFile().length < 2) {
    if (Date.now() > deadline) throw new Error("No window opened");
    await sleep(20);
  }
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${readPortFile()[0]}`);
  const context = browser.contexts()[0]!;
  return { browser, page: context.pages()[0] ?? (await context.waitForEvent("page")) };
}

/** Starts the application in the same way as a user, and returns its page when it has loaded. */
export async function launch(options: LaunchOptions): Promise<LaunchedApp> {
  const userData = options.userData ?? mkdtempSync(join(tmpdir(), "zq-"));
  rmSync(join(userData, PORT_FILE), { force: true });
  const { host, getOutput } = startHost({ ...options, userData });
  const hostExit = once(host, "exit");

  async function close(browser?: Browser) {
    // Close the browser, as a user would. The host exits with it.
    const inspector = await browser?.newBrowserCDPSession().catch(() => null);
    await inspector?.send("Browser.close").catch(() => {});
    const killTimer = setTimeout(() => host.kill(), inspector ? 10_000 : 0);
    await hostExit;
    clearTimeout(killTimer);
    if (!options.userData) rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
  }

  try {
    const deadline = Date.now() + START_LIMIT_MS;
    const { browser, page } = await Promise.race([
      connect(userData, deadline),
      hostExit.then(throwEarlyExit),
    ]);
    // Check repeatedly, because the content policy blocks `waitForFunction`.
    while (!(await page.evaluate(isReady).catch(() => false))) {
      if (Date.now() > deadline) throw new Error(`The page at ${page.url()} didn't load`);
      await sleep(10);
    }
    return { page, browser, host, userData, getOutput, close: () => close(browser) };
  } catch (error) {
    await close();
    throw new Error(`${error}\n${getOutput()}`);
  }
}
