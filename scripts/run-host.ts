/** Starts the host from its sources, in the browser that `ZQ_BROWSER` names. */
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { startHost } from "#main/main.ts";
import { createChromiumShell } from "#shell/chromium/shell.ts";
import packageJson from "../package.json" with { type: "json" };
import { zanquillBridge } from "../src/bridge/bridge.ts";
import { ensureBrowser } from "./lib/browser.ts";
import { pageFor } from "./lib/page-build.ts";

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

const { ZQ_API_ORIGIN, ZQ_PAGES, ZQ_SIGN_IN } = process.env;
const pages = ZQ_PAGES ?? pageFor(ZQ_API_ORIGIN, join(shell.app.path("userData"), "page"));
const auth = await startHost({ shell, bridge: zanquillBridge, pages });
if (ZQ_SIGN_IN && auth) {
  const { PEOPLE } = await import("#service/kernel/samples.ts");
  await auth.devSignIn(PEOPLE.owner.email, PEOPLE.owner.name).catch(() => {});
}
