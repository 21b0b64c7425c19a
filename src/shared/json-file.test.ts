/*
 * Simulates a full disk during a second write and checks that the first write's content stays
 * readable.
 */
import { existsSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openJsonFile } from "./json-file.ts";

test.skipIf(!existsSync("/dev/full"))("keeps the old content if a write fails", () => {
  const folder = mkdtempSync(join(tmpdir(), "zq-file-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = openJsonFile(join(folder, "settings.json"));
  file.write({ zoom: 1 });
  // Writes to `/dev/full` fail with ENOSPC. The link must come after the first write, which would
  // otherwise fail too.
  symlinkSync("/dev/full", join(folder, "settings.json.new"));
  expect(() => file.write({ zoom: 2 })).toThrow("ENOSPC");
  expect(file.read()).toEqual({ zoom: 1 });
});
