/*
 * Builds a package, starts it with a bare environment and signs in to the demo. The package, the
 * home folder and the browser's wrapper script all lie in one temporary folder, which is deleted
 * at the end. The page is reached through the browser's debugging port, as in the other launches.
 */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { expect, test } from "vitest";
import { DEVELOPMENT_BUILD } from "#main/build-config.ts";
import { startService } from "#service/server.ts";
import { ensureBrowser } from "../../scripts/lib/browser.ts";
import { buildPackage } from "../../scripts/lib/package-build.ts";
import { connect } from "./launch.ts";

test("a package runs without the sources and without an installed Node.js", async () => {
  const folder = mkdtempSync(join(tmpdir(), "zq-package-"));
  const service = await startService({ port: 0 });
  // The service's address is built into the package, so the service must be running before the
  // build.
  const values = { ...DEVELOPMENT_BUILD, apiBaseUrl: service.origin };
  const launcher = await buildPackage(join(folder, "app"), values);
  // Check that this module loads. It isn't part of the bundle, because it has a binary for each system.
  execFileSync(join(folder, "app/node"), ["-e", 'require("@napi-rs/keyring")'], { cwd: dirname(launcher) });

  const tools = join(folder, "tools");
  mkdirSync(tools);
  // This folder comes first in `PATH`, so a search for `chromium` finds this script. It adds the
  // headless option and passes on all other arguments.
  writeFileSync(join(tools, "chromium"), `#!/bin/sh\nexec "${ensureBrowser()}" --headless=new "$@"\n`, {
    mode: 0o755,
  });
  // Use a separate home folder, because the application registers its links there.
  const env = {
    HOME: join(folder, "home"),
    PATH: [tools, "/usr/bin", "/bin"].join(delimiter),
    ZQ_DEBUGGABLE: "1",
  };
  // `env` replaces the test's environment instead of extending it, so no Node.js settings or paths
  // leak in.
  const host = spawn(launcher, { cwd: folder, env, stdio: "inherit" });
  const ended = once(host, "exit");
  try {
    const { page } = await connect(join(folder, "home/.config/Zanquill development"));
    await page.getByRole("button", { name: "Continue in demo mode" }).click();
    await page.getByRole("heading", { name: "Choose your layout" }).waitFor();
    expect(existsSync(join(folder, "home/.local/share/applications/zanquill-dev.desktop"))).toBe(true);
  } finally {
    // The host must have ended before the folder is deleted, because it could still write there.
    host.kill();
    await ended;
    await service.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
});
