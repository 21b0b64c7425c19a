/**
 * The development server for the gallery and the bench: one for the whole checkout, shared by all that run at
 * the same time. It starts with the first and ends by itself when nobody has asked for a while.
 */
import { spawn } from "node:child_process";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { portFor } from "./system.ts";

const root = join(import.meta.dirname, "../..");
const port = portFor(root);
const url = `http://127.0.0.1:${port}`;
const IDLE_MS = 10 * 60_000;

const isUp = () =>
  fetch(`${url}/@id/zanquill-root`, { signal: AbortSignal.timeout(5000) })
    .then((answer) => answer.text())
    .then((text) => text === root)
    .catch(() => false);

export async function pageServer(): Promise<string> {
  if (await isUp()) return url;
  spawn(process.execPath, [import.meta.filename], { detached: true, stdio: "ignore" }).unref();
  for (let tries = 0; tries < 150; tries++) {
    await sleep(200);
    if (await isUp()) return url;
  }
  throw new Error(`The page server didn't come up at ${url}.`);
}

async function serve() {
  const { createServer } = await import("vite");
  const server = await createServer({
    root: `${root}/web`,
    configFile: `${root}/vite.config.ts`,
    cacheDir: `${root}/.cache/page-server`,
    optimizeDeps: { entries: ["index.html", "src/**/*.{ts,tsx}", "!**/*.test.*", "!src/testing/**"] },
    // A picture must not change while it is taken.
    server: { port, strictPort: true, hmr: false },
    plugins: [
      {
        name: "idle",
        configureServer({ middlewares }) {
          const end = () => process.exit();
          let timer = setTimeout(end, IDLE_MS);
          middlewares.use((request, response, next) => {
            clearTimeout(timer);
            timer = setTimeout(end, IDLE_MS);
            if (request.url === "/@id/zanquill-root") response.end(root);
            else next();
          });
        },
      },
    ],
  });
  await server.listen();
}

if (import.meta.main) await serve();
