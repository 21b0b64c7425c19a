import { timingSafeEqual } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { createServer, type RequestListener, type Server, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";

const PAGE_HEADERS = {
  "Content-Type": "text/html; charset=utf-8",
  "Cache-Control": "no-store",
  Connection: "close",
  "Referrer-Policy": "no-referrer",
  "X-Content-Type-Options": "nosniff",
  "Content-Security-Policy":
    "default-src 'none'; style-src 'unsafe-inline'; base-uri 'none'; form-action 'none'",
};

const SOCKET_TABLES = ["/proc/net/tcp", "/proc/net/tcp6"];
const ESTABLISHED = "01";
const ROOT_USER_ID = 0;

/**
 * An error during the sign-in in the browser. `code` is the identity provider's error code, if it sent one.
 */
export class OAuthCallbackError extends Error {
  override name = "OAuthCallbackError";
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

export interface LoopbackListener {
  port: number;
  redirectUri: string;
  /** Stops listening. A running `waitForCode` continues until it times out. */
  close(): void;
  waitForCode(state: string, timeoutMs: number): Promise<string>;
}

const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

export const page = (title: string, message: string) => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="color-scheme" content="light dark">
<title>${escapeHtml(title)}</title>
<style>
  :root { color-scheme: light dark; }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; font: 15px/1.5 system-ui, sans-serif;
    background: light-dark(#f7f7f8, #121113); color: light-dark(#1b1a1d, #efeef1); }
  main { max-width: 22rem; margin: 1rem; padding: 2rem; text-align: center; border-radius: 12px;
    background: light-dark(#fff, #1b1a1d); border: 1px solid light-dark(#e3e2e6, #323035); }
  small { letter-spacing: 0.14em; text-transform: uppercase; color: light-dark(#67656d, #a3a1a9); }
  h1 { margin: 0.75rem 0 0.25rem; font-size: 1.25rem; }
  p { margin: 0; color: light-dark(#67656d, #a3a1a9); }
</style>
</head>
<body><main><small>Zanquill</small><h1>${escapeHtml(title)}</h1><p>${escapeHtml(message)}</p></main></body>
</html>
`;

const sendPage = (response: ServerResponse, status: number, title: string, message: string) =>
  response.writeHead(status, PAGE_HEADERS).end(page(title, message));

/** Compares in constant time, to prevent timing attacks. */
export function safeEqual(a: string, b: string) {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}

/** Reads the port from an address such as "0100007F:1F90". */
const parsePort = (address = "") => Number.parseInt(address.split(":")[1] ?? "", 16);

/** Parses the connections in one of Linux's socket tables. */
function readSocketTable(file: string) {
  const [, ...lines] = readFileSync(file, "latin1").trim().split("\n");
  return lines.map((line) => {
    const [, localAddress, remoteAddress, state, , , , userId] = line.trim().split(/\s+/);
    return {
      localPort: parsePort(localAddress),
      remotePort: parsePort(remoteAddress),
      isEstablished: state === ESTABLISHED,
      userId: Number(userId),
    };
  });
}

/** Returns the id of the user who owns the connection between two local ports. */
function findConnectionOwner(localPort = 0, remotePort = 0): number | undefined {
  const connections = SOCKET_TABLES.filter((file) => existsSync(file)).flatMap(readSocketTable);
  const connection = connections.find(
    (it) => it.isEstablished && it.localPort === localPort && it.remotePort === remotePort,
  );
  return connection?.userId;
}

/**
 * Checks that the callback comes from a program of the user who runs the application. Others can see the
 * sign-in URL in the process list, and could finish the sign-in with their own account. If the browser runs
 * outside this system, for example on the host of a virtual machine, only this side of the connection is
 * listed, and the callback is accepted.
 */
function isFromOwnUser({ remotePort, localPort }: Socket): boolean {
  if (process.platform !== "linux") return true;
  const ownerId = findConnectionOwner(remotePort, localPort) ?? findConnectionOwner(localPort, remotePort);
  return ownerId === ROOT_USER_ID || ownerId === process.getuid?.();
}

const listenOn = (server: Server, port: number, host: string) =>
  new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, host, () => {
      server.off("error", reject);
      resolve();
    });
  });

function stopServers(servers: Server[]) {
  for (const server of servers) {
    server.close();
    server.closeAllConnections();
  }
}

const isPortInUse = (error: unknown) =>
  error instanceof Error && "code" in error && error.code === "EADDRINUSE";

/** Listens on a port, on both IPv4 and IPv6 if available. With port 0, the system chooses one. */
async function bindPort(requestedPort: number, handler: RequestListener) {
  const ipv4Server = createServer(handler);
  await listenOn(ipv4Server, requestedPort, "127.0.0.1");
  const { port } = ipv4Server.address() as AddressInfo;
  const ipv6Server = createServer(handler);
  try {
    await listenOn(ipv6Server, port, "::1");
    return { port, servers: [ipv4Server, ipv6Server] };
  } catch (error) {
    if (!isPortInUse(error)) return { port, servers: [ipv4Server] };
    // Another program uses this port on IPv6. Browsers try IPv6 first, so that program would get the callback.
    stopServers([ipv4Server]);
    throw error;
  }
}

/** Listens on the first free port. */
async function bindAny(ports: readonly number[], handler: RequestListener) {
  let lastError: unknown;
  for (const port of ports) {
    try {
      return await bindPort(port, handler);
    } catch (error) {
      lastError = error;
    }
  }
  const reason = lastError instanceof Error ? lastError.message : String(lastError);
  throw new OAuthCallbackError(
    "port_unavailable",
    `No sign-in port is free (${ports.join(", ")}): ${reason}`,
  );
}

/** Starts a local server that receives the callback from the identity provider. */
export async function startLoopback(
  ports: readonly number[],
  callbackPath = "/callback",
): Promise<LoopbackListener> {
  let isCompleted = false;
  let pendingSignIn: { state: string; settle(result: string | OAuthCallbackError): void } | undefined;

  const handler: RequestListener = (request, response) => {
    const url = URL.parse(request.url ?? "", "http://localhost");
    if (request.method !== "GET" || url?.pathname !== callbackPath || isCompleted || !pendingSignIn) {
      sendPage(response, 404, "Not found", "Zanquill uses this address while you sign in.");
      return;
    }
    const query = url.searchParams;
    if (!safeEqual(query.get("state") ?? "", pendingSignIn.state) || !isFromOwnUser(request.socket)) {
      sendPage(
        response,
        400,
        "Sign-in link not recognised",
        "Start the sign-in again from the Zanquill app.",
      );
      return;
    }
    isCompleted = true;
    const error = query.get("error");
    const code = query.get("code");
    const result =
      code && !error
        ? code
        : new OAuthCallbackError(
            error || "missing_code",
            query.get("error_description")?.slice(0, 300) || error || "No authorization code",
          );
    // Wait until the page has been sent, because `settle` closes the connections.
    const { settle } = pendingSignIn;
    response.once("close", () => settle(result));
    if (typeof result === "string") {
      sendPage(response, 200, "You're signed in", "Close this tab and go back to Zanquill.");
    } else {
      sendPage(response, 400, "Sign-in didn't finish", "Close this tab and try again in Zanquill.");
    }
  };
  const { port, servers } = await bindAny(ports, handler).catch((failure) => {
    if (!signedOutServers.some((server) => server.listening)) throw failure;
    // Stop the signed-out page only if no port is free, because the browser may still be about to load it.
    stopServers(signedOutServers);
    return bindAny(ports, handler);
  });

  const close = () => stopServers(servers);
  return {
    port,
    redirectUri: `http://localhost:${port}${callbackPath}`,
    close,
    waitForCode: (state, timeoutMs) =>
      new Promise((resolve, reject) => {
        const settle = (result: string | OAuthCallbackError) => {
          clearTimeout(timer);
          close();
          if (typeof result === "string") resolve(result);
          else reject(result);
        };
        const timer = setTimeout(() => {
          isCompleted = true;
          settle(new OAuthCallbackError("timeout", "Sign-in timed out. Start it again from Zanquill."));
        }, timeoutMs);
        pendingSignIn = { state, settle };
      }),
  };
}

/** The servers of the signed-out page. */
let signedOutServers: Server[] = [];

/**
 * Serves the page that the identity provider opens after signing out, and returns its URL. The server stops once the
 * page has loaded.
 */
export async function serveSignedOutPage(ports: readonly number[], timeoutMs = 120_000): Promise<string> {
  // Free the port of the last sign-out. Otherwise, two sign-outs would leave no port for the next sign-in.
  stopServers(signedOutServers);
  const { port, servers } = await bindAny(ports, (request, response) => {
    const path = URL.parse(request.url ?? "", "http://localhost")?.pathname;
    if (request.method !== "GET" || path !== "/signed-out") {
      sendPage(response, 404, "Not found", "This page doesn't exist.");
      return;
    }
    sendPage(response, 200, "You're signed out", "Close this tab.");
    setTimeout(() => stopServers(servers), 100);
  });
  signedOutServers = servers;
  setTimeout(() => stopServers(servers), timeoutMs).unref();
  return `http://localhost:${port}/signed-out`;
}
