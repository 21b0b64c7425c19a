/** Starts the host of a package. When running from source, run-host.ts does this. */
import { join } from "node:path";
import { buildConfig } from "#main/build-config.ts";
import { startHost } from "#main/main.ts";
import { getUserDataFolder } from "#shell/chromium/app.ts";
import { reportStartError } from "#shell/chromium/failed-start.ts";
import { createChromiumShell } from "#shell/chromium/shell.ts";
import packageJson from "../package.json" with { type: "json" };
import { zanquillBridge } from "../src/bridge/bridge.ts";
import { BROWSER_MISSING_MESSAGE, findInstalledBrowser } from "./lib/browser.ts";

const { productName: name, version } = packageJson;
const { channel } = buildConfig;
const browser = process.env.ZQ_BROWSER || findInstalledBrowser();

if (browser) {
  const shell = createChromiumShell({
    name,
    version,
    isPackaged: true,
    execPath: process.execPath,
    script: import.meta.filename,
    argv: process.argv.slice(2),
    resources: import.meta.dirname,
    // Each channel has its own service, so it needs its own session too.
    userData: getUserDataFolder(channel === "production" ? name : `${name} ${channel}`),
    browser,
    headless: false,
    debuggable: channel === "development" && process.env.ZQ_DEBUGGABLE === "1",
  });
  await startHost({ shell, bridge: zanquillBridge, pageFolder: join(import.meta.dirname, "page") });
} else reportStartError(BROWSER_MISSING_MESSAGE);
