/*
 * Compares small requests that the page sends through the host with direct ones, and times large
 * uploads and downloads that take the same way. Nearly everything happens in measure(), whose
 * inPage helper sends requests to an address or, when given null, makes a bare call to the host.
 * The small requests are measured cold, and again after a long run that warms up the host. All
 * steps share one service and one window, which are closed before the results are formatted.
 */
import { PEOPLE } from "#service/kernel/service.ts";
import { startService } from "#service/server.ts";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { launch } from "../../tests/e2e/launch.ts";
import type { Measured } from "../bench.ts";
import { median } from "../lib/median.ts";

/**
 * Defined in the page and not in this process, so it works only in the callbacks of
 * `page.evaluate`.
 */
declare const zanquill: ZanquillBridge;

const MIB = 1024 * 1024;
const SMALL_REQUESTS = 300;
/** After so many, the engine has compiled what a request runs through in the host. */
const WARMING_REQUESTS = 1500;
const ROUNDS = 3;

async function directly(url: string): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < SMALL_REQUESTS; i++) {
    const started = performance.now();
    // The time ends when the whole body has arrived, not just the headers.
    await (await fetch(url)).arrayBuffer();
    times.push(performance.now() - started);
  }
  return median(times);
}

export async function measure(): Promise<Measured[]> {
  const service = await startService({ port: 0 });
  const api = `${service.origin}/api/v1`;
  service.control.fault({ path: "/bench/large", status: 200, body: "x".repeat(50 * MIB) });
  const { page, close } = await launch({ service: service.origin });
  const { email, name } = PEOPLE.owner;
  await page.evaluate(([email, name]) => zanquill.auth.devSignIn(email, name), [email, name] as const);

  const url = `${api}/auth/config`;
  /** The mean of the middle half, since the page's clock is coarse. Without an address, the road alone. */
  const inPage = (url: string | null, count = SMALL_REQUESTS) =>
    page.evaluate(
      async ({ url, count }) => {
        const times: number[] = [];
        for (let i = 0; i < count; i++) {
          const started = performance.now();
          await (url ? zanquill.api.request({ method: "GET", url, headers: {} }) : zanquill.auth.state());
          times.push(performance.now() - started);
        }
        // With 300 times, 75 fall away at each end and 150 remain. With 1,500, it's 375 and 750. A
        // count below 4 would leave none, and `reduce` would throw.
        const middle = times.sort((a, b) => a - b).slice(count / 4, -count / 4);
        return middle.reduce((sum, time) => sum + time) / middle.length;
      },
      { url, count },
    );
  // While the first page still loads, its work would count as the request's.
  await page.locator("#main").waitFor();
  await page.waitForTimeout(2000);
  // If the page needs 3.4 ms on average and the direct median is 1.9 ms, the host adds 1.5 ms.
  // This has to run before the warming requests below.
  const first = (await inPage(url)) - (await directly(url));
  await inPage(url, WARMING_REQUESTS);
  const later = (await inPage(url)) - (await directly(url));
  const bridge = await inPage(null);

  const large = await page.evaluate(
    async ({ api, rounds, up, down }) => {
      let longest = 0;
      let last = performance.now();
      const pulse = setInterval(() => {
        // Ticks are due every 5 ms, so a gap far above that means that something has held up the
        // page's thread.
        longest = Math.max(longest, performance.now() - last);
        last = performance.now();
      }, 5);
      const times = { up: [] as number[], down: [] as number[] };
      const data = new Uint8Array(up).fill(120);
      for (let i = 0; i < rounds; i++) {
        let started = performance.now();
        const part = { kind: "file", name: "file", filename: "a.csv", type: "text/csv", data } as const;
        // Refused, but only after it has been read whole.
        await zanquill.api.request({
          method: "PUT",
          url: `${api}/me/interface`,
          headers: {},
          body: { kind: "form", parts: [part] },
        });
        times.up.push(performance.now() - started);
        started = performance.now();
        const { body } = await zanquill.api.request({
          method: "GET",
          url: `${api}/bench/large`,
          headers: {},
        });
        // Throwing here ends the run, so that a partial download can't count as a fast one.
        if (body.length !== down) throw new Error(`${body.length} bytes came`);
        times.down.push(performance.now() - started);
      }
      clearInterval(pulse);
      return { ...times, longest };
    },
    { api, rounds: ROUNDS, up: 10 * MIB - 1, down: 50 * MIB },
  );
  await close();
  await service.close();

  // 50 MiB in 500 ms make 100 MiB/s. With three rounds, the median keeps a single slow one from
  // changing the result much.
  const speed = (mib: number, times: number[]) => `${((mib * 1000) / median(times)).toFixed(0)} MiB/s`;
  return [
    ["Small request, more than a direct one", `${first.toFixed(1)} ms`, "2 ms or less"],
    ["The same once the host is warm", `${later.toFixed(1)} ms`, "—"],
    ["Of that the bridge alone", `${bridge.toFixed(1)} ms`, "—"],
    ["10 MiB up", speed(10, large.up), "10 MiB/s or more"],
    ["50 MiB down", speed(50, large.down), "16 MiB/s or more"],
    ["Longest time the page stood still meanwhile", `${large.longest.toFixed(0)} ms`, "—"],
  ];
}
