import { createHash } from "node:crypto";
import { chmodSync, mkdirSync, rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";

const SOCKET_NAME = "instance";
/** The maximum length of a socket's path that works on all systems, in bytes. */
const MAX_SOCKET_PATH = 100;

/**
 * Calls `callback` with the address of the instance's socket. If the path is too long, this changes the working
 * directory and passes only the file name.
 */
function withSocketAddress<T>(folder: string, callback: (address: string) => T): T {
  if (process.platform === "win32") {
    const name = createHash("sha256").update(folder).digest("hex").slice(0, 24);
    return callback(`\\\\.\\pipe\\${name}`);
  }
  const socket = join(folder, SOCKET_NAME);
  if (Buffer.byteLength(socket) <= MAX_SOCKET_PATH) return callback(socket);
  const previousFolder = process.cwd();
  process.chdir(folder);
  try {
    return callback(SOCKET_NAME);
  } finally {
    process.chdir(previousFolder);
  }
}

const ACCEPTED = "taken";
const CLOSING = "ending";
const NOTICE_DELAY_MS = 2000;
const NO_RESPONSE_MESSAGE =
  "Zanquill is already open, but its window isn't responding. Waiting for it to respond or close.";

/**
 * Passes the command line to the running instance. Returns false if there is none. If the instance is
 * closing, waits until it has closed, and then returns false.
 */
export async function passToRunningInstance(folder: string, argv: readonly string[]): Promise<boolean> {
  let response = "";
  const timer = setTimeout(() => {
    if (!response) console.log(NO_RESPONSE_MESSAGE);
  }, NOTICE_DELAY_MS);
  try {
    const connection = withSocketAddress(folder, (address) => createConnection(address));
    // Mark the end with a line break, because Windows can't close only one side of a pipe.
    connection.write(`${JSON.stringify(argv)}\n`);
    for await (const piece of connection) {
      response += piece;
      if (response === CLOSING) console.log("Waiting for the previous window to save its last changes.");
    }
  } catch {}
  clearTimeout(timer);
  return response === ACCEPTED;
}

/** Resolves to false if the socket already exists, even if it was left behind. */
const listen = (server: Server, folder: string) =>
  new Promise<boolean>((resolve, reject) => {
    server.once("error", (error) =>
      "code" in error && error.code === "EADDRINUSE" ? resolve(false) : reject(error),
    );
    withSocketAddress(folder, (address) => server.listen(address, () => resolve(true)));
  });

/**
 * Allows only one instance for each data folder. A second one passes its command line to the first and gets
 * false. If the first is closing, the second one waits, and then takes over.
 */
export async function lockInstance(
  folder: string,
  argv: readonly string[],
  onSecondStart: (argv: string[]) => boolean | Promise<boolean>,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const socket = join(folder, SOCKET_NAME);
  const server = createServer((connection) => {
    // Ignore errors, because the other process may exit before it gets the response.
    connection.on("error", () => {});
    const lines = createInterface({ input: connection }).on("error", () => {});
    lines.once("line", async (line) => {
      try {
        const parsedLine: unknown = JSON.parse(line);
        const secondArgv = Array.isArray(parsedLine)
          ? parsedLine.filter((argument) => typeof argument === "string")
          : [];
        if (await onSecondStart(secondArgv)) connection.end(ACCEPTED);
        else connection.write(CLOSING);
      } catch {
        connection.destroy();
      }
    });
  });

  if (!(await listen(server, folder))) {
    if (await passToRunningInstance(folder, argv)) return false;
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
