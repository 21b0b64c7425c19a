/** Opens pages with new sample data, and saves a screenshot of each. */
import { mkdirSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { parseArgs } from "node:util";
import { type BrowserContext, chromium, type Page } from "playwright-core";
import { PEOPLE, WORKSPACES } from "#service/kernel/service.ts";
import { startService } from "#service/server.ts";
import { createFakeBridge } from "#testing/fake-bridge.ts";
import { ensureBrowser } from "./lib/browser.ts";
import { serveBuiltPage, serveGallery } from "./lib/page-build.ts";
import { exitWithError, findTool } from "./lib/system.ts";
import { delaysResponse, parseFault } from "./look/faults.ts";
import { runSteps } from "./look/steps.ts";
import { createQuietWaiter, printPageErrors } from "./look/watch.ts";

const USAGE = `npm run look -- /leads [/sellers …] [options]
  --layout sleek,aura      --theme dark,light    --scheme ID          --size 1440x900
  --role ${Object.keys(PEOPLE).join("|")}|none
  --workspace ${Object.keys(WORKSPACES).join("|")}
  --flip amazon=throttled,jobs=failing           switches of the sample service
  --full        the full height of the page      --gallery            the component gallery
  --contrast    in the system's colors, like the high-contrast mode of Windows
  --out FOLDER  or FILE.png for one screenshot   --now TIME           the sample service's current time
  --fault "/leads 500"   also "/leads silent" (no response), "/keepa/* slow" (3 s), 'POST /leads 409 {"detail":"No"}'
  --do "press:g r; click:text=Save; type:#q=abc; hover:.row; wait:500"   before the screenshot;
       "upload:costs.csv" uses a file field, "upload:text=Import=costs.csv" a button that asks for a file`;

interface Screenshot {
  path: string;
  layout: string;
  theme: string;
}

/** How many screenshots to take at the same time. */
const MAX_PARALLEL = 3;
/** The maximum height with --full, in pixels, because a list can be endless. */
const MAX_HEIGHT = 8000;

const { values: options, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    layout: { type: "string", default: "sleek" },
    theme: { type: "string", default: "dark" },
    scheme: { type: "string", default: "mono" },
    size: { type: "string", default: "1440x900" },
    role: { type: "string", default: "owner" },
    workspace: { type: "string", default: "live" },
    full: { type: "boolean", default: false },
    gallery: { type: "boolean", default: false },
    contrast: { type: "boolean", default: false },
    out: { type: "string", default: ".cache/look" },
    fault: { type: "string", multiple: true, default: [] },
    now: { type: "string" },
    flip: { type: "string" },
    do: { type: "string", default: "" },
    help: { type: "boolean", default: false },
  },
});
const GALLERY = "/design-system";
/**
 * With --gallery, the gallery comes first and other paths are optional. Without it, at least one
 * path is required.
 */
const paths = options.gallery ? [GALLERY, ...positionals] : positionals;
if (options.help || paths.length === 0) {
  console.log(USAGE);
  process.exit(options.help ? 0 : 1);
}

/**
 * "800x600" becomes 800 and 600. The defaults only replace a missing part, so "800" means 800x900.
 * Text that isn't a number becomes NaN, which fails the `> 0` checks below.
 */
const [width = 1440, height = 900] = options.size.split("x").map(Number);
const person = PEOPLE[options.role as keyof typeof PEOPLE];
const workspace = WORKSPACES[options.workspace as keyof typeof WORKSPACES];
// "none" is the only role that may have no person. It leads to an empty token, email and name
// further down.
if (!workspace || (!person && options.role !== "none")) exitWithError(USAGE);
const faults = options.fault.map((text) => parseFault(text) ?? exitWithError(USAGE));

const layouts = options.layout.split(",");
const themes = options.theme.split(",");
const isValid =
  paths.every((path) => path.startsWith("/")) &&
  layouts.every((layout) => ["sleek", "aura"].includes(layout)) &&
  themes.every((theme) => ["dark", "light"].includes(theme)) &&
  width > 0 &&
  height > 0;
if (!isValid) exitWithError(USAGE);

/**
 * One entry for each combination: two paths, two layouts and one theme make four.
 * `takeScreenshots` empties this list as it works.
 */
const screenshots: Screenshot[] = [];
for (const path of paths) {
  for (const layout of layouts) {
    for (const theme of themes) screenshots.push({ path, layout, theme });
  }
}
const isOneFile = options.out.endsWith(".png");
if (isOneFile && screenshots.length > 1)
  exitWithError("To save several screenshots, --out must be a folder.");

/**
 * Makes the window as tall as the page. Otherwise, sticky rows would appear in the middle of the screenshot.
 */
async function showWholePage(page: Page, waitUntilQuiet: () => Promise<void>) {
  let pageHeight = height;
  async function resize(newHeight: number) {
    await page.setViewportSize({ width, height: newHeight });
    await waitUntilQuiet();
  }
  // Content that appears later can change the height, so measure again until it's stable. Each time, go back
  // to the original size first, because a page is never shorter than its window.
  for (let rounds = 0, previousHeight = 0; pageHeight !== previousHeight && rounds < 5; rounds++) {
    // For a page 2400 pixels high and a window of 900, the first round measures 2400 and the
    // second measures 2400 again, which ends the loop. Starting `previousHeight` at 0 makes sure
    // that the first round runs. After five rounds, the last height is used even if it's still
    // changing.
    previousHeight = pageHeight;
    await resize(height);
    // An endless list measures 8000 in each round, so the limit also makes the height stable.
    pageHeight = Math.min(MAX_HEIGHT, await page.evaluate(() => document.documentElement.scrollHeight));
    await resize(pageHeight);
  }
}

