import { createHash } from "node:crypto";
import { chmodSync, mkdirSync, rmSync } from "node:fs";
import { createConnection, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";

/** The longest path that a socket may have everywhere. */
const MAX_SOCKET_PATH = 100;

function address(folder: string): string {
  const name = createHash("sha256").update(folder).digest("hex").slice(0, 24);
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  const socket = join(folder, "instance");
  return socket.length <= MAX_SOCKET_PATH ? socket : join(tmpdir(), name);
}

/** Gives the command line to the running instance; false when there is none. */
const handOver = (socket: string, argv: readonly string[]) =>
  new Promise<boolean>((resolve) => {
    const connection = createConnection(socket, () => connection.end(JSON.stringify(argv)));
    connection.on("close", (failed) => resolve(!failed));
    connection.on("error", () => {});
    connection.resume();
  });

const listen = (server: Server, socket: string) =>
  new Promise<boolean>((resolve) => {
    server.once("error", () => resolve(false));
    server.listen(socket, () => resolve(true));
  });

/** One instance per data folder. The others hand over their command line and get false. */
export async function lockInstance(
  folder: string,
  argv: readonly string[],
  onSecond: (argv: string[]) => void,
): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const socket = address(folder);
  for (let tries = 0; tries < 3; tries++) {
    const server = createServer({ allowHalfOpen: true }, async (connection) => {
      try {
        const second: unknown = JSON.parse(await text(connection));
        if (Array.isArray(second)) onSecond(second.filter((argument) => typeof argument === "string"));
      } catch {}
      connection.end();
    });
    if (await listen(server, socket)) {
      server.unref();
      if (process.platform !== "win32") chmodSync(socket, 0o600);
      return true;
    }
    if (await handOver(socket, argv)) return false;
    // Left over from an instance that was killed.
    rmSync(socket, { force: true });
  }
  return false;
}
