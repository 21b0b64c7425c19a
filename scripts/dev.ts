/**
 * Opens the application from Vite's development server. When you edit the sources, the page updates and the
 * service restarts.
 */
import { join } from "node:path";
import { createServer } from "vite";
import { ensureBrowser } from "./lib/browser.ts";
import { hasDisplay } from "./lib/display.ts";
import { exitIfRunning } from "./lib/exit-if-running.ts";
import { ensureService, LAST_USER_FILE } from "./lib/sample-service.ts";
import { exitWithError } from "./lib/system.ts";

const root = join(import.meta.dirname, "..");

if (!hasDisplay()) exitWithError('There is no display. Use "npm run look" to save screenshots without one.');
ensureBrowser();
await exitIfRunning();
// Exit normally until the host handles these signals itself, so that the service stops too.
const SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"];
const exit = () => process.exit();
for (const signal of SIGNALS) process.on(signal, exit);
await ensureService({ isWatched: true });
const { ZQ_API_ORIGIN } = process.env;
if (ZQ_API_ORIGIN) process.env.VITE_API_URL = ZQ_API_ORIGIN;
const server = await createServer({ root: `${root}/web`, configFile: `${root}/vite.config.ts` });
await server.listen();
server.printUrls();

process.env.ZQ_DEV_SERVER_URL = server.resolvedUrls?.local[0];
process.env.ZQ_SIGN_IN = LAST_USER_FILE;
await import("./run-host.ts");
for (const signal of SIGNALS) process.off(signal, exit);
