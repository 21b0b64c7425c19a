import { once } from "node:events";
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { connect, type Launched, type LaunchOptions, launch, startHost } from "./launch.ts";

declare const zanquill: ZanquillBridge;

const MIB = 1024 * 1024;

let folder: string;
let service: Server;
let origin: string;
let answer: RequestListener;
let app: Launched | undefined;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "zq-shell-"));
  mkdirSync(join(folder, "page"));
  writeFileSync(join(folder, "page/index.html"), "<!doctype html><title>Mine</title><h1>Page</h1>");
  // What the system would open in the user's browser ends up in a file.
  writeFileSync(join(folder, "opener"), `#!/bin/sh\necho "$1" >> ${folder}/opened\n`);
  chmodSync(join(folder, "opener"), 0o755);
  service = createServer((request, response) => answer(request, response)).listen(0, "127.0.0.1");
  await once(service, "listening");
  origin = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
});
beforeEach(() => {
  rmSync(join(folder, "opened"), { force: true });
});
afterEach(async () => {
  await app?.close();
  app = undefined;
});
afterAll(() => {
  service.close();
  rmSync(folder, { recursive: true, force: true });
});

async function open(options: Partial<LaunchOptions> = {}) {
  const env = { BROWSER: join(folder, "opener"), XDG_CURRENT_DESKTOP: "", ...options.env };
  app = await launch({ service: origin, pages: join(folder, "page"), ...options, env });
  return app;
}

const opened = () => {
  const file = join(folder, "opened");
  return existsSync(file) ? readFileSync(file, "utf8").trim().split("\n") : [];
};

test("bytes arrive whole in both directions, and the window keeps its title", async () => {
  answer = async (request, response) => {
    const body = await buffer(request);
    const start = body.indexOf("\r\n\r\n") + 4;
    response.end(body.subarray(start, body.lastIndexOf("\r\n--")));
  };
  const { page } = await open();
  const sizes = [0, 1000, 3 * MIB + 7];
  const same = await page.evaluate(async (sizes) => {
    const results: boolean[] = [];
    for (const size of sizes) {
      const data = new Uint8Array(size).map((_, i) => (i * 31) ^ (i >> 8));
      const { body } = await zanquill.api.request({
        method: "POST",
        url: `${(await zanquill.app.info()).apiBaseUrl}/api/v1/echo`,
        body: { kind: "form", parts: [{ kind: "file", name: "file", filename: "f", type: "", data }] },
      });
      results.push(body.length === size && body.every((byte, i) => byte === data[i]));
    }
    return results;
  }, sizes);
  expect(same).toEqual([true, true, true]);
  expect(await page.title()).toBe("Zanquill (Development)");
});

describe("a hostile page", () => {
  test("gets nothing from the host that it may not have", async () => {
    const seen: (string | undefined)[] = [];
    answer = (request, response) => {
      if (request.url === "/api/v1/away") return response.writeHead(302, { location: "/api/v1/seen" }).end();
      if (request.url === "/api/v1/large") response.setHeader("content-length", 60 * MIB);
      else seen.push(request.headers.authorization, request.headers.cookie);
      response.end();
    };
    const { page } = await open();
    const ask = (url: string, headers = {}) =>
      page.evaluate(
        ([url, headers]) =>
          zanquill.api.request({ method: "GET", url, headers }).then(
            ({ status }) => String(status),
            (error: Error) => error.message,
          ),
        [url, headers] as const,
      );
    expect(await ask("https://elsewhere.example/api/v1/me")).toBe(
      "Request to a host other than the Zanquill API",
    );
    expect(await ask(`${origin}/internal`)).toBe("Only /api/v1/ paths are allowed");
    expect(await ask(`${origin}/api/v1/../../internal`)).toBe("Only /api/v1/ paths are allowed");
    expect(await ask(`${origin}/api/v1/away`)).toMatch(/fetch failed|redirect/);
    expect(await ask(`${origin}/api/v1/large`)).toBe("Response too large");
    expect(await ask(`${origin}/api/v1/seen`, { authorization: "Bearer forged", cookie: "a=b" })).toBe("200");
    expect(seen).toEqual([undefined, undefined]);
  });

  test("reaches no network and no host from a frame that isn't the app's", async () => {
    answer = (_request, response) => response.writeHead(200, { "access-control-allow-origin": "*" }).end("x");
    const { page } = await open();
    const result = await page.evaluate(async (origin) => {
      const outcome = (work: Promise<unknown>) =>
        work.then(
          () => "reached",
          (error: Error) => error.message,
        );
      const image = new Image();
      image.src = `${origin}/picture.png`;
      const frame = document.createElement("iframe");
      frame.srcdoc = "<p>foreign</p>";
      document.body.append(frame);
      await new Promise((loaded) => frame.addEventListener("load", loaded));
      const { zanquill: inFrame } = frame.contentWindow as unknown as { zanquill: ZanquillBridge };
      return {
        fetch: await outcome(fetch(origin)),
        image: await outcome(image.decode()),
        frame: await outcome(inFrame.auth.state()),
        globals: Object.keys(globalThis).filter((name) => /^(send|receive)/.test(name)),
      };
    }, origin);
    expect(result).toEqual({
      fetch: "Failed to fetch",
      image: "The source image cannot be decoded.",
      frame: "Untrusted IPC sender",
      globals: [],
    });
  });

  test("stays in its window; only safe links reach the system's browser", async () => {
    const { page } = await open();
    const address = page.url();
    await page.evaluate(() => {
      for (const url of ["https://a.example/1", "http://b.example/", "mailto:x@y.example,z@y.example"]) {
        window.open(url);
        const link = Object.assign(document.createElement("a"), { href: url, target: "_blank" });
        document.body.append(link);
        link.click();
      }
      location.href = "https://a.example/2";
    });
    await vi.waitFor(() => expect(opened()).toHaveLength(3), 10_000);
    expect(opened().sort()).toEqual(["https://a.example/1", "https://a.example/1", "https://a.example/2"]);
    await page.evaluate(() => {
      location.href = "http://b.example/";
    });
    await sleep(200);
    expect(page.url()).toBe(address);
    expect(page.context().pages()).toHaveLength(1);
  });
});

