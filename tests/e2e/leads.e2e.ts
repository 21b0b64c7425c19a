import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { leadsOf } from "#service/areas/sourcing/leads/leads.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { startService } from "#service/server.ts";
import { launch } from "./launch.ts";

test("leads are worked across a page's end by keyboard, and closing on a slow service loses no edit", async () => {
  const { origin, control, close } = await startService({ port: 0 });
  const app = await launch({ service: origin });
  onTestFinished(() => app.close().finally(close));
  const { page, host } = app;
  const { keyboard } = page;
  await page.getByRole("button", { name: "Continue in demo mode" }).click();
  await page.locator("#main").waitFor();
  await page.evaluate((id) => {
    localStorage.setItem("zq.desktop.org.v1", id);
    location.assign("/leads");
  }, WORKSPACES.live.id);
  const stored = () => leadsOf(control.service.workspaces.get(WORKSPACES.live.id)!, "amazon").slice(23, 27);
  const leads = stored();

  await page.locator('tr[data-row-index="23"]').focus();
  await keyboard.press("Enter");
  await keyboard.press("Enter");
  for (const [i, { asin, id }] of leads.entries()) {
    if (i > 0) await keyboard.press("Alt+ArrowDown");
    await page.getByRole("complementary", { name: "Lead details" }).getByText(asin).first().waitFor();
    await page.locator("#lead-acquisition_cost:focus").waitFor();
    if (i === 3) control.fault({ path: `/leads/${id}/fields`, delayMs: 1500 });
    await keyboard.type(`${i + 1}.25`);
  }
  await page.getByText("Saving…").waitFor();
  await page.getByLabel("Notes").fill("Last words");

  const ended = once(host, "exit");
  await page.close({ runBeforeUnload: true });
  await ended;
  expect(stored().map((lead) => lead.acquisition_cost)).toEqual(["1.25", "2.25", "3.25", "4.25"]);
  expect(stored()[3]?.notes).toBe("Last words");
});

test("an edit made while the service is down and the window closes is saved at the next start", async () => {
  const { origin, control, close } = await startService({ port: 0 });
  const userData = mkdtempSync(join(tmpdir(), "zq-"));
  let app = await launch({ service: origin, userData });
  onTestFinished(async () => {
    await app.close().finally(close);
    rmSync(userData, { recursive: true, force: true });
  });
  const stored = () => leadsOf(control.service.workspaces.get(WORKSPACES.live.id)!, "amazon");
  const [lead] = stored();
  await app.page.getByRole("button", { name: "Continue in demo mode" }).click();
  await app.page.locator("#main").waitFor();
  await app.page.evaluate(
    ([workspace, id]) => {
      localStorage.setItem("zq.desktop.org.v1", workspace);
      location.assign(`/leads?lead=${id}`);
    },
    [WORKSPACES.live.id, lead!.id] as const,
  );
  await app.page.getByLabel("Notes").waitFor();
  control.fault({ path: "/*", status: 503 });
  await app.page.getByLabel("Notes").fill("Last words");
  const ended = once(app.host, "exit");
  await app.page.close({ runBeforeUnload: true });
  await ended;

  control.clearFaults();
  app = await launch({ service: origin, userData });
  const signIn = app.page.getByRole("button", { name: "Continue in demo mode" });
  await signIn.or(app.page.locator("#main")).waitFor();
  if (await signIn.isVisible()) await signIn.click();
  const notes = () => stored().find(({ id }) => id === lead!.id)?.notes;
  await expect.poll(notes, { timeout: 45_000 }).toBe("Last words");
});
