import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { promisify } from "node:util";
import { constants, gzip } from "node:zlib";
import { handleRequest } from "./kernel/answer.ts";
import { DAY, toIsoDate } from "./kernel/clock.ts";
import { type Control, createControl } from "./kernel/control.ts";
import type { ServiceOptions } from "./kernel/service.ts";
import { openStateFile } from "./kernel/state-file.ts";
import { STATE_FILE_ENDPOINT } from "./kernel/state-file-endpoint.ts";

export interface RunningService {
  origin: string;
  control: Control;
  close(): Promise<void>;
}

interface ServerOptions extends ServiceOptions {
  /** 0 picks a free port. */
  port: number;
  /** The file that keeps the state between runs. Without it, the state is only kept in memory. */
  stateFile?: string;
  /** Returns a promise that the request for this URL has to wait for. */
  waitUntilReady?(url: string): Promise<void> | undefined;
}

/** Starts the sample service on the loopback interface. */
export async function startService(options: ServerOptions): Promise<RunningService> {
  const stateFile = options.stateFile ? openStateFile(options.stateFile, options) : undefined;
  const lastRun = stateFile?.read();
  const control = createControl(options, lastRun?.state);
  if (lastRun) {
    const msAhead = lastRun.savedAt - control.service.clock.now();
    // Continue from the time of the last save, or saved events would be in the future.
    control.advance(Math.max(0, msAhead));
    if (msAhead > DAY)
      console.log(
        `The sample data continues where its last run stopped, on ${toIsoDate(lastRun.savedAt)}, which is in the future. To return to today, delete ${options.stateFile}. This resets the sample data.`,
      );
  }

  const server = createServer(async (incoming, outgoing) => {
    if (incoming.url === STATE_FILE_ENDPOINT) return outgoing.end(options.stateFile);
    try {
      await options.waitUntilReady?.(incoming.url ?? "");
      const response = await handleRequest(control, toRequest(incoming));
      stateFile?.writeSoon(() => control.service);
      if (response) await sendResponse(response, outgoing, incoming);
    } catch (error) {
      if (!outgoing.destroyed) console.error(error);
      outgoing.destroy();
    }
  });
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(options.port, "127.0.0.1", resolve);
  });
  // Save once at the start, to find out whether saving works before anyone needs it.
  stateFile?.writeSoon(() => control.service);
  const flush = () => stateFile?.flush(control.service);
  if (stateFile) process.on("exit", flush);
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    control,
    close: () =>
      new Promise((resolve) => {
        process.off("exit", flush);
        flush();
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

function toRequest(incoming: IncomingMessage): Request {
  const { method = "GET", headers } = incoming;
  const hasBody = method !== "GET" && method !== "HEAD";
  return new Request(`http://127.0.0.1:${incoming.socket.localPort}${incoming.url}`, {
    method,
    headers: Object.entries(headers).map(([name, value]) => [name, String(value)] as [string, string]),
    body: hasBody ? (Readable.toWeb(incoming) as ReadableStream<Uint8Array>) : null,
    ...(hasBody && { duplex: "half" }),
  });
}

const compress = promisify(gzip);
/** Compressing smaller responses takes longer than it saves. */
const MIN_COMPRESSED_BYTES = 16_384;

async function sendResponse(
  response: Response,
  outgoing: ServerResponse,
  { method, headers: requestHeaders }: IncomingMessage,
): Promise<void> {
  let body = Buffer.from(await response.arrayBuffer());
  const headers = Object.fromEntries(response.headers);
  const isText = /json|^text\//.test(headers["content-type"] ?? "");
  if (
    isText &&
    body.length >= MIN_COMPRESSED_BYTES &&
    /\bgzip\b/.test(String(requestHeaders["accept-encoding"]))
  ) {
    body = await compress(body, { level: constants.Z_BEST_SPEED });
    headers["content-encoding"] = "gzip";
  }
  if (response.status !== 204) headers["content-length"] = String(body.length);
  outgoing.writeHead(response.status, headers);
  outgoing.end(method === "HEAD" ? undefined : body);
}
