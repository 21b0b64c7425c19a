/** Starts the host from its sources, in the browser that `ZQ_BROWSER` names. */
import { fileURLToPath } from "node:url";
import { startHost } from "#main/main.ts";
import { createChromiumShell } from "#shell/chromium/shell.ts";
import packageJson from "../package.json" with { type: "json" };
import { zanquillBridge } from "../src/bridge/bridge.ts";
import { ensureBrowser } from "./lib/browser.ts";

const root = fileURLToPath(new URL("..", import.meta.url));

const shell = createChromiumShell({
  name: packageJson.productName,
  version: packageJson.version,
  packaged: false,
  execPath: process.execPath,
  argv: process.argv.slice(2),
  resources: root,
  userData: process.env.ZQ_USER_DATA,
  browser: ensureBrowser(),
  headless: process.env.ZQ_HEADLESS === "1",
  debuggable: process.env.ZQ_DEBUGGABLE === "1",
});

await startHost({ shell, bridge: zanquillBridge, pages: process.env.ZQ_PAGES ?? `${root}dist/page` });
