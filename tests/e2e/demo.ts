import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect } from "vitest";
import { type RunningService, startService } from "#service/server.ts";
import { type LaunchedApp, launch } from "./launch.ts";

/** Opens the application for the tests of one file, signed in and with its own sample data. */
export function openDemo(): { page: Page; service: RunningService } {
  const demo = {} as { page: Page; service: RunningService };
  let app: LaunchedApp | undefined;

  beforeAll(async () => {
    demo.service = await startService({ port: 0 });
    app = await launch({ service: demo.service.origin });
    demo.page = app.page;
    await demo.page.getByRole("button", { name: "Continue in demo mode" }).click();
    await demo.page.locator("#main").waitFor();
  });
  afterAll(async () => {
    await app?.close();
    await demo.service?.close();
  });
  return demo;
}

/** Waits until the focused element matches the selector. */
export const expectFocus = (page: Page, selector: string) =>
  expect.poll(() => page.evaluate((it) => document.activeElement?.matches(it), selector)).toBe(true);