async function saveScreenshot(context: BrowserContext, { path, layout, theme }: Screenshot) {
  const page = await context.newPage();
  // The workspace is stored under the person's email, so the key has to match the email that the
  // fake bridge gets below.
  const storedSettings = {
    [`zq.desktop.org.v1:${person?.email ?? ""}`]: workspace.id,
    "zq-ui-layout": JSON.stringify({ layout, changedAt: Date.now(), synced: false }),
    "zq-layout-theme": JSON.stringify({ tide: theme, aura: theme }),
    "zq-color-scheme": options.scheme,
    "zq-theme": theme,
  };
  await page.addInitScript((entries) => {
    // Skip label previews. They're iframes that can't access localStorage.
    if (window !== top) return;
    // This script runs again on each navigation. Filling in only the missing entries keeps a
    // setting that the page or a step of --do has changed since.
    for (const [key, value] of Object.entries(entries))
      if (!localStorage.getItem(key)) localStorage.setItem(key, value);
  }, storedSettings);
  // Playwright sends the function's source to the page, so the values it needs must go along as
  // one argument.
  await page.addInitScript(createFakeBridge, {
    serviceUrl: service.origin,
    token,
    email: person?.email ?? "",
    name: person?.name ?? "",
  });

  // Turns each run of characters that don't suit a file name into one "-": "/leads/12?tab=a"
  // becomes "leads-12-tab-a".
  const name = path === "/" ? "home" : path.slice(1).replace(/[^\w.-]+/g, "-");
  // Both calls add listeners to the page, so they have to come before `goto`. Otherwise, the first
  // requests and errors would go unnoticed.
  printPageErrors(page, `${name}-${layout}-${theme}`, faults);
  const waitUntilQuiet = createQuietWaiter(page, faults);
  await page.goto(path === GALLERY ? galleryServer!.url : pageServer?.origin + path);
  await waitUntilQuiet();
  // Wait for the heading. On a busy machine, the page may not have sent any requests yet.
  await page.waitForSelector("h1", { state: "attached", timeout: 10_000 }).catch(() => {});
  await waitUntilQuiet();
  // The steps run on a settled page, so that they find its elements. They can cause new requests,
  // hence the second wait.
  await runSteps(page, options.do);
  if (options.do) await waitUntilQuiet();
  // Wait for the loading indicators too, because some content appears a while after its requests have
  // finished.
  if (path !== GALLERY && !faults.some(delaysResponse))
    await page.waitForSelector("[aria-busy=true]", { state: "detached", timeout: 5000 }).catch(() => {});
  // Measure only after the steps and the loading, because both can change the height.
  if (options.full) await showWholePage(page, waitUntilQuiet);
  const file = isOneFile ? options.out : join(options.out, `${name}-${layout}-${theme}.png`);
  mkdirSync(dirname(file), { recursive: true });
  await page.screenshot({ path: file, animations: "disabled" });
  console.log(relative("", file));
}

/**
 * These don't depend on each other, so they start together. The servers for the page and the
 * gallery stay undefined if no path needs them, which is why they're closed with `?.` at the end.
 */
const [service, pageServer, galleryServer, browser] = await Promise.all([
  startService({ port: 0, size: "large", ...(options.now && { clock: options.now }) }),
  positionals.length > 0 ? serveBuiltPage() : undefined,
  options.gallery ? serveGallery() : undefined,
  chromium.launch({
    // Use this browser if it's installed, because it takes the same screenshots with less work.
    executablePath: findTool("chromium-headless-shell") ?? ensureBrowser(),
    chromiumSandbox: process.getuid?.() !== 0,
    // Allow requests to other origins, because here the page calls the sample service directly, without the
    // host.
    args: ["--disable-web-security", "--hide-scrollbars"],
  }),
]);
// "amazon=throttled,jobs=failing" becomes an object with `amazon` set to "throttled" and `jobs`
// set to "failing".
if (options.flip)
  service.control.flip(Object.fromEntries(options.flip.split(",").map((it) => it.split("="))));
/**
 * `saveScreenshot` reads this variable, so it must be set before the first screenshot starts.
 */
const token = person ? await fetchToken() : "";

for (const fault of faults) service.control.fault(fault);

async function fetchToken(): Promise<string> {
  const response = await fetch(`${service.origin}/api/v1/auth/dev-token`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(person),
  });
  const { access_token } = await response.json();
  return access_token;
}

async function takeScreenshots() {
  // Several calls of this function share the list. `shift` removes an entry without waiting, so no
  // two calls get the same one. With five screenshots, three start at once, and each call that
  // finishes takes the next. A call that finds the list empty returns.
  for (let screenshot = screenshots.shift(); screenshot; screenshot = screenshots.shift()) {
    // Each screenshot gets its own context and so an empty localStorage. Otherwise, the layout and
    // theme of an earlier screenshot would stay, because existing entries aren't overwritten.
    const context = await browser.newContext({
      viewport: { width, height },
      colorScheme: screenshot.theme === "light" ? "light" : "dark",
      reducedMotion: "reduce",
      forcedColors: options.contrast ? "active" : "none",
    });
    // A failed screenshot doesn't stop the others. Setting `exitCode` instead of exiting lets them
    // finish, and the command still reports the failure.
    await saveScreenshot(context, screenshot).catch((error) => {
      console.error(error);
      process.exitCode = 1;
    });
    await context.close();
  }
}

try {
  await Promise.all(Array.from({ length: MAX_PARALLEL }, takeScreenshots));
} finally {
  // Close everything even after an error, because a running server or browser would keep this
  // process alive.
  await Promise.all([browser.close(), service.close(), pageServer?.close(), galleryServer?.close()]);
}
