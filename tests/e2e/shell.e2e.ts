/*
 * Drives the running application and checks the boundary between its page, its host process and a
 * local service. The tests share one stage: a test that needs particular replies sets them with
 * respondWith, then calls open and runs code in the page. That code calls the host through the
 * zanquill bridge, and requests that the host lets through arrive at the stage's responder, so a
 * test can compare both ends. Listeners for new windows and downloads start before the action that
 * triggers them, or the event could be missed.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { buffer } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { describe, expect, test, vi } from "vitest";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { connect, startHost } from "./launch.ts";
import { createShellStage } from "./shell-stage.ts";

declare const zanquill: ZanquillBridge;

const MIB = 1024 * 1024;

const stage = createShellStage();
const { open, getOpenedUrls } = stage;

/** Evaluates an expression in an isolated JavaScript world, where no browser APIs have been removed. */
async function evaluateIsolated(page: Page, expression: string): Promise<unknown> {
  // Creates a separate world in the page's top frame and runs the expression there. The protocol
  // fills result.value only for primitives unless asked otherwise, so an expression must end in a
  // string, number or boolean.
  const inspector = await page.context().newCDPSession(page);
  const frameId = (await inspector.send("Page.getFrameTree")).frameTree.frame.id;
  const { executionContextId: contextId } = await inspector.send("Page.createIsolatedWorld", { frameId });
  // Waits for a returned promise, and runs the code as if the user had clicked. Device prompts
  // would otherwise refuse for lack of a click.
  const options = { contextId, awaitPromise: true, userGesture: true };
  return (await inspector.send("Runtime.evaluate", { expression, ...options })).result.value;
}

test("transfers bytes correctly in both directions, and the window keeps its title", async () => {
  stage.respondWith(async (request, response) => {
    const body = await buffer(request);
    // The file's bytes sit inside a multipart body. The first blank line ends the part's headers,
    // and the last line break with two dashes starts the closing boundary. It is searched from the
    // end because the file itself may contain that sequence. For an empty file, both positions are
    // equal.
    const start = body.indexOf("\r\n\r\n") + 4;
    response.end(body.subarray(start, body.lastIndexOf("\r\n--")));
  });
  const { page } = await open();
  const sizes = [0, 1000, 3 * MIB + 7];
  const same = await page.evaluate(async (sizes) => {
    const results: boolean[] = [];
    for (const size of sizes) {
      // The array keeps the low 8 bits, so index 9 gives 279, stored as 23. The shifted term makes
      // neighbouring blocks of 256 bytes differ: index 0 holds 0, but index 256 holds 1. Without
      // it, swapped blocks could go unnoticed.
      const data = new Uint8Array(size).map((_, i) => (i * 31) ^ (i >> 8));
      const { body } = await zanquill.api.request({
        method: "POST",
        url: `${(await zanquill.app.info()).apiBaseUrl}/api/v1/echo`,
        body: { kind: "form", parts: [{ kind: "file", name: "file", filename: "f", type: "", data }] },
      });
      // The length is compared too, because a reply that is cut short would pass the byte
      // comparison.
      results.push(body.length === size && body.every((byte, i) => byte === data[i]));
    }
    return results;
  }, sizes);
  expect(same).toEqual([true, true, true]);
  expect(await page.title()).toBe("Zanquill (Development)");
});

