import { spawn } from "node:child_process";
import { createServer } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { STATE_FILE_ENDPOINT } from "#service/kernel/state-file-endpoint.ts";
import { derivePort, exitWithError } from "./system.ts";

const root = join(import.meta.dirname, "../..");

/** Development builds expect the service at this URL. */
export const SERVICE = { port: 8000, origin: "http://127.0.0.1:8000" };

const DATA_FOLDER = process.env.ZQ_USER_DATA ?? join(root, ".data");
/** The changes that users made in the sample workspaces. Delete this file to start over. */
const STATE_FILE = join(DATA_FOLDER, "sample-service.state");
/**
 * The last user who signed in. This file belongs to the sample data, because the user may only exist there.
 */
export const LAST_USER_FILE = join(DATA_FOLDER, "signed-in.json");

/** The second port is used if another program, or another user's sample service, already uses the first. */
const PORTS = [SERVICE.port, derivePort(STATE_FILE)];

/** How long to wait for a service that is still saving its data before it exits. */
const RESPONSE_TIMEOUT_MS = 10_000;

/**
 * Returns the state file of the sample service on this port, or undefined if there is none. `fetch` and an
 * import of "node:http" would slow down the start.
 */
const fetchStateFile = (port: number) =>
  new Promise<string | undefined>((resolve) => {
    const { get } = process.getBuiltinModule("node:http");
    const options = { port, path: STATE_FILE_ENDPOINT, signal: AbortSignal.timeout(RESPONSE_TIMEOUT_MS) };
    get({ host: "127.0.0.1", ...options }, (response) =>
      text(response).then(resolve, () => resolve(undefined)),
    ).on("error", () => resolve(undefined));
  });

const isPortFree = (port: number) =>
  new Promise<boolean>((resolve) => {
    const server = createServer().on("error", () => resolve(false));
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(true)));
  });

async function findPort(): Promise<{ port: number; isRunning: boolean }> {
  for (const port of PORTS) {
    if ((await fetchStateFile(port)) === STATE_FILE) return { port, isRunning: true };
    if (await isPortFree(port)) return { port, isRunning: false };
  }
  return exitWithError(`Zanquill needs port ${PORTS.join(" or ")}, but other programs use both.`);
}

let serviceReady: Promise<void> | undefined;

/** Waits until the service can respond, if `ensureService` has started it. */
export const waitForService = async () => serviceReady;

/**
 * Starts the sample service, unless it's already running with the same data. The service has its own process,
 * so that it never blocks the window. The service exits when this process does. The window can open before
 * the service is ready, but requests must call `waitForService` first.
 */
export async function ensureService({ isWatched = false } = {}): Promise<void> {
  const { port, isRunning } = await findPort();
  if (port !== SERVICE.port) process.env.ZQ_API_ORIGIN ??= `http://127.0.0.1:${port}`;
  if (isRunning) return;
  const serviceArgs = [join(root, "service/main.ts"), String(port), "--state", STATE_FILE];
  const nodeArgs = isWatched
    ? ["--watch", "--watch-preserve-output", ...serviceArgs, "--watched"]
    : serviceArgs;
  const service = spawn(process.execPath, nodeArgs, {
    stdio: ["pipe", "inherit", "inherit", "ipc"],
    // Keep Ctrl+C from ending the service, because the closing window may still have changes to save. On
    // Windows, the service would also end with this process, before saving its data.
    detached: true,
  });
  // The service saves its data and exits when its IPC channel closes. In watch mode, the service needs a
  // signal instead.
  if (isWatched) process.on("exit", () => service.kill());
  // Wait for the service's message. A request would also wait until the sample data has been created.
  serviceReady = new Promise((resolve) => {
    const fail = () => exitWithError("The sample service didn't start.");
    service.once("exit", fail);
    service.on("message", (message) => {
      // Ignore the other messages that Node.js sends in watch mode.
      if (message !== "listening") return;
      service.off("exit", fail);
      resolve();
    });
  });
}
