import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test } from "vitest";
import { page, serveSignedOutPage, startLoopback } from "./loopback.ts";

const get = async (url: string, init?: RequestInit) => {
  const response = await fetch(url, init);
  const title = /<title>(.*)<\/title>/.exec(await response.text())?.[1];
  return [response.status, title];
};

test("only the right callback gives the code, and only once", async () => {
  const { port, redirectUri, waitForCode, close } = await startLoopback([0]);
  const origin = `http://127.0.0.1:${port}`;
  expect(redirectUri).toBe(`http://localhost:${port}/callback`);
  const right = `${origin}/callback?state=s%2B1&code=abc`;
  expect(await get(right)).toEqual([404, "Not found"]);

  const code = waitForCode("s+1", 5000);
  expect(await get(`${origin}/other?state=s%2B1&code=abc`)).toEqual([404, "Not found"]);
  expect(await get(right, { method: "POST" })).toEqual([404, "Not found"]);
  expect(await get(`${origin}/callback?state=s1&code=abc`)).toEqual([400, "Sign-in link not recognised"]);
  expect(await get(right)).toEqual([200, "You&#39;re signed in"]);
  expect(await code).toBe("abc");
  await expect(fetch(right)).rejects.toThrow();
  close();
});

test.each([
  [`error=access_denied&error_description=${"x".repeat(500)}`, "access_denied", "x".repeat(300)],
  ["error=access_denied&code=abc", "access_denied", "access_denied"],
  ["", "missing_code", "No authorization code"],
])("a callback with %.20j fails the sign-in", async (query, code, message) => {
  const { port, waitForCode } = await startLoopback([0]);
  const failure = waitForCode("s", 5000).catch((error) => error);
  expect(await get(`http://127.0.0.1:${port}/callback?state=s&${query}`)).toEqual([
    400,
    "Sign-in didn&#39;t finish",
  ]);
  expect(await failure).toMatchObject({ code, message });
});

test("a wait without callback ends", async () => {
  const { waitForCode } = await startLoopback([0]);
  await expect(waitForCode("s", 10)).rejects.toMatchObject({ code: "timeout" });
});

test("takes the next port when the first is busy, and says so when all are", async () => {
  const other = createServer().listen(0, "127.0.0.1");
  await new Promise((resolve) => other.once("listening", resolve));
  const { port: busy } = other.address() as AddressInfo;
  const listener = await startLoopback([busy, 0]);
  expect(listener.port).not.toBe(busy);
  await expect(startLoopback([busy, listener.port])).rejects.toMatchObject({
    code: "port_unavailable",
    message: expect.stringMatching(`^No sign-in port is free \\(${busy}, ${listener.port}\\): .*EADDRINUSE`),
  });
  listener.close();
  other.close();
});

test("the signed-out page is served once", async () => {
  const landing = (await serveSignedOutPage([0])).replace("localhost", "127.0.0.1");
  expect(await get(landing.replace("signed-out", "x"))).toEqual([404, "Not found"]);
  expect(await get(landing)).toEqual([200, "You&#39;re signed out"]);
  await expect.poll(() => fetch(landing).catch(() => "closed")).toBe("closed");
});

test("only the last sign-out keeps a port", async () => {
  const first = await serveSignedOutPage([0]);
  const ports = [Number(new URL(first).port)];
  expect(await serveSignedOutPage(ports)).toBe(first);
});

test("texts can't become markup", () => {
  expect(page("<b>&", '"')).toContain("<h1>&#60;b&#62;&#38;</h1><p>&#34;</p>");
});
