/*
 * Runs `colorFirstWindow` against a real X server and judges it by the pixels on the virtual
 * screen. `openDisplay` starts the server and connects a client that plays the browser by opening
 * windows with chosen process ids. The call resolves before its work on the display is done, so
 * the test polls the pixels and the root window's event masks.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { expect, onTestFinished, test, vi } from "vitest";
import x11, { type Client } from "x11";
import { startVirtualDisplay } from "../../../scripts/lib/display.ts";
import { hasTool } from "../../../scripts/lib/system.ts";
import { colorFirstWindow } from "./first-color.ts";

/** Process ids. */
const [EARLY, LATE, STRANGER] = [41, 42, 43];
const [DESKTOP, SAVED] = [0x111111, 0xf7f5f1];
const CARDINAL = 6;

/** Starts a virtual display. Its `show` opens a window without any content. */
async function openDisplay() {
  const folder = mkdtempSync(join(tmpdir(), "zq-"));
  const { display, stop } = await startVirtualDisplay("-fbdir", folder);
  vi.stubEnv("DISPLAY", display);
  let client!: Client;
  const { screen } = await promisify<{ screen: { root: number }[] }>((connected) => {
    client = x11.createClient({ shm: false, disableBigRequests: true }, connected);
  })();
  onTestFinished(() => {
    client.terminate();
    stop();
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true, force: true });
  });
  client.on("error", () => {});
  const { root } = screen[0]!;
  const pidAtom = await promisify(client.InternAtom).call(client, false, "_NET_WM_PID");
  const getRootAttributes = () => promisify(client.GetWindowAttributes).call(client, root);

  async function show(pid: number, left: number, width: number) {
    const window = client.AllocID();
    client.CreateWindow(window, root, left, 0, width, 900, 0, 0, 0, 0, { backgroundPixel: DESKTOP });
    client.ChangeProperty(0, window, pidAtom, CARDINAL, 32, Buffer.from(new Uint32Array([pid]).buffer));
    client.MapWindow(window);
    // The server handles a client's requests in order, so this reply means that the window has
    // been created and mapped.
    await getRootAttributes();
  }
  function colorAt(left: number) {
    // The file ends with the last row of the screen, with four bytes for each pixel.
    const points = readFileSync(join(folder, "Xvfb_screen0"));
    // For `left` = 300, this starts 4 * 1140 = 4560 bytes before the end. Reading three bytes
    // leaves out the pixel's fourth one.
    return points.readUIntLE(points.length - 4 * (1440 - left), 3);
  }
  // The mask covers all clients, and this one selects no events on the root, so it shows whether
  // `colorFirstWindow` is still connected.
  return { show, colorAt, isWatched: async () => (await getRootAttributes()).allEventMasks !== 0 };
}

test.runIf(hasTool("Xvfb"))(
  "colors only the browser's window, whether it opens before or after the call",
  async () => {
    const { show, colorAt, isWatched } = await openDisplay();
    const saved = `#${SAVED.toString(16)}`;
    // This window has the right process id, but its width of 10 is within the helper limit of 100,
    // so it must keep its color.
    await show(EARLY, 0, 10);
    await show(STRANGER, 100, 200);
    await show(EARLY, 300, 200);
    await colorFirstWindow(EARLY, saved);
    await expect.poll(() => [0, 100, 300].map(colorAt)).toEqual([DESKTOP, DESKTOP, SAVED]);
    await expect.poll(isWatched).toBe(false);

    await colorFirstWindow(LATE, saved);
    // Without this wait, the window could open before the call is listening, which would repeat
    // the case above.
    await expect.poll(isWatched).toBe(true);
    await show(LATE, 500, 200);
    await expect.poll(() => [100, 500].map(colorAt)).toEqual([DESKTOP, SAVED]);
  },
);