describe("a hostile page", () => {
  test("can't make the host send forbidden requests", async () => {
    // Gets two entries for each request outside the two special paths. The single pair at the end
    // therefore shows that the forged headers were dropped, and that neither the refused addresses
    // nor the redirect's target reached the service.
    const receivedHeaders: (string | undefined)[] = [];
    const { origin } = stage;
    stage.respondWith((request, response) => {
      if (request.url === "/api/v1/away") return response.writeHead(302, { location: "/api/v1/seen" }).end();
      // Only the header claims 60 MiB, and the body stays empty. The refusal must therefore come
      // from the declared length.
      if (request.url === "/api/v1/large") response.setHeader("content-length", 60 * MIB);
      else receivedHeaders.push(request.headers.authorization, request.headers.cookie);
      response.end();
    });
    const { page } = await open();
    const sendRequest = (url: string, headers = {}) =>
      page.evaluate(
        ([url, headers]) =>
          zanquill.api.request({ method: "GET", url, headers }).then(
            ({ status }) => String(status),
            (error: Error) => error.message,
          ),
        [url, headers] as const,
      );
    expect(await sendRequest("https://elsewhere.example/api/v1/me")).toBe(
      "Request to a host other than the Zanquill API",
    );
    expect(await sendRequest(`${origin}/internal`)).toBe("Only /api/v1/ paths are allowed");
    // As text, this address starts with the allowed prefix, but its two parent steps resolve to
    // /internal.
    expect(await sendRequest(`${origin}/api/v1/../../internal`)).toBe("Only /api/v1/ paths are allowed");
    expect(await sendRequest(`${origin}/api/v1/away`)).toMatch(/fetch failed|redirect/);
    expect(await sendRequest(`${origin}/api/v1/large`)).toBe("Response too large");
    expect(
      await sendRequest(`${origin}/api/v1/seen`, { authorization: "Bearer forged", cookie: "a=b" }),
    ).toBe("200");
    expect(receivedHeaders).toEqual([undefined, undefined]);
  });

  test("can't access the network, or the host from a foreign frame", async () => {
    // The reply allows every origin, so CORS can't be the reason why fetch fails.
    stage.respondWith((_request, response) =>
      response.writeHead(200, { "access-control-allow-origin": "*" }).end("x"),
    );
    const { page } = await open();
    const result = await page.evaluate(async (origin) => {
      const getOutcome = (work: Promise<unknown>) =>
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
      // The bridge has to exist in the frame, or the call below would throw at once. The expected
      // message shows that the call is rejected because of its sender.
      const { zanquill: inFrame } = frame.contentWindow as unknown as { zanquill: ZanquillBridge };
      return {
        fetch: await getOutcome(fetch(origin)),
        image: await getOutcome(image.decode()),
        frame: await getOutcome(inFrame.auth.state()),
        globals: Object.keys(globalThis).filter((name) => /^(send|receive)/.test(name)),
      };
    }, stage.origin);
    expect(result).toEqual({
      fetch: "Failed to fetch",
      image: "The source image cannot be decoded.",
      frame: "Untrusted IPC sender",
      globals: [],
    });
  });

  test("only has the allowed APIs, even in new frames and windows", async () => {
    // Two signals order this test. The responder holds back its replies until alone resolves,
    // which keeps the page waiting until the debugger is gone. The test can't evaluate code in the
    // page after that, so the page reports through the query of a request, which resolves found.
    const alone = Promise.withResolvers<void>();
    const found = Promise.withResolvers<string[][]>();
    stage.respondWith(async (request, response) => {
      const said = new URL(request.url!, stage.origin).searchParams.get("found");
      if (said) found.resolve(JSON.parse(said));
      await alone.promise;
      response.end();
    });
    const { page, browser } = await open();
    await page.evaluate((origin) => {
      const sendQuery = (query: string) =>
        zanquill.api.request({ method: "GET", url: `${origin}/api/v1/x?${query}` });
      const addFrame = (one: Window) =>
        one.document.body.appendChild(document.createElement("iframe")).contentWindow!;
      const names = ["usb", "serial", "hid", "mediaDevices", "wakeLock", "credentials", "clipboard"];
      names.push("showDirectoryPicker", "documentPictureInPicture", "RTCPeerConnection");
      names.push("webkitRTCPeerConnection", "WebTransport", "Accelerometer", "confirm", "FileReader");
      // Not awaited, because the reply comes only after this evaluate call has returned. Waiting
      // here would block both sides.
      void sendQuery("wait").then(() => {
        const popup = window.open()!;
        // Checks the page, a frame in it, a new window and a frame in that window. Each yields the
        // names it still has, in the order of the names array.
        const has = [window, addFrame(window), popup, addFrame(popup)].map((one) =>
          names.filter((name) => name in one || name in one.navigator),
        );
        return sendQuery(`found=${encodeURIComponent(JSON.stringify(has))}`);
      });
    }, stage.origin);
    // Disconnect the test's debugger, which would let new windows run before the host has prepared them.
    await browser.close();
    alone.resolve();
    expect(await found.promise).toEqual(Array(4).fill(["clipboard", "confirm", "FileReader"]));
  });

  test("can't use WebRTC or ask for devices, the screen or folders, even if it gets these APIs back", async () => {
    // Takes the place of a STUN server, so a packet that arrives here means that WebRTC sent
    // something out.
    const socket = createSocket("udp4");
    await once(socket.bind(0, "127.0.0.1"), "listening");
    const handlePacket = vi.fn();
    socket.on("message", handlePacket);
    const { page } = await open();

    // The browser must refuse each attempt without showing a dialog. Otherwise, the test would wait forever.
    const outcomes = [];
    // The attempts are strings because evaluateIsolated takes an expression, and their order
    // matches the expected outcomes. For WebRTC, the first candidate event decides: a candidate
    // gives true, and the null that ends the search gives false. Without the data channel, the
    // connection would have nothing to negotiate and wouldn't look for candidates. HID resolves
    // with a list, which isn't a primitive, so its length is returned.
    for (const attempt of [
      `new Promise((found) => {
        const peer = new RTCPeerConnection({ iceServers: [{ urls: "stun:127.0.0.1:${socket.address().port}" }] });
        peer.onicecandidate = ({ candidate }) => found(!!candidate);
        peer.createDataChannel("out");
        peer.setLocalDescription();
      })`,
      "navigator.usb.requestDevice({ filters: [] })",
      "navigator.serial.requestPort()",
      "navigator.hid.requestDevice({ filters: [] }).then((devices) => devices.length)",
      "navigator.mediaDevices.getDisplayMedia()",
      "showDirectoryPicker()",
    ]) {
      outcomes.push(await evaluateIsolated(page, `${attempt}.catch((error) => error.name)`));
    }
    socket.close();
    expect(outcomes).toEqual([
      false,
      "NotFoundError",
      "NotFoundError",
      0,
      "NotAllowedError",
      "NotAllowedError",
    ]);
    expect(handlePacket).not.toHaveBeenCalled();
  });

  test("can't stop the host with an invalid message", async () => {
    const { page, getOutput } = await open();
    const refusal = await page.evaluate(() => {
      // From now on, URL objects in this page give a number where code expects the address as
      // text.
      Object.defineProperty(URL.prototype, "href", { get: () => 5 });
      window.open("https://a.example/");
      const circle: Record<string, unknown> = {};
      circle.self = circle;
      return zanquill.api.request(circle as never).catch((error: Error) => error.message);
    });
    expect(refusal).toBe("Only plain data can be sent to the host");
    await expect.poll(getOutput).toContain("failed: TypeError");
    expect(await page.evaluate(() => zanquill.auth.state())).toMatchObject({ signedIn: false });
  });

  test("can't leave the application, and only safe links open in the user's browser", async () => {
    const { page } = await open();
    const address = page.url();
    await page.evaluate(() => {
      // Each address is tried by script and by a link, which makes six attempts, and the
      // assignment below adds a seventh. Only the https ones may get through: the first address
      // twice and the last one once, so three.
      for (const url of ["https://a.example/1", "http://b.example/", "mailto:x@y.example,z@y.example"]) {
        window.open(url);
        const link = Object.assign(document.createElement("a"), { href: url, target: "_blank" });
        document.body.append(link);
        link.click();
      }
      location.href = "https://a.example/2";
    });
    await expect.poll(getOpenedUrls).toHaveLength(3);
    expect(getOpenedUrls().sort()).toEqual([
      "https://a.example/1",
      "https://a.example/1",
      "https://a.example/2",
    ]);
    await page.evaluate(() => {
      location.href = "http://b.example/";
    });
    // Success means that nothing happens, so there is nothing to poll for. The pause gives an
    // unwanted navigation time to show up.
    await sleep(200);
    expect(page.url()).toBe(address);
    expect(page.context().pages()).toHaveLength(1);
  });
});

