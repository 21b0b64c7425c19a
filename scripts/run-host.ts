/** Starts the host from source, with the browser that `ZQ_BROWSER` specifies. */
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { DEVELOPMENT_BUILD, getDevelopmentBuild } from "#main/build-config.ts";
import { startHost } from "#main/main.ts";
import { BUCKET_URL, STORAGE_PATH } from "#service/kernel/bucket.ts";
import { Channels } from "#shared/channels.ts";
import { openJsonFile } from "#shared/json-file.ts";
import { lockInstance } from "#shell/chromium/instance-lock.ts";
import { createChromiumShell } from "#shell/chromium/shell.ts";
import packageJson from "../package.json" with { type: "json" };
import { zanquillBridge } from "../src/bridge/bridge.ts";
import { ensureBrowser } from "./lib/browser.ts";
import { buildPage, getPageFolder } from "./lib/page-build.ts";
import { withSampleConsent } from "./lib/sample-consent.ts";
import { waitForService } from "./lib/sample-service.ts";

const root = fileURLToPath(new URL("..", import.meta.url));

const shell = createChromiumShell({
  name: packageJson.productName,
  version: packageJson.version,
  isPackaged: false,
  execPath: process.execPath,
  argv: process.argv.slice(2),
  resources: root,
  userData: process.env.ZQ_USER_DATA,
  browser: ensureBrowser(),
  headless: process.env.ZQ_HEADLESS === "1",
  debuggable: process.env.ZQ_DEBUGGABLE === "1",
});

// The test that started this process has exited without closing the application. Exit immediately, because
// nobody can answer a prompt about unsaved work.
process.on("disconnect", () => process.exit(1));

// Pass the link to the running application. A browser that opens such a link does the same by starting the
// application a second time.
const openExternal = withSampleConsent(shell.openExternal, (query) => {
  const link = `${DEVELOPMENT_BUILD.deepLinkScheme}://integrations${query}`;
  void lockInstance(shell.app.getPath("userData"), [link], () => false);
});

const storageUrl = new URL(STORAGE_PATH, getDevelopmentBuild().apiBaseUrl);
async function fetchFromService(url: string | URL, init?: RequestInit): Promise<Response> {
  await waitForService();
  // The sample service's storage bucket doesn't exist, so the service receives the large files itself.
  return fetch(url === BUCKET_URL ? storageUrl : url, init);
}

const { ZQ_API_ORIGIN, ZQ_CHECK_PAGE, ZQ_PAGES, ZQ_SIGN_IN } = process.env;

// The page may load before the sample service is ready. Withhold the session's state until the user is signed
// in, so that the page shows the splash screen instead of the sign-in page.
const signIn = Promise.withResolvers<void>();
const originalHandle = shell.ipc.handle.bind(shell.ipc);
shell.ipc.handle = (channel, handler) => {
  const isDelayed = ZQ_SIGN_IN && channel === Channels.authState;
  originalHandle(channel, isDelayed ? (...call) => signIn.promise.then(() => handler(...call)) : handler);
};

// The window opens immediately, but only loads the page once `buildPage` has brought it up to date.
const pageCheck = Promise.withResolvers<void>();
const { handleScheme } = shell.session;
shell.session.handleScheme = (scheme, handler) =>
  handleScheme(scheme, (...request) => pageCheck.promise.then(() => handler(...request)));

const pageFolder = ZQ_PAGES ?? getPageFolder(ZQ_API_ORIGIN, join(shell.app.getPath("userData"), "page"));
const auth = await startHost({
  shell: { ...shell, openExternal },
  bridge: zanquillBridge,
  pageFolder,
  fetch: fetchFromService,
});
if (auth && ZQ_CHECK_PAGE) buildPage().then(pageCheck.resolve);
else pageCheck.resolve();
if (ZQ_SIGN_IN && auth) {
  const { owner } = (await import("#service/kernel/samples.ts")).PEOPLE;
  const lastUserFile = openJsonFile(ZQ_SIGN_IN);
  let person: { email: string; name: string } = owner;
  try {
    person = lastUserFile.read() as typeof person;
  } catch {}
  await auth.devSignIn(person.email, person.name).catch(() => {});
  auth.onChange(({ signedIn, endReason, email, name }) => {
    if (!signedIn && endReason !== "signout") return;
    try {
      lastUserFile.write(signedIn ? { email, name } : owner);
    } catch {}
  });
}
signIn.resolve();
