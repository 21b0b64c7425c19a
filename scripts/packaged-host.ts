/** Starts the host in a package, as run-host.ts does from the sources. The build decides which service it talks to. */
import { join } from "node:path";
import { buildConfig } from "#main/build-config.ts";
import { startHost } from "#main/main.ts";
import { userDataFolder } from "#shell/chromium/app.ts";
import { failStart } from "#shell/chromium/failed-start.ts";
import { createChromiumShell } from "#shell/chromium/shell.ts";
import packageJson from "../package.json" with { type: "json" };
import { zanquillBridge } from "../src/bridge/bridge.ts";
import { BROWSER_MISSING, installedBrowser } from "./lib/browser.ts";

const { productName: name, version } = packageJson;
const { channel } = buildConfig;
const browser = process.env.ZQ_BROWSER || installedBrowser();

if (browser) {
  const shell = createChromiumShell({
    name,
    version,
    packaged: true,
    execPath: process.execPath,
    script: import.meta.filename,
    argv: process.argv.slice(2),
    resources: import.meta.dirname,
    // Each channel has a service of its own, and so a session of its own.
    userData: userDataFolder(channel === "production" ? name : `${name} ${channel}`),
    browser,
    headless: false,
    debuggable: channel === "development" && process.env.ZQ_DEBUGGABLE === "1",
  });
  await startHost({ shell, bridge: zanquillBridge, pages: join(import.meta.dirname, "page") });
} else failStart(BROWSER_MISSING);
