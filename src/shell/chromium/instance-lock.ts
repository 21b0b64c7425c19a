import { createHash } from "node:crypto";
import { chmodSync, mkdirSync, rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { isDiskFull } from "./failed-start.ts";

/** The longest path that a socket may have everywhere. */
const MAX_SOCKET_PATH = 100;

function address(folder: string): string {
  const name = createHash("sha256").update(folder).digest("hex").slice(0, 24);
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  const socket = join(folder, "instance");
  return socket.length <= MAX_SOCKET_PATH ? socket : join(tmpdir(), name);
}

const TAKEN = "taken";

/** Gives the command line to the running instance. False when there is none, or once it has ended. */
export async function handOver(folder: string, argv: readonly string[]): Promise<boolean> {
  const connection = createConnection(address(folder));
  connection.end(JSON.stringify(argv));
  return (await text(connection).catch(() => "")) === TAKEN;
}

const listen = (server: Server, socket: string) =>
  new Promise<boolean>((resolve, reject) => {
    server.once("error", (error) => (isDiskFull(error) ? reject(error) : resolve(false)));
    server.listen(socket, () => resolve(true));
  });

/**
 * One instance per data folder. The others hand over their command line and get false; where the running one no
 * longer takes it because it is ending, they wait for that and take its place.
 */
export async function lockInstance(
  folder: string,
  argv: readonly string[],
  onSecond: (argv: string[]) => boolean,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const socket = address(folder);
  for (let tries = 0; tries < 3; tries++) {
    const server = createServer({ allowHalfOpen: true }, async (connection) => {
      try {
        // The connection stays open for the answer.
        const second: unknown = JSON.parse(await text(connection.iterator({ destroyOnReturn: false })));
        const strings = Array.isArray(second) ? second.filter((word) => typeof word === "string") : [];
        if (onSecond(strings)) connection.end(TAKEN);
      } catch {
        connection.destroy();
      }
    });
    if (await listen(server, socket)) {
      server.unref();
      if (process.platform !== "win32") {
        chmodSync(socket, 0o600);
        process.once("exit", () => rmSync(socket, { force: true }));
      }
      return true;
    }
    if (await handOver(folder, argv)) return false;
    // Left over from an instance that was killed.
    rmSync(socket, { force: true });
  }
  return false;
}
