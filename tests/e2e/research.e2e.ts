import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningService, startService } from "#service/server.ts";
import type { Product } from "#service/world/world.ts";
import { type Launched, launch } from "./launch.ts";

let service: RunningService;
let app: Launched;

beforeAll(async () => {
  service = await startService({ port: 0 });
  app = await launch({ service: service.origin });
  await app.page.getByRole("button", { name: "Continue in demo mode" }).click();
  await app.page.locator("#main").waitFor();
});
afterAll(async () => {
  await app?.close();
  await service.close();
});

test("a scanned product is found, looked at, saved to a new folder and opened, all by keyboard", async () => {
  const { page } = app;
  const { keyboard } = page;
  const [{ asin, title, upc }, another] = service.control.service.world.products.slice(7) as [
    Product,
    Product,
  ];

  await keyboard.press("g");
  await keyboard.press("r");
  await page.getByLabel("ASIN, UPC, EAN, ISBN or keyword").waitFor();
  await keyboard.type("200000000000\n");
  await page.getByText("No products match “200000000000”").waitFor();
  // A scan takes the place of the one before, however quickly it follows.
  await keyboard.type(`${another.upc}\n${upc}\n`);
  await page.getByText(`1 result for “${upc}”`).waitFor();

  const row = page.getByRole("row", { name: title });
  await row.focus();
  await keyboard.press("Enter");
  const details = page.getByRole("complementary", { name: `Details: ${asin}` });
  await details.waitFor();
  await keyboard.press("Escape");
  await details.waitFor({ state: "detached" });

  await row.getByRole("button", { name: `Save: ${title}` }).focus();
  await keyboard.press("Enter");
  await page.getByRole("menuitem", { name: "New folder…" }).press("Enter");
  await page.getByLabel("New folder").waitFor();
  await keyboard.type("Scanned today\n");
  await row.getByRole("button", { name: `Saved · Scanned today: ${title}` }).waitFor();

  // The focus is on the row's button still.
  await keyboard.type(`${another.upc}\n`);
  await page.getByText(`1 result for “${another.upc}”`).waitFor();
  await keyboard.type(`${asin.toLowerCase()}\n`);
  await page.waitForURL((url) => url.pathname === `/research/${asin}`);
  expect(new URL(page.url()).search).toBe("");
});
