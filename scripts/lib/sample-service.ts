import { spawn } from "node:child_process";
import { createServer } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { STATE_FILE_PATH } from "#service/kernel/own-state.ts";
import { giveUp, portFor } from "./system.ts";

const root = join(import.meta.dirname, "../..");

/** Where a development build expects the service. */
export const SERVICE = { port: 8000, origin: "http://127.0.0.1:8000" };

const DATA = process.env.ZQ_USER_DATA ?? join(root, ".data");
/** What people did in the sample workspaces. Without this file they begin anew. */
const STATE_FILE = join(DATA, "sample-service.state");
/** Who was signed in last. It goes with the sample data, which alone knows them. */
export const PERSON_FILE = join(DATA, "signed-in.json");

/** The second is for who finds another's service at the first, or a system that keeps that for itself. */
const PORTS = [SERVICE.port, portFor(STATE_FILE)];

/** So long may a service that ends take for its last save. */
const PATIENCE_MS = 10_000;

/**
 * The state file of the service that runs there, if one does. Loading `fetch` would hold the start up, and an import of
 * "node:http" loads it too.
 */
const stateAt = (port: number) =>
  new Promise<string | undefined>((resolve) => {
    const { get } = process.getBuiltinModule("node:http");
    const options = { port, path: STATE_FILE_PATH, signal: AbortSignal.timeout(PATIENCE_MS) };
    get({ host: "127.0.0.1", ...options }, (answer) =>
      text(answer).then(resolve, () => resolve(undefined)),
    ).on("error", () => resolve(undefined));
  });

const isFree = (port: number) =>
  new Promise<boolean>((resolve) => {
    const server = createServer().on("error", () => resolve(false));
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(true)));
  });

async function findPort(): Promise<{ port: number; isRunning: boolean }> {
  for (const port of PORTS) {
    if ((await stateAt(port)) === STATE_FILE) return { port, isRunning: true };
    if (await isFree(port)) return { port, isRunning: false };
  }
  return giveUp(`Zanquill needs one of the ports ${PORTS.join(" and ")}, and other programs use both.`);
}

/**
 * Starts the sample service unless it runs already; one with other data is somebody else's. It ends with this process
 * but has one of its own, so that the window never stands still while it works. The window opens meanwhile: this
 * process's requests wait until it is `listening`.
 */
export async function ensureService({ isWatched = false } = {}): Promise<{ listening?: Promise<void> }> {
  const { port, isRunning } = await findPort();
  if (port !== SERVICE.port) process.env.ZQ_API_ORIGIN ??= `http://127.0.0.1:${port}`;
  if (isRunning) return {};
  const main = [join(root, "service/main.ts"), String(port), "--state", STATE_FILE];
  const command = isWatched ? ["--watch", "--watch-preserve-output", ...main, "--watched"] : main;
  const service = spawn(process.execPath, command, {
    stdio: ["pipe", "inherit", "inherit", "ipc"],
    // Out of reach of Ctrl+C: the closing window still has its last saves to send, or stays. Windows would also end it
    // with this process, before it has saved.
    detached: true,
  });
  // The service saves and ends when its channel closes; a watcher has to be told.
  if (isWatched) process.on("exit", () => service.kill());
  // It says so itself: a question would wait for the sample data that it goes on to make.
  const listening = new Promise<void>((resolve) => {
    const fail = () => giveUp("The sample service didn't start.");
    service.once("exit", fail);
    service.on("message", (message) => {
      // Under a watcher other messages come first.
      if (message !== "listening") return;
      service.off("exit", fail);
      resolve();
    });
  });
  const send = fetch;
  globalThis.fetch = (address, init) => listening.then(() => send(address, init));
  return { listening };
}
