import { createHash } from "node:crypto";
import { chmodSync, mkdirSync, rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";

const SOCKET = "instance";
/** The maximum length of a socket's path that works on all systems, in bytes. */
const MAX_SOCKET_PATH = 100;

/**
 * Calls `go` with the address of the instance's socket. If the path is too long, this changes the working
 * directory and passes only the file name.
 */
function atAddress<T>(folder: string, go: (address: string) => T): T {
  if (process.platform === "win32") {
    const name = createHash("sha256").update(folder).digest("hex").slice(0, 24);
    return go(`\\\\.\\pipe\\${name}`);
  }
  const socket = join(folder, SOCKET);
  if (Buffer.byteLength(socket) <= MAX_SOCKET_PATH) return go(socket);
  const before = process.cwd();
  process.chdir(folder);
  try {
    return go(SOCKET);
  } finally {
    process.chdir(before);
  }
}

const TAKEN = "taken";
const ENDING = "ending";
const PATIENCE_MS = 2000;
const NO_ANSWER =
  "Zanquill is already open, but its window isn't responding. Waiting for it to respond or close.";

/**
 * Passes the command line to the running instance. Returns false if there is none. If the instance is
 * closing, waits until it has closed, and then returns false.
 */
export async function handOver(folder: string, argv: readonly string[]): Promise<boolean> {
  let answer = "";
  const timer = setTimeout(() => answer || console.log(NO_ANSWER), PATIENCE_MS);
  try {
    const connection = atAddress(folder, (address) => createConnection(address));
    // Mark the end with a line break, because Windows can't close only one side of a pipe.
    connection.write(`${JSON.stringify(argv)}\n`);
    for await (const piece of connection) {
      answer += piece;
      if (answer === ENDING) console.log("Waiting for the previous window to save its last changes.");
    }
  } catch {}
  clearTimeout(timer);
  return answer === TAKEN;
}

/** Resolves to false if the socket already exists, even if it was left behind. */
const listen = (server: Server, folder: string) =>
  new Promise<boolean>((resolve, reject) => {
    server.once("error", (error) =>
      "code" in error && error.code === "EADDRINUSE" ? resolve(false) : reject(error),
    );
    atAddress(folder, (address) => server.listen(address, () => resolve(true)));
  });

/**
 * Allows only one instance for each data folder. A second one passes its command line to the first and gets
 * false. If the first is closing, the second one waits, and then takes over.
 */
export async function lockInstance(
  folder: string,
  argv: readonly string[],
  onSecond: (argv: string[]) => boolean | Promise<boolean>,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const socket = join(folder, SOCKET);
  const server = createServer((connection) => {
    // Ignore errors, because the other process may exit before it gets the response.
    connection.on("error", () => {});
    const lines = createInterface({ input: connection }).on("error", () => {});
    lines.once("line", async (line) => {
      try {
        const second: unknown = JSON.parse(line);
        const strings = Array.isArray(second) ? second.filter((word) => typeof word === "string") : [];
        if (await onSecond(strings)) connection.end(TAKEN);
        else connection.write(ENDING);
      } catch {
        connection.destroy();
      }
    });
  });

  if (!(await listen(server, folder))) {
    if (await handOver(folder, argv)) return false;
    // Remove the socket. It was left behind by an instance that was killed.
    if (process.platform !== "win32") rmSync(socket, { force: true });
    if (!(await listen(server, folder))) return false;
  }
  server.unref();
  if (process.platform !== "win32") {
    chmodSync(socket, 0o600);
    process.once("exit", () => rmSync(socket, { force: true }));
  }
  return true;
}
