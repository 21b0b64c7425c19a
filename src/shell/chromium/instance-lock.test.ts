import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { lockInstance } from "./instance-lock.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "zq-lock-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test("the second start hands over its command line", async () => {
  const heard = vi.fn(() => true);
  expect(await lockInstance(folder, [], heard)).toBe(true);
  expect(await lockInstance(folder, ["a", "zq://b"], () => true)).toBe(false);
  await expect.poll(() => heard).toHaveBeenCalledWith(["a", "zq://b"]);
});

test.skipIf(process.platform === "win32")("what a killed instance left behind locks nobody out", async () => {
  const killed = `require("net").createServer().listen(process.argv[1], () => process.kill(process.pid, 9))`;
  spawnSync(process.execPath, ["-e", killed, join(folder, "instance")]);
  expect(await lockInstance(folder, [], () => true)).toBe(true);
});

test("a start while the running instance ends takes its place", async () => {
  const ending = `const { lockInstance } = await import(process.argv[1]);
    await lockInstance(process.argv[2], [], () => { setTimeout(() => process.exit(), 100); return false; });
    setInterval(() => {}, 1000);
    console.log("locked");`;
  const module = fileURLToPath(new URL("./instance-lock.ts", import.meta.url));
  const running = spawn(process.execPath, ["--input-type=module", "-e", ending, module, folder]);
  await once(running.stdout, "data");
  expect(await lockInstance(folder, [], () => true)).toBe(true);
});
