/** The window with the page from Vite's development server: the page follows its files, the service restarts. */
import { spawn } from "node:child_process";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { createServer } from "vite";
import { ensureBrowser } from "./lib/browser.ts";
import { hasDisplay } from "./lib/display.ts";
import { isServiceUp, STATE_FILE } from "./lib/sample-service.ts";
import { giveUp } from "./lib/system.ts";

const root = join(import.meta.dirname, "..");

if (!hasDisplay()) giveUp('There is no display here. "npm run look" takes pictures without one.');
ensureBrowser();
if (!(await isServiceUp())) {
  const service = spawn(
    process.execPath,
    ["--watch", "--watch-preserve-output", `${root}/service/main.ts`, "--state", STATE_FILE],
    {
      stdio: "inherit",
    },
  );
  process.on("exit", () => service.kill());
  for (const signal of ["SIGINT", "SIGTERM"] as const) process.on(signal, () => process.exit());
  while (!(await isServiceUp())) await sleep(50);
}
const server = await createServer({ root: `${root}/web`, configFile: `${root}/vite.config.ts` });
await server.listen();
server.printUrls();

process.env.ZQ_DEV_SERVER_URL = server.resolvedUrls?.local[0];
process.env.ZQ_SIGN_IN = "1";
await import("./run-host.ts");