test("the page can open a window to print, without access to the host", async () => {
  const { page } = await open();
  const [popup] = await Promise.all([
    page.waitForEvent("popup"),
    page.evaluate(() => {
      window.open("about:blank", "", "width=700,height=500")?.document.write("<h1>Label</h1>");
    }),
  ]);
  await popup.getByRole("heading", { name: "Label" }).waitFor();
  expect(await popup.evaluate(() => "zanquill" in globalThis)).toBe(false);
  await expect.poll(() => popup.evaluate(() => outerWidth)).toBe(700);
});

test("a file created by the page opens in its own window, and never replaces the page", async () => {
  const { page } = await open();
  const address = page.url();
  const file = await page.evaluate(() => {
    const href = URL.createObjectURL(new Blob(["Invoice"], { type: "text/plain" }));
    // The link has no target, so a plain click asks to load the file in place of the page.
    document.body.append(Object.assign(document.createElement("a"), { href, textContent: "File" }));
    return href;
  });
  const expectInvoiceWindow = async (openFile: () => Promise<unknown>) => {
    const [popup] = await Promise.all([page.context().waitForEvent("page"), openFile()]);
    await popup.getByText("Invoice").waitFor();
    await popup.close();
  };
  await expectInvoiceWindow(() => page.getByRole("link").click());
  // A navigation by script must not replace the page either, which the address check at the end
  // confirms.
  await page.evaluate((file) => location.assign(file), file);
  // Open a window on the click, and load the file into it later. The application opens PDFs this way.
  await expectInvoiceWindow(() =>
    page.evaluate(async (file) => {
      const popup = window.open();
      await zanquill.app.info();
      popup?.location.assign(file);
    }, file),
  );
  expect(page.url()).toBe(address);
});

