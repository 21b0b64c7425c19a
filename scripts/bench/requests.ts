/*
 * Measures what it costs that the page reaches the service through the host: the extra time of
 * small requests, the time of a bare call, and the speed of large transfers. An overhead is the
 * time through the host minus the time of a direct fetch from this process to the same address.
 * The order in measure() matters, because the first overhead has to be taken before the warming
 * requests and the second one after them. The service and the window are shared by all steps.
 */
import type { Page } from "playwright-core";
import { PEOPLE } from "#service/kernel/service.ts";
import { startService } from "#service/server.ts";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { launch } from "../../tests/e2e/launch.ts";
import type { Measurement } from "../bench.ts";
import { median } from "../lib/median.ts";

/**
 * Exists only inside the page, so only functions passed to `page.evaluate` may use it.
 */
declare const zanquill: ZanquillBridge;

const MIB = 1024 * 1024;
const SMALL_REQUESTS = 300;
/** After this many requests, the JavaScript engine has compiled the host's code. */
const WARMING_REQUESTS = 1500;
const ROUNDS = 3;

async function measureDirectly(url: string): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < SMALL_REQUESTS; i++) {
    const startedAt = performance.now();
    const response = await fetch(url);
    // Read the body too, so that the time covers the whole response.
    await response.arrayBuffer();
    times.push(performance.now() - startedAt);
  }
  return median(times);
}

/** Ignores the fastest and the slowest quarter, because the page's clock is coarse. */
function averageMiddleTimes(times: number[]): number {
  // Of 300 times, this keeps the 150 with the indexes 75 to 224. It needs at least four times:
  // with fewer, both bounds become 0, and `reduce` throws on the empty array. The sort changes the
  // caller's array.
  const middleTimes = times.sort((a, b) => a - b).slice(times.length / 4, -times.length / 4);
  // If half of these times read 1.0 ms and the other half 1.1 ms, the mean is 1.05 ms, which is
  // finer than the clock's own steps.
  return middleTimes.reduce((sum, time) => sum + time) / middleTimes.length;
}

/** Returns the average time of a request that the page sends through the host. */
async function measureRequests(page: Page, url: string, count = SMALL_REQUESTS): Promise<number> {
  const times = await page.evaluate(
    async ({ url, count }) => {
      const times: number[] = [];
      for (let i = 0; i < count; i++) {
        const startedAt = performance.now();
        await zanquill.api.request({ method: "GET", url, headers: {} });
        times.push(performance.now() - startedAt);
      }
      return times;
    },
    { url, count },
  );
  return averageMiddleTimes(times);
}

/** Returns the average time of a call that only reaches the host. */
async function measureBridge(page: Page): Promise<number> {
  const times = await page.evaluate(async (count) => {
    const times: number[] = [];
    for (let i = 0; i < count; i++) {
      const startedAt = performance.now();
      await zanquill.auth.state();
      times.push(performance.now() - startedAt);
    }
    return times;
  }, SMALL_REQUESTS);
  return averageMiddleTimes(times);
}

/** Uploads and downloads large files, and returns the times and the longest pause in the page. */
const measureTransfers = (page: Page, apiUrl: string) =>
  page.evaluate(
    async ({ api, rounds, uploadBytes, downloadBytes }) => {
      let longestPause = 0;
      let lastTickAt = performance.now();
      const pauseTimer = setInterval(() => {
        // Ticks are due every 5 ms. If the page is blocked for 100 ms, the next tick comes late
        // and records a gap of about that length.
        longestPause = Math.max(longestPause, performance.now() - lastTickAt);
        lastTickAt = performance.now();
      }, 5);
      const times = { up: [] as number[], down: [] as number[] };
      const data = new Uint8Array(uploadBytes).fill(120);
      for (let i = 0; i < rounds; i++) {
        let startedAt = performance.now();
        const part = { kind: "file", name: "file", filename: "a.csv", type: "text/csv", data } as const;
        // The service refuses this request, but only after receiving all of it.
        await zanquill.api.request({
          method: "PUT",
          url: `${api}/me/interface`,
          headers: {},
          body: { kind: "form", parts: [part] },
        });
        times.up.push(performance.now() - startedAt);
        startedAt = performance.now();
        const { body } = await zanquill.api.request({
          method: "GET",
          url: `${api}/bench/large`,
          headers: {},
        });
        // The body consists of "x" only, which takes one byte each, so its length equals the
        // number of bytes. An incomplete download stops the benchmark instead of counting as a
        // fast one.
        if (body.length !== downloadBytes) throw new Error(`Received ${body.length} bytes`);
        times.down.push(performance.now() - startedAt);
      }
      clearInterval(pauseTimer);
      return { ...times, longestPause };
    },
    { api: apiUrl, rounds: ROUNDS, uploadBytes: 10 * MIB - 1, downloadBytes: 50 * MIB },
  );

export async function measure(): Promise<Measurement[]> {
  const service = await startService({ port: 0 });
  const apiUrl = `${service.origin}/api/v1`;
  // The downloads in measureTransfers fetch this prepared answer of 50 MiB.
  service.control.fault({ path: "/bench/large", status: 200, body: "x".repeat(50 * MIB) });
  const { page, close } = await launch({ service: service.origin });
  const { email, name } = PEOPLE.owner;
  await page.evaluate(([email, name]) => zanquill.auth.devSignIn(email, name), [email, name] as const);
  // Wait until the first page has loaded, or its work would slow down the requests.
  await page.locator("#main").waitFor();
  await page.waitForTimeout(2000);

  const url = `${apiUrl}/auth/config`;
  const firstOverhead = (await measureRequests(page, url)) - (await measureDirectly(url));
  // The result is dropped, because these requests only warm up the host.
  await measureRequests(page, url, WARMING_REQUESTS);
  const laterOverhead = (await measureRequests(page, url)) - (await measureDirectly(url));
  const bridgeTime = await measureBridge(page);
  const transfers = await measureTransfers(page, apiUrl);
  await close();
  await service.close();

  // 10 MiB in 400 ms make 25 MiB/s.
  const formatSpeed = (mib: number, times: number[]) => `${((mib * 1000) / median(times)).toFixed(0)} MiB/s`;
  return [
    ["Extra time of a small request through the host", `${firstOverhead.toFixed(1)} ms`, "2 ms or less"],
    ["The same after many requests", `${laterOverhead.toFixed(1)} ms`, "—"],
    ["Time for the bridge alone", `${bridgeTime.toFixed(1)} ms`, "—"],
    ["Uploading 10 MiB", formatSpeed(10, transfers.up), "10 MiB/s or more"],
    ["Downloading 50 MiB", formatSpeed(50, transfers.down), "16 MiB/s or more"],
    ["Longest pause in the page during these transfers", `${transfers.longestPause.toFixed(0)} ms`, "—"],
  ];
}
