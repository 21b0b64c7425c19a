import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { lockInstance } from "./instance-lock.ts";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "zq-lock-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test("the second start hands over its command line", async () => {
  const heard = vi.fn();
  expect(await lockInstance(folder, [], heard)).toBe(true);
  expect(await lockInstance(folder, ["a", "zq://b"], () => {})).toBe(false);
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(["a", "zq://b"]));
});

test.skipIf(process.platform === "win32")("what a killed instance left behind locks nobody out", async () => {
  const killed = `require("net").createServer().listen(process.argv[1], () => process.kill(process.pid, 9))`;
  spawnSync(process.execPath, ["-e", killed, join(folder, "instance")]);
  expect(await lockInstance(folder, [], () => {})).toBe(true);
});
