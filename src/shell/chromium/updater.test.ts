/*
 * Runs the updater as on Windows, with a fake application, feed and installer but real files in a
 * temporary folder. `setUp` connects them and decides which bytes the package request returns. One
 * test follows a good package from check to installation, and the others serve bytes that don't
 * match the metadata.
 */
import { createHash } from "node:crypto";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Updater } from "./updater.ts";

/**
 * At 3 MiB, this is larger than the updater's progress step of 1 MiB.
 */
const PACKAGE = new Uint8Array(3 * 1024 * 1024).fill(7);
const sha512 = createHash("sha512").update(PACKAGE).digest("base64");
/**
 * The YAML block after `releaseNotes` keeps its final line break, which is why the test expects
 * `Faster.\n`.
 */
const metadata = `version: 1.2.0
files:
  - url: Zanquill-1.2.0-setup.exe
    sha512: ${sha512}
    size: ${PACKAGE.length}
releaseNotes: |
  Faster.
`;

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "zq-update-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

function setUp(served: Uint8Array<ArrayBuffer>) {
  const app = {
    // This mock only records the callback, so a test can check what happens before and after the
    // application exits.
    getPath: () => folder,
    quit: vi.fn<(act: () => void) => void>(),
    beforeExit: null as (() => void) | null,
  };
  const runInstaller = vi.fn();
  const fetch = vi.fn(async (url: unknown) => new Response(String(url).endsWith(".yml") ? metadata : served));
  const updater = new Updater({ app, platform: "win32", fetch, runInstaller });
  updater.setFeed({
    url: "https://feed.example/win",
    fetchLatest: async ({ channelFile, fetchText, parse }) =>
      parse((await fetchText(`https://feed.example/win/${channelFile}`)) ?? ""),
  });
  return { updater, app, runInstaller, fetch };
}

test("downloads the package once, and installs it when the application exits", async () => {
  const { updater, app, runInstaller, fetch } = setUp(PACKAGE);
  const progress = vi.fn();
  updater.onProgress(progress);
  expect(() => updater.quitAndInstall({ silent: true, restart: true })).toThrow("No update is ready");
  expect(await updater.checkForUpdates()).toMatchObject({ version: "1.2.0", releaseNotes: "Faster.\n" });
  await updater.downloadUpdate();
  // The second call finds the finished file with the right hash. The count therefore stays at two
  // requests: one for the metadata and one for the package.
  await updater.downloadUpdate();
  expect(fetch).toHaveBeenCalledTimes(2);
  expect(progress).toHaveBeenLastCalledWith(expect.objectContaining({ percent: 100 }));

  updater.quitAndInstall({ silent: true, restart: true });
  expect(runInstaller).not.toHaveBeenCalled();
  // Runs the callback that was passed to `quit`, as the application does once it has quit.
  app.quit.mock.calls[0]![0]();
  const file = join(folder, "updates/Zanquill-1.2.0-setup.exe");
  expect(runInstaller).toHaveBeenCalledWith(file, { shouldRestart: true });
  expect(readFileSync(file).equals(PACKAGE)).toBe(true);
});

// The first package has the right length but holds zeros, the second lacks one byte, and the third
// exceeds the size in the metadata by one byte.
test.each([
  ["changed", new Uint8Array(PACKAGE.length)],
  ["incomplete", PACKAGE.slice(1)],
  ["too long", new Uint8Array(PACKAGE.length + 1).fill(7)],
])("deletes a package that is %s", async (_name, served) => {
  const { updater, app } = setUp(served);
  await updater.checkForUpdates();
  await expect(updater.downloadUpdate()).rejects.toThrow("sha512 checksum mismatch");
  // Neither the partial file nor one with the final name may remain.
  expect(readdirSync(join(folder, "updates"))).toEqual([]);
  expect(() => updater.quitAndInstall({ silent: true, restart: true })).toThrow();
  expect(app.beforeExit).toBeNull();
});
