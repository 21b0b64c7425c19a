import { createHash } from "node:crypto";
import { chmodSync, mkdirSync, rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";

const SOCKET = "instance";
/** The longest path that a socket may have everywhere, in bytes. */
const MAX_SOCKET_PATH = 100;

/** Goes to the running instance's address, by its short name where the whole path is too long for a socket. */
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
  "Zanquill is open already, but its window doesn't answer. This start waits until it does, or until it has ended.";

/** Gives the command line to the running instance. False when there is none, or once it has ended. */
export async function handOver(folder: string, argv: readonly string[]): Promise<boolean> {
  let answer = "";
  const timer = setTimeout(() => answer || console.log(NO_ANSWER), PATIENCE_MS);
  try {
    const connection = atAddress(folder, (address) => createConnection(address));
    // A line, since a pipe of Windows can't be closed on one side only.
    connection.write(`${JSON.stringify(argv)}\n`);
    for await (const piece of connection) {
      answer += piece;
      if (answer === ENDING)
        console.log("Waiting for the window that was closed: its last changes are being saved.");
    }
  } catch {}
  clearTimeout(timer);
  return answer === TAKEN;
}

/** False where something is there already, be it left over. */
const listen = (server: Server, folder: string) =>
  new Promise<boolean>((resolve, reject) => {
    server.once("error", (error) =>
      "code" in error && error.code === "EADDRINUSE" ? resolve(false) : reject(error),
    );
    atAddress(folder, (address) => server.listen(address, () => resolve(true)));
  });

/**
 * One instance per data folder. The others hand over their command line and get false; where the running one no
 * longer takes it because it is ending, they wait for that and take its place.
 */
export async function lockInstance(
  folder: string,
  argv: readonly string[],
  onSecond: (argv: string[]) => boolean | Promise<boolean>,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const socket = join(folder, SOCKET);
  const server = createServer((connection) => {
    // The other start may be broken off before it is answered.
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
    // An instance that was killed left it behind.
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
