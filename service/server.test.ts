/*
 * Runs the service over real HTTP connections and checks what a client gets, from compression and
 * saved state to uploads, simulated faults and warming up. Each test starts its own service
 * through startTestService, which signs in as the owner and closes the service when the test ends.
 * Requests go through fetch, while control reaches the clock and the service directly. Tests that
 * need a second run close the first service before they start another on the same file, because
 * closing writes the state.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { DAY } from "./kernel/clock.ts";
import { PEOPLE } from "./kernel/samples.ts";
import { openStateFile as fileAt } from "./kernel/state-file.ts";
import { startService } from "./server.ts";
import { warmUp } from "./warm-up.ts";

afterEach(() => vi.restoreAllMocks());

async function startTestService(options: Omit<Parameters<typeof startService>[0], "port"> = {}) {
  const service = await startService({ port: 0, ...options });
  // A test may have closed the service already. The second close still resolves, because close()
  // ignores the error that Node passes to the callback of a stopped server.
  onTestFinished(service.close);
  // Without a body this sends a GET, otherwise a POST with JSON. The caller's headers come last,
  // so they can replace the content type.
  const send = (path: string, body: unknown, headers = {}) =>
    fetch(service.origin + path, {
      headers: { "content-type": "application/json", ...headers },
      ...(body !== undefined && { method: "POST", body: JSON.stringify(body) }),
    });
  const { access_token } = await (await send("/api/v1/auth/dev-token", PEOPLE.owner)).json();
  const api = (path: string, body?: unknown) =>
    send(`/api/v1${path}`, body, { authorization: `Bearer ${access_token}` });
  return { ...service, send, api };
}

function createStateFolder() {
  const folder = mkdtempSync(join(tmpdir(), "zanquill-state-"));
  // Vitest runs these hooks in reverse order. A folder created before its service is therefore
  // deleted after the service has closed and written its last state.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return { folder, stateFile: join(folder, "state") };
}

test("compresses long responses for clients that accept it", async () => {
  const { api } = await startTestService();
  // This response has to stay at 16,384 bytes or more, or the server sends it uncompressed.
  const { headers, status } = await api("/inventory/overview");
  expect([status, headers.get("content-encoding")]).toEqual([200, "gzip"]);
});

const TAG = { name: "Kept tag", color: null };

test("keeps saved data for the next run, and never turns the clock back", async () => {
  const log = vi.spyOn(console, "log").mockImplementation(() => {});
  const { stateFile } = createStateFolder();
  const first = await startTestService({ stateFile });
  first.control.advance(2 * DAY);
  await first.api("/lead-tags", TAG);
  await first.close();
  expect(log).not.toHaveBeenCalled();

  const second = await startTestService({ stateFile });
  expect(await (await second.api("/lead-tags")).text()).toContain(TAG.name);
  // The first run ended two days ahead, so a margin of one day is enough to show that the second
  // run didn't start from the real time.
  expect(second.control.service.clock.now()).toBeGreaterThan(Date.now() + DAY);
  expect(log).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(`delete ${stateFile}`));
});

test("writes changes to the state file while the service is running", async () => {
  const { stateFile } = createStateFolder();
  const { api } = await startTestService({ stateFile });
  await api("/lead-tags", TAG);
  await vi.waitFor(async () => {
    // This opens the file separately while the service is still running. As long as there is
    // nothing to read, the destructuring throws, and waitFor tries again.
    const { state } = fileAt(stateFile, {}).read()!;
    expect(Buffer.concat([...state.values()]).includes(TAG.name)).toBe(true);
  }, 30_000);
}, 40_000);

test("refuses to save anything while the state file can't be written", async () => {
  const consoleError = vi.spyOn(console, "error").mockImplementation(() => {});
  const { folder } = createStateFolder();
  const blockingFile = join(folder, "taken");
  writeFileSync(blockingFile, "");
  // The parent of the state file is a regular file here, so no write can succeed, whatever the
  // user's permissions are.
  const { api, control } = await startTestService({ stateFile: join(blockingFile, "state") });
  // No tag has been sent yet. The save that startService schedules at the start is what discovers
  // the problem.
  await vi.waitFor(() => expect(control.service.canSave).toBe(false), 5000);
  const refused = await api("/lead-tags", TAG);
  expect([refused.status, await refused.json()]).toEqual([
    503,
    { detail: "The disk is full or can't be written to, so nothing can be saved." },
  ]);
  expect(consoleError).toHaveBeenCalledOnce();

  // Nothing is requested while waiting, so the service has to retry by itself. It also has to
  // create the missing folder.
  rmSync(blockingFile);
  await vi.waitFor(() => expect(control.service.canSave).toBe(true), 5000);
  expect((await api("/lead-tags", TAG)).status).toBe(201);
});

// The first case leaves the bytes alone and starts the second run with another seed. The second
// case cuts the file to 200 bytes and keeps the options.
test.each([
  ["from another version", { seed: "other" }, (bytes: Buffer) => bytes],
  ["that is incomplete", {}, (bytes: Buffer) => bytes.subarray(0, 200)],
])("sets aside a state file %s, without changing it", async (_, options, spoil) => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const { folder, stateFile } = createStateFolder();
  const first = await startTestService({ stateFile });
  await first.api("/lead-tags", TAG);
  await first.close();
  const bytes = spoil(readFileSync(stateFile));
  writeFileSync(stateFile, bytes);

  const { api } = await startTestService({ stateFile, ...options });
  expect(await (await api("/lead-tags")).text()).not.toContain(TAG.name);
  const renamedFile = readdirSync(folder).find((name) => name.endsWith(".old"))!;
  expect(readFileSync(join(folder, renamedFile)).equals(bytes)).toBe(true);
});

test("accepts the upload of a large file once", async () => {
  const { api, origin } = await startTestService();
  const bytes = new Uint8Array(5_000_000);
  const about = { filename: "report.csv", content_type: "text/csv", size: bytes.length };
  const { fields } = await (await api("/uploads/presign", about)).json();
  const form = new FormData();
  for (const [name, value] of Object.entries<string>(fields)) form.set(name, value);
  // The file goes last because S3 ignores form fields that come after it.
  form.set("file", new File([bytes], "report.csv"));
  const uploadFile = () => fetch(`${origin}/storage/`, { method: "POST", body: form });
  expect((await uploadFile()).status).toBe(204);
  const second = await uploadFile();
  expect([second.status, await second.text()]).toEqual([
    403,
    expect.stringContaining("<Code>AccessDenied</Code>"),
  ]);
});

test("simulates faults on request, for a limited number of requests", async () => {
  const { api, send, origin } = await startTestService();
  const fault = {
    path: "/saved-*",
    status: 429,
    headers: { "retry-after": "30" },
    body: { detail: "Slow down" },
    times: 1,
  };
  expect((await send("/__control/fault", fault, { "content-type": "text/plain" })).status).toBe(415);
  expect((await send("/__control/fault", { path: "no slash" })).status).toBe(422);
  expect((await send("/__control/flip", { amazon: "no such outcome" })).status).toBe(422);
  expect((await send("/__control/fault", fault)).status).toBe(204);
  // The fault's path is matched without the /api/v1 prefix. This request uses up the single time,
  // so the next one gets a normal answer.
  const faultyResponse = await api("/saved-searches");
  expect([
    faultyResponse.status,
    faultyResponse.headers.get("retry-after"),
    await faultyResponse.json(),
  ]).toEqual([429, "30", fault.body]);
  expect((await api("/saved-searches")).status).toBe(200);

  await send("/__control/fault", { path: "/me", silent: true });
  await expect(fetch(`${origin}/api/v1/me`, { signal: AbortSignal.timeout(100) })).rejects.toThrow("timeout");
});

test("gives the same figures before, during and after warming up", async () => {
  const clock = "2026-03-01T12:00:00Z";
  const [cold, warm, halfway] = await Promise.all([
    startTestService({ clock }),
    startTestService({ clock }),
    startTestService({ clock }),
  ]);
  await warmUp(warm.control).done;
  const warming = warmUp(halfway.control);
  const [expected, ...others] = await Promise.all(
    [cold, warm, halfway].map(async ({ api }) => (await api("/business/overview")).json()),
  );
  // Waits for the rest of the work, so that it doesn't continue while the services are being
  // closed.
  await warming.done;
  // Without this check, three empty overviews would also count as equal.
  expect(expected.has_data).toBe(true);
  expect(others).toEqual([expected, expected]);
});
