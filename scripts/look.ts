/** Opens pages signed in, on fresh sample data, and saves a picture of each. */
import { mkdirSync } from "node:fs";
import { dirname, relative } from "node:path";
import { parseArgs } from "node:util";
import { type Browser, chromium, type Page } from "playwright-core";
import { PEOPLE, WORKSPACES } from "#service/kernel/service.ts";
import { startService } from "#service/server.ts";
import { bridgeStandIn } from "#testing/bridge-stand-in.ts";
import { ensureBrowser } from "./lib/browser.ts";
import { pageServer } from "./lib/page-server.ts";
import { giveUp } from "./lib/system.ts";

const USAGE = `npm run look -- /leads [/sellers …] [options]
  --layout sleek,aura      --theme dark,light    --scheme ID          --size 1440x900
  --role ${Object.keys(PEOPLE).join("|")}|none
  --workspace ${Object.keys(WORKSPACES).join("|")}
  --flip amazon=throttled,jobs=failing           switches of the sample service
  --full      the whole height of the page       --gallery            the component gallery
  --out FILE  where to save (one picture)        --now TIME           what the sample service takes for now
  --do "press:g r; click:text=Save; type:#q=abc; hover:.row; wait:500"   before the picture is taken`;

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
    out: { type: "string" },
    now: { type: "string" },
    flip: { type: "string" },
    do: { type: "string", default: "" },
    help: { type: "boolean", default: false },
  },
});
const GALLERY = "/design-system";
const paths = options.gallery ? [GALLERY, ...positionals] : positionals;
if (options.help || paths.length === 0) {
  console.log(USAGE);
  process.exit(options.help ? 0 : 1);
}

const [width = 1440, height = 900] = options.size.split("x").map(Number);
const person = PEOPLE[options.role as keyof typeof PEOPLE];
const workspace = WORKSPACES[options.workspace as keyof typeof WORKSPACES];
if (!workspace || (!person && options.role !== "none")) giveUp(USAGE);

/** Waits until no request has been under way for a moment. */
function quiet(page: Page, { still = 300, atMost = 20_000 } = {}): () => Promise<void> {
  const open = new Set<unknown>();
  let since = Date.now();
  const end = (request: unknown) => {
    open.delete(request);
    since = Date.now();
  };
  page.on("request", (request) => open.add(request));
  page.on("requestfinished", end);
  page.on("requestfailed", end);
  return async () => {
    const started = Date.now();
    since = started;
    while (Date.now() - started < atMost && (open.size > 0 || Date.now() - since < still))
      await page.waitForTimeout(50);
    await page.evaluate(() => document.fonts.ready.then(() => {}));
  };
}

async function act(page: Page, steps: string) {
  for (const step of steps.split(";").map((text) => text.trim())) {
    if (!step) continue;
    const [, verb, rest = ""] = /^(\w+):(.*)$/s.exec(step) ?? [];
    const cut = rest.lastIndexOf("=");
    if (verb === "press") for (const key of rest.split(" ")) await page.keyboard.press(key);
    else if (verb === "click") await page.locator(rest).first().click({ timeout: 5000 });
    else if (verb === "hover") await page.locator(rest).first().hover({ timeout: 5000 });
    else if (verb === "type")
      await page
        .locator(rest.slice(0, cut))
        .first()
        .fill(rest.slice(cut + 1));
    else if (verb === "wait") await page.waitForTimeout(Number(rest));
    else throw new Error(`--do doesn't know "${step}"`);
  }
}

/** What goes wrong in the page, each thing said once. */
function report(page: Page, title: string) {
  const said = new Set<string>();
  const say = (text: string) => {
    if (!said.has(text)) console.log(`  ${title}: ${text}`);
    said.add(text);
  };
  page.on("console", (message) => {
    if (message.type() === "error" && !message.text().startsWith("Failed to load resource"))
      say(message.text());
  });
  page.on("pageerror", (error) => say(error.stack ?? error.message));
  page.on("requestfailed", (request) => {
    const reason = request.failure()?.errorText ?? "failed";
    if (reason !== "net::ERR_ABORTED") say(`${request.method()} ${request.url()}: ${reason}`);
  });
  page.on("response", async (response) => {
    if (response.status() < 400 || response.status() === 504) return;
    const text = await response.text().catch(() => "");
    say(`${response.request().method()} ${response.url()}: ${response.status()} ${text.slice(0, 1000)}`);
  });
}

async function picture(browser: Browser, path: string, layout: string, theme: string) {
  const context = await browser.newContext({
    viewport: { width, height },
    colorScheme: theme === "light" ? "light" : "dark",
    reducedMotion: "reduce",
  });
  const page = await context.newPage();
  const stored = {
    "zq.desktop.org.v1": workspace.id,
    "zq-ui-layout": JSON.stringify({ layout, changedAt: Date.now(), synced: false }),
    "zq-layout-theme": JSON.stringify({ tide: theme, aura: theme }),
    "zq-color-scheme": options.scheme,
    "zq-theme": theme,
  };
  await page.addInitScript((entries) => {
    for (const [key, value] of Object.entries(entries))
      if (!localStorage.getItem(key)) localStorage.setItem(key, value);
  }, stored);
  await page.addInitScript(bridgeStandIn, {
    serviceUrl: service.origin,
    token,
    email: person?.email ?? "",
    name: person?.name ?? "",
  });

  const name = path === "/" ? "home" : path.slice(1).replace(/[^\w.-]+/g, "-");
  report(page, `${name}-${layout}-${theme}`);
  const settled = quiet(page);
  // The page server answers 504 while it takes up a package that it hasn't met before.
  let stale = true;
  page.on("response", (response) => {
    stale ||= response.status() === 504;
  });
  for (let tries = 0; stale && tries < 4; tries++) {
    stale = false;
    await page.goto(path === GALLERY ? `${pages}/gallery.html` : pages + path);
    await settled();
  }
  await act(page, options.do);
  if (options.do) await settled();
  // What is still loading may need longer than its requests.
  if (path !== GALLERY)
    await page.waitForSelector("[aria-busy=true]", { state: "detached", timeout: 5000 }).catch(() => {});
  const file = options.out ?? `.cache/look/${name}-${layout}-${theme}.png`;
  mkdirSync(dirname(file), { recursive: true });
  await page.screenshot({ path: file, fullPage: options.full, animations: "disabled" });
  console.log(relative("", file));
  await context.close();
}

const [service, pages, browser] = await Promise.all([
  startService({ port: 0, size: "large", ...(options.now && { clock: options.now }) }),
  pageServer(),
  chromium.launch({
    executablePath: ensureBrowser(),
    chromiumSandbox: process.getuid?.() !== 0,
    // The page talks to the sample service by itself here.
    args: ["--disable-web-security", "--hide-scrollbars"],
  }),
]);
if (options.flip)
  service.control.flip(Object.fromEntries(options.flip.split(",").map((it) => it.split("="))));
const signIn = person && {
  method: "POST",
  headers: { "content-type": "application/json" },
  body: JSON.stringify(person),
};
const token: string = signIn
  ? (await (await fetch(`${service.origin}/api/v1/auth/dev-token`, signIn)).json()).access_token
  : "";

const pictures = paths.flatMap((path) =>
  options.layout
    .split(",")
    .flatMap((layout) => options.theme.split(",").map((theme) => [path, layout, theme] as const)),
);
try {
  const results = await Promise.allSettled(pictures.map((picked) => picture(browser, ...picked)));
  for (const result of results)
    if (result.status === "rejected") {
      console.error(result.reason);
      process.exitCode = 1;
    }
} finally {
  await Promise.all([browser.close(), service.close()]);
}
