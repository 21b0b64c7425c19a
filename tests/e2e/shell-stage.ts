/*
 * Provides the surroundings for tests of the host: a temporary folder, a small page, a local HTTP
 * server and a script that records opened URLs. `createShellStage` registers its own hooks, so
 * call it at the top level of a test file. The server's address is only known once `beforeAll` has
 * run.
 */
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll } from "vitest";
import { type LaunchedApp, type LaunchOptions, launch } from "./launch.ts";

/** Runs the host with an empty page, and a service whose responses each test defines. */
export function createShellStage() {
  const folder = mkdtempSync(join(tmpdir(), "zq-shell-"));
  const openedFile = join(folder, "opened");
  // The server looks this variable up for each request, so a new listener applies immediately. It
  // stays in place for later tests until another one replaces it.
  let handleRequest: RequestListener = (_request, response) => response.end();
  let app: LaunchedApp | undefined;

  const stage = {
    folder,
    pageFolder: join(folder, "page"),
    service: createServer((request, response) => handleRequest(request, response)),
    origin: "",
    respondWith(listener: RequestListener) {
      handleRequest = listener;
    },
    async open(options: Partial<LaunchOptions> = {}): Promise<LaunchedApp> {
      // Values from the test override these defaults. The merged `env` comes last in the call
      // below, or `options.env` would replace it.
      const env = { BROWSER: join(folder, "opener"), XDG_CURRENT_DESKTOP: "", ...options.env };
      app = await launch({ service: stage.origin, pageFolder: stage.pageFolder, ...options, env });
      return app;
    },
    /** The URLs that were opened in the user's browser. */
    getOpenedUrls: () => (existsSync(openedFile) ? readFileSync(openedFile, "utf8").trim().split("\n") : []),
  };

  beforeAll(async () => {
    mkdirSync(stage.pageFolder);
    writeFileSync(join(stage.pageFolder, "index.html"), "<!doctype html><title>Mine</title><h1>Page</h1>");
    writeFileSync(join(folder, "opener"), `#!/bin/sh\necho "$1" >> ${openedFile}\n`, { mode: 0o755 });
    await once(stage.service.listen(0, "127.0.0.1"), "listening");
    stage.origin = `http://127.0.0.1:${(stage.service.address() as AddressInfo).port}`;
  });
  afterEach(async () => {
    await app?.close();
    app = undefined;
    // The file is missing if the test opened no URL, which `force` ignores.
    rmSync(openedFile, { force: true });
  });
  afterAll(() => {
    stage.service.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  return stage;
}
