import { execFile } from "node:child_process";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { networkInterfaces } from "node:os";
import { promisify } from "node:util";
import { expect, onTestFinished, test } from "vitest";
import { page, serveSignedOutPage, startLoopback } from "./loopback.ts";

/**
 * Returns the title as it was sent, still escaped, which is why the expected titles contain
 * character codes.
 */
const fetchTitle = async (url: string, init?: RequestInit) => {
  const response = await fetch(url, init);
  const title = /<title>(.*)<\/title>/.exec(await response.text())?.[1];
  return [response.status, title];
};

test("accepts the code only from the right callback, and only once", async () => {
  const { port, redirectUri, waitForCode, close } = await startLoopback([0]);
  const origin = `http://127.0.0.1:${port}`;
  expect(redirectUri).toBe(`http://localhost:${port}/callback`);
  const callbackUrl = `${origin}/callback?state=s%2B1&code=abc`;
  // Nobody waits for a code yet, so even a correct callback gets 404. It must not use up the
  // single completion, because the same URL has to work below.
  expect(await fetchTitle(callbackUrl)).toEqual([404, "Not found"]);

  // Not awaited yet, because only the accepted callback below settles it. The plus sign is sent as
  // %2B, since a bare plus in a query is read as a space.
  const code = waitForCode("s+1", 5000);
  expect(await fetchTitle(`${origin}/other?state=s%2B1&code=abc`)).toEqual([404, "Not found"]);
  expect(await fetchTitle(callbackUrl, { method: "POST" })).toEqual([404, "Not found"]);
  // A wrong state gets 400 but leaves the listener waiting.
  expect(await fetchTitle(`${origin}/callback?state=s1&code=abc`)).toEqual([
    400,
    "Sign-in link not recognised",
  ]);
  expect(await fetchTitle(callbackUrl)).toEqual([200, "You&#39;re signed in"]);
  expect(await code).toBe("abc");
  // The servers are closed before the code is delivered, so the connection itself fails.
  await expect(fetch(callbackUrl)).rejects.toThrow();
  close();
});

// The rows show the order of precedence: a description is cut from 500 to 300 characters, the
// error code stands in for a missing description, `error` wins over a `code` beside it, and an
// empty query gives "missing_code".
test.each([
  [`error=access_denied&error_description=${"x".repeat(500)}`, "access_denied", "x".repeat(300)],
  ["error=access_denied&code=abc", "access_denied", "access_denied"],
  ["", "missing_code", "No authorization code"],
])("a callback with %.20j ends the sign-in with an error", async (query, code, message) => {
  const { port, waitForCode } = await startLoopback([0]);
  // The catch is attached at once, because the promise can reject while the page is still being
  // read, which would count as an unhandled rejection.
  const failure = waitForCode("s", 5000).catch((error) => error);
  expect(await fetchTitle(`http://127.0.0.1:${port}/callback?state=s&${query}`)).toEqual([
    400,
    "Sign-in didn&#39;t finish",
  ]);
  expect(await failure).toMatchObject({ code, message });
});

// Only root can switch to another user, and the owner of a connection is only looked up on Linux.
test.runIf(process.platform === "linux" && process.getuid?.() === 0)(
  "another user of this computer can't finish the sign-in",
  async () => {
    const { port, waitForCode, close } = await startLoopback([0]);
    const address = `http://127.0.0.1:${port}/callback?state=s&code=`;
    const code = waitForCode("s", 20_000);
    // Start Node.js as root and switch users afterwards, because other users may not have access to its
    // folder.
    const call = `process.setuid(65534); fetch("${address}theirs").then(({ status }) => console.log(status))`;
    const { stdout } = await promisify(execFile)(process.execPath, ["-e", call]);
    expect(stdout.trim()).toBe("400");
    // The refused callback must leave the sign-in open, so the user's own one still completes it.
    await fetch(`${address}own`);
    expect(await code).toBe("own");
    close();
  },
);

test("times out without a callback", async () => {
  const { waitForCode } = await startLoopback([0]);
  await expect(waitForCode("s", 10)).rejects.toMatchObject({ code: "timeout" });
});

/** Simulates another program that uses a port. */
async function startOtherProgram(host: string) {
  const server = createServer().listen(0, host);
  await once(server, "listening");
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
}

/**
 * Without this address the IPv6 row is left out, because the other program couldn't listen there.
 */
const hasIpv6 = Object.values(networkInterfaces()).some((all) =>
  all?.some(({ address }) => address === "::1"),
);

test.for(hasIpv6 ? ["127.0.0.1", "::1"] : ["127.0.0.1"])(
  "uses the next port if the first one is taken on %s, and reports an error if all are",
  async (host) => {
    const busy = await startOtherProgram(host);
    const listener = await startLoopback([busy, 0]);
    expect(listener.port).not.toBe(busy);
    const ports = [listener.port, busy];
    // Both ports are taken now, one by the listener and one by the other program. The message
    // lists them in the order tried.
    await expect(startLoopback(ports)).rejects.toMatchObject({
      code: "port_unavailable",
      message: expect.stringMatching(`^No sign-in port is free \\(${ports.join(", ")}\\): .*EADDRINUSE`),
    });
    listener.close();
    // The port must be free again on IPv4 too.
    if (host === "::1") await expect(fetch(`http://127.0.0.1:${busy}`)).rejects.toThrow();
  },
);

test("a sign-in only takes the port of the signed-out page if no other is free", async () => {
  const busy = await startOtherProgram("127.0.0.1");
  const landing = await serveSignedOutPage([0]);
  const port = Number(new URL(landing).port);
  (await startLoopback([port, 0])).close();
  // A POST gets 404 without starting the shutdown that follows a loaded page, so it proves that
  // the server still runs and keeps it running.
  expect((await fetch(landing.replace("localhost", "127.0.0.1"), { method: "POST" })).status).toBe(404);
  // Neither port is free at first, so the listener stops the signed-out page and goes through the
  // list again.
  const listener = await startLoopback([busy, port]);
  expect(listener.port).toBe(port);
  listener.close();
});

test("serves the signed-out page once", async () => {
  const landing = (await serveSignedOutPage([0])).replace("localhost", "127.0.0.1");
  expect(await fetchTitle(landing.replace("signed-out", "x"))).toEqual([404, "Not found"]);
  expect(await fetchTitle(landing)).toEqual([200, "You&#39;re signed out"]);
  // The server stops 100 ms after it sends the page, so poll until a request fails.
  await expect.poll(() => fetch(landing).catch(() => "closed")).toBe("closed");
});

test("a new sign-out frees the port of the last one", async () => {
  const first = await serveSignedOutPage([0]);
  const ports = [Number(new URL(first).port)];
  // The only port in the list is still held by the first page, so this succeeds only if that page
  // is stopped before binding.
  expect(await serveSignedOutPage(ports)).toBe(first);
});

test("escapes HTML", () => {
  expect(page("<b>&", '"')).toContain("<h1>&#60;b&#62;&#38;</h1><p>&#34;</p>");
});
