/*
 * Starts a sample service, launches the built page against it and signs in, then returns both with
 * one `close` that undoes everything.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { PEOPLE, type ServiceOptions } from "#service/kernel/service.ts";
import { type RunningService, startService } from "#service/server.ts";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { launch } from "../../tests/e2e/launch.ts";
import { getPageFolder } from "./page-build.ts";

declare const zanquill: ZanquillBridge;

interface SignedInWindow {
  page: Page;
  service: RunningService;
  /** The folder with the built page. */
  pageFolder: string;
  close(): Promise<void>;
}

/** Opens the built application with new sample data, and signs in. */
export async function openSignedInWindow(size?: ServiceOptions["size"]): Promise<SignedInWindow> {
  // The service has to start first, because the page folder and the launch both take its origin.
  const service = await startService({ port: 0, size });
  const folder = mkdtempSync(join(tmpdir(), "zq-bench-"));
  const pageFolder = getPageFolder(service.origin, join(folder, "page"));
  const { page, close } = await launch({ service: service.origin, pageFolder });
  const { email, name } = PEOPLE.owner;
  // The callback runs in the page and can't see this function's variables, so the email and name
  // go in as an argument.
  await page.evaluate(([email, name]) => zanquill.auth.devSignIn(email, name), [email, name] as const);
  return {
    page,
    service,
    pageFolder,
    async close() {
      // This is the `close` from `launch`, not the method itself, so there is no recursion.
      await close();
      await service.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