test("the page may fill a window of its own to print, without the bridge", async () => {
  const { page } = await open();
  const [popup] = await Promise.all([
    page.waitForEvent("popup"),
    page.evaluate(() => {
      window.open("about:blank")?.document.write("<h1>Label</h1>");
    }),
  ]);
  await popup.getByRole("heading", { name: "Label" }).waitFor();
  expect(await popup.evaluate(() => "zanquill" in globalThis)).toBe(false);
});

test("a page whose process ended is asked about, and reloads", async () => {
  const { page, userData, output } = await open();
  await page.evaluate(() => history.pushState(null, "", "/leads"));
  const inspector = await page.context().newCDPSession(page);
  inspector.send("Page.crash").catch(() => {});
  await vi.waitFor(() => expect(output()).toContain("renderer process gone: reason=crashed"), 10_000);
  const again = await connect(userData);
  await again.page.getByRole("button", { name: "Reload window" }).click();
  await again.page.waitForURL("**/leads");
  expect(await again.page.evaluate(() => zanquill.auth.state())).toMatchObject({ signedIn: false });
});

test("unsaved work holds the window until the user lets go of it", async () => {
  const { page, host } = await open();
  await page.getByRole("heading").click();
  await page.evaluate(() => addEventListener("beforeunload", (event) => event.preventDefault()));
  const quit = async (leave: boolean) => {
    const asked = page.waitForEvent("dialog");
    // The key press isn't over before the question is.
    page.keyboard.press("Control+Q").catch(() => {});
    const dialog = await asked;
    expect(dialog.type()).toBe("beforeunload");
    await (leave ? dialog.accept() : dialog.dismiss());
  };
  await quit(false);
  expect(await page.evaluate(() => document.title)).toBe("Zanquill (Development)");
  const ended = once(host, "exit");
  await quit(true);
  expect(await ended).toEqual([0, null]);
});

test("the menu, its keys, questions, notifications and downloads work", async () => {
  const { page, host } = await open();
  const navigated = () =>
    page.evaluate(() => new Promise((heard) => zanquill.app.onNavigate(({ path }) => heard(path))));
  const [byKey] = await Promise.all([
    navigated(),
    page.waitForTimeout(100).then(() => page.keyboard.press("Control+5")),
  ]);
  expect(byKey).toBe("/leads");

  const openAbout = async () => {
    await page.keyboard.press("Alt");
    await page.getByRole("button", { name: "About Zanquill" }).click();
    await page.getByText("Version").waitFor();
  };
  await openAbout();
  await page.getByRole("button", { name: "OK" }).click();

  await page.evaluate(() => zanquill.notify("Title", "Body"));
  await vi.waitFor(async () => expect(await page.evaluate(() => Notification.permission)).toBe("denied"));

  const [download] = await Promise.all([
    page.waitForEvent("download"),
    page.evaluate(() => {
      const href = URL.createObjectURL(new Blob(["a,b"]));
      Object.assign(document.createElement("a"), { href, download: "export.csv" }).click();
    }),
  ]);
  expect(download.suggestedFilename()).toBe("export.csv");
  expect(readFileSync(await download.path(), "utf8")).toBe("a,b");

  // Closing the window under a question is no failure.
  await openAbout();
  const ended = once(host, "exit");
  await page.close();
  expect(await ended).toEqual([0, null]);
});

test("a save that is under way when the window closes still ends", async () => {
  let saved = false;
  answer = async (request, response) => {
    for await (const _ of request);
    await sleep(800);
    saved = !response.destroyed;
    response.end();
  };
  const { page, host } = await open();
  const started = once(service, "request");
  page
    .evaluate(
      (url) => zanquill.api.request({ method: "POST", url, body: { kind: "json", text: "{}" } }),
      `${origin}/api/v1/leads`,
    )
    .catch(() => {});
  await started;
  const ended = once(host, "exit");
  await page.close();
  await ended;
  expect(saved).toBe(true);
});

test("a second start hands over its link and ends", async () => {
  const { page, userData } = await open();
  const asked = page.evaluate(
    () => new Promise<unknown>((heard) => zanquill.app.onNavigate((message) => heard(message))),
  );
  const second = startHost({
    service: origin,
    userData,
    args: ["zanquill-dev://open?path=%2Fleads%3Fstage%3Dnew"],
  });
  expect(await once(second.host, "exit")).toEqual([0, null]);
  expect(await asked).toEqual({ path: "/leads", query: { stage: "new" } });
});