test("a hidden frame prints", async () => {
  const { page } = await open();
  const printed = await page.evaluate(async () => {
    const frame = Object.assign(document.createElement("iframe"), { srcdoc: "<p>Label</p>", hidden: true });
    await new Promise((loaded) => document.body.appendChild(frame).addEventListener("load", loaded));
    return new Promise((began) => {
      // The listener must exist before print is called. The event shows that printing began, and
      // the text shows that the frame's document was loaded.
      frame.contentWindow?.addEventListener("beforeprint", () =>
        began(frame.contentDocument?.body.textContent),
      );
      frame.contentWindow?.print();
    });
  });
  expect(printed).toBe("Label");
});

test("offers to reload the page after a crash", async () => {
  const { page, userData, getOutput } = await open();
  // Moves to another address, so that the reload has to come back to /leads.
  await page.evaluate(() => history.pushState(null, "", "/leads"));
  const inspector = await page.context().newCDPSession(page);
  // Not awaited, because a crashed page may never answer. The empty handler keeps a rejection from
  // failing the run.
  inspector.send("Page.crash").catch(() => {});
  await expect.poll(getOutput).toContain("renderer process gone: reason=crashed");
  // The earlier page object belongs to the crashed renderer, so the test connects to the
  // application again.
  const again = await connect(userData);
  await again.page.getByRole("button", { name: "Reload window" }).click();
  await again.page.waitForURL("**/leads");
  expect(await again.page.evaluate(() => zanquill.auth.state())).toMatchObject({ signedIn: false });
  // The history must not contain the empty page that was shown behind the prompt.
  await expect.poll(() => again.page.evaluate(() => history.length)).toBe(1);
});

test("menus, shortcuts, dialogs, notifications and downloads work", async () => {
  const { page, browser, host } = await open();
  // Each navigation adds its own text, so the second wait below needs both the shortcut and the
  // menu item to have worked.
  await page.evaluate(() => zanquill.app.onNavigate(({ path }) => document.body.append(`Opened ${path}. `)));
  await page.keyboard.press("Control+5");
  await page.getByText("Opened /leads.").waitFor();
  await page.keyboard.press("Alt");
  await page.getByRole("menuitem", { name: "Go" }).click();
  await page.getByText("Ctrl+5").click();
  await page.getByText("Opened /leads. Opened /leads.").waitFor();

  const openAbout = async () => {
    await page.keyboard.press("Alt");
    await page.getByRole("menuitem", { name: "Help" }).click();
    await page.getByRole("menuitem", { name: "About Zanquill" }).click();
    await page.getByText("Version").waitFor();
  };
  await openAbout();
  await page.getByRole("button", { name: "OK" }).click();

  await page.evaluate(() => zanquill.notify("Title", "Body"));
  await expect.poll(() => evaluateIsolated(page, "Notification.permission")).toBe("denied");

  const save = () =>
    page.evaluate(() => {
      // Returns the blob's address, because wasSaved looks up a download by it.
      const href = URL.createObjectURL(new Blob(["a,b"]));
      Object.assign(document.createElement("a"), { href, download: "export.csv" }).click();
      return href;
    });
  const wasSaved = (url: string) => page.evaluate((url) => zanquill.shell.wasSaved(url), url);
  const [download, address] = await Promise.all([page.waitForEvent("download"), save()]);
  expect(download.suggestedFilename()).toBe("export.csv");
  expect(readFileSync(await download.path(), "utf8")).toBe("a,b");
  expect(await wasSaved(address)).toBe(true);
  const devtools = await browser.newBrowserCDPSession();
  // Makes the browser refuse the next download, to check that wasSaved also reports a failure.
  await devtools.send("Browser.setDownloadBehavior", { behavior: "deny" });
  expect(await wasSaved(await save())).toBe(false);

  // The window can be closed while a dialog is open.
  await openAbout();
  // Starts listening before the window closes. The expected values are exit code 0 and no signal.
  const ended = once(host, "exit");
  await page.close();
  expect(await ended).toEqual([0, null]);
});

test("a second start passes its link to the open window and exits", async () => {
  const { page, userData } = await open();
  // Not awaited yet, because it settles only when the link from the second start arrives.
  const asked = page.evaluate(
    () => new Promise<unknown>((heard) => zanquill.app.onNavigate((message) => heard(message))),
  );
  // Shares the userData of the running application. The encoded path decodes to /leads?stage=new,
  // and must arrive split into a path and a query object.
  const second = startHost({
    service: stage.origin,
    userData,
    args: ["zanquill-dev://open?path=%2Fleads%3Fstage%3Dnew"],
  });
  expect(await once(second.host, "exit")).toEqual([0, null]);
  expect(await asked).toEqual({ path: "/leads", query: { stage: "new" } });
});
