/*
 * Checks that a write survives three failed renames and creates a missing folder.
 */
import fs, { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { writeFileAtomically } from "./atomic-file.ts";

test("retries while another program has the file open", () => {
  const folder = mkdtempSync(join(tmpdir(), "zq-file-"));
  const { renameSync } = fs;
  const codes = ["EPERM", "EACCES", "EBUSY"];
  fs.renameSync = (...names) => {
    const code = codes.shift();
    // Each attempt uses up one code, so the fourth rename is the real one, after about 60 ms of
    // waiting.
    if (code) throw Object.assign(new Error(code), { code });
    renameSync(...names);
  };
  // Without this, the named import in atomic-file.ts would keep calling the real function.
  syncBuiltinESMExports();
  onTestFinished(() => {
    fs.renameSync = renameSync;
    syncBuiltinESMExports();
    rmSync(folder, { recursive: true });
  });

  writeFileAtomically(join(folder, "new", "file"), "content");
  expect(readFileSync(join(folder, "new", "file"), "utf8")).toBe("content");
});
