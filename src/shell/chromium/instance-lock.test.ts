/*
 * Tests `lockInstance` with real sockets, in a new folder for each test. Where both starts can
 * live in one process, a test simply calls it twice. Where the first one has to hang, exit or be
 * killed, it runs in a child process and the test acts as the second start. A result of true means
 * that the caller now holds the lock, and false that another instance took the command line.
 */
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { chmodSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { createConnection } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { describeWriteError } from "./failed-start.ts";
import { lockInstance } from "./instance-lock.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "zq-lock-"));
});
afterEach(() => {
  rmSync(folder, { recursive: true });
  vi.restoreAllMocks();
});

// The repeated part alone has 5 * 30 = 150 bytes, over the limit of 100 for a socket path, so that
// case goes through the change of working directory.
test.each(["", "long/".repeat(30)])(
  "a second start passes its command line to the first %.4s",
  async (deep) => {
    const place = join(folder, deep);
    const onSecondStart = vi.fn(() => true);
    expect(await lockInstance(place, [], onSecondStart)).toBe(true);
    expect(await lockInstance(place, ["a", "zq://b"], () => true)).toBe(false);
    await expect.poll(() => onSecondStart).toHaveBeenCalledWith(["a", "zq://b"]);
    // In any other folder, another user could create the socket first.
    if (process.platform !== "win32") expect(readdirSync(place)).toContain("instance");
  },
);

test.skipIf(process.platform === "win32")("names a folder that can't be written to", async () => {
  chmodSync(folder, 0o555);
  const isRoot = process.geteuid?.() === 0;
  // Root can write despite the folder's mode, so give up its rights for this call.
  if (isRoot) process.seteuid?.(65534);
  // Turning the rejection into a value lets the next line restore root before anything is
  // asserted, and before the folder is removed.
  const failure = await lockInstance(folder, [], () => true).catch((error) => error);
  if (isRoot) process.seteuid?.(0);
  expect(describeWriteError(folder, failure)).toMatch(
    `Nothing can be saved in ${folder}: permission denied.`,
  );
});

test.skipIf(process.platform === "win32")("keeps running if a second start is aborted", async () => {
  const onSecondStart = vi.fn(() => true);
  await lockInstance(folder, [], onSecondStart);
  const brokenOff = createConnection(join(folder, "instance"));
  // The connection is gone by the time the first instance answers, so its write can fail. The last
  // check proves that it still responds.
  brokenOff.write("[]\n", () => brokenOff.destroy());
  await once(brokenOff, "close");
  await expect.poll(() => onSecondStart).toHaveBeenCalledOnce();
  expect(await lockInstance(folder, [], onSecondStart)).toBe(false);
});

test.skipIf(process.platform === "win32")(
  "starts even if the working directory has been deleted",
  async () => {
    const before = process.cwd();
    const place = join(folder, "data");
    process.chdir(mkdtempSync(join(folder, "old-")));
    rmSync(process.cwd(), { recursive: true });
    // The path is short enough to be used without changing directory, which matters because there
    // would be no folder to return to. Later tests need an existing one, so it is restored even on
    // failure.
    const hasStarted = await lockInstance(place, [], () => true).finally(() => process.chdir(before));
    expect(hasStarted).toBe(true);
  },
);

/** Starts another process that can use `lockInstance`. Resolves after its first output. */
async function startProcess(work: string): Promise<ChildProcess> {
  const program = `const { lockInstance } = await import(process.argv[1]); const folder = process.argv[2]; ${work}`;
  const module = new URL("./instance-lock.ts", import.meta.url).href;
  const child = spawn(process.execPath, ["--input-type=module", "-e", program, module, folder], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  // The scripts print only after they hold the lock, so the caller can't get there first.
  await once(child.stdout, "data");
  return child;
}

test.skipIf(process.platform === "win32")("starts again after being killed", async () => {
  // Signal 9 skips all exit handlers, so the socket file stays behind with nobody listening.
  const killed = `require("net").createServer().listen(process.argv[1], () => process.kill(process.pid, 9))`;
  spawnSync(process.execPath, ["-e", killed, join(folder, "instance")]);
  expect(await lockInstance(folder, [], () => true)).toBe(true);
});

test.skipIf(process.platform === "win32")(
  "a second start says that it's waiting if the first doesn't respond",
  async () => {
    const say = vi.spyOn(console, "log").mockImplementation(() => {});
    const halted = await startProcess(`await lockInstance(folder, [], () => true);
    setInterval(() => {}, 1000);
    console.log("locked");`);
    // The system still accepts connections for a stopped process, so the second start connects but
    // gets no answer.
    halted.kill("SIGSTOP");
    const second = lockInstance(folder, [], () => true);
    // The notice comes after two seconds, so this has to wait longer than that.
    await vi.waitFor(
      () => expect(say).toHaveBeenCalledWith(expect.stringMatching(/isn't responding/)),
      10_000,
    );
    // Once it continues, the first instance reads the waiting command line and accepts it, so the
    // second start gets false.
    halted.kill("SIGCONT");
    expect(await second).toBe(false);
    halted.kill();
  },
);

test("a second start waits for the first to close, then takes over", async () => {
  const say = vi.spyOn(console, "log").mockImplementation(() => {});
  // Returning false reports that this instance is closing and leaves the connection open. Its exit
  // 100 ms later ends the connection, which is what the second start waits for.
  await startProcess(`await lockInstance(folder, [], () => { setTimeout(() => process.exit(), 100); return false; });
    setInterval(() => {}, 1000);
    console.log("locked");`);
  expect(await lockInstance(folder, [], () => true)).toBe(true);
  // Exactly one message also rules out the notice about a window that isn't responding.
  expect(say).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^Waiting/));
});
