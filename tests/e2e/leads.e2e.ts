/*
 * Checks that edits to leads survive when the window closes while the service is slow or failing.
 * The service runs inside the test's process, so the tests read the stored leads directly from it
 * instead of trusting what the page shows. Each test edits, disturbs the service, closes the
 * window and restarts the application with the same data folder, from which unsaved edits must
 * come back.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { getLeads } from "#service/areas/sourcing/leads/leads.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { startService } from "#service/server.ts";
import { launch } from "./launch.ts";

/** Opens the application so that a test can close and restart it with the same data. */
async function openRestartableApp() {
  const { origin, control, close } = await startService({ port: 0 });
  const userData = mkdtempSync(join(tmpdir(), "zq-"));
  let app = await launch({ service: origin, userData });
  // Closes whichever launch is current, since `restart` replaces `app`. The service closes even if
  // that fails. `launch` doesn't delete a folder it was given, so this does.
  onTestFinished(async () => {
    await app.close().finally(close);
    rmSync(userData, { recursive: true, force: true });
  });
  // These belong to the first launch, so `page` and `closeWindow` are of no use after `restart`.
  const { page, host } = app;
  await page.getByRole("button", { name: "Continue in demo mode" }).click();
  await page.locator("#main").waitFor();
  return {
    control,
    page,
    getStoredLeads: () => getLeads(control.service.workspaces.get(WORKSPACES.live.id)!, "amazon"),
    async closeWindow() {
      // Listens before closing, because an exit that came first would never be noticed.
      const ended = once(host, "exit");
      // Lets the page's unload handlers run, as when a user closes the window. This call doesn't
      // wait for the page to close, so the host's exit marks the end.
      await page.close({ runBeforeUnload: true });
      await ended;
    },
    async restart() {
      app = await launch({ service: origin, userData });
      const signIn = app.page.getByRole("button", { name: "Continue in demo mode" });
      // The restarted application may show the sign-in or go straight to the main area, so wait
      // for either.
      await signIn.or(app.page.locator("#main")).waitFor();
      if (await signIn.isVisible()) await signIn.click();
    },
  };
}

test("edits leads across two pages with the keyboard, and loses no edit if the window closes on a slow service", async () => {
  const { control, page, closeWindow, restart, ...app } = await openRestartableApp();
  const { keyboard } = page;
  await page.evaluate(() => location.assign("/leads"));
  const leads = app.getStoredLeads().slice(23, 27);
  // Looks the leads up by ID each time, so the result keeps the order of `leads` even if the
  // stored order changes.
  const getEditedLeads = () => leads.map(({ id }) => app.getStoredLeads().find((lead) => lead.id === id));

  await page.locator('tr[data-row-index="23"]').focus();
  await keyboard.press("Enter");
  await keyboard.press("Enter");
  for (const [i, { asin, id }] of leads.entries()) {
    if (i > 0) await keyboard.press("Alt+ArrowDown");
    await page.getByRole("complementary", { name: "Lead details" }).getByText(asin).first().waitFor();
    // Typing before the next lead's field has the focus could change the previous lead.
    await page.locator("#lead-acquisition_cost:focus").waitFor();
    // Only the last lead's save is delayed, and the fault must be in place before its value is
    // typed.
    if (i === 3) control.fault({ path: `/leads/${id}/fields`, delayMs: 1500 });
    await keyboard.type(`${i + 1}.25`);
  }
  await page.getByText("Saving…").waitFor();
  // This edit is made while the cost is still being saved, so the window closes with both under
  // way.
  await page.getByLabel("Notes").fill("Last words");

  await closeWindow();
  // The costs must be stored by the time the host has exited. The note may arrive only after the
  // restart, so it is polled for.
  expect(getEditedLeads().map((lead) => lead?.acquisition_cost)).toEqual(["1.25", "2.25", "3.25", "4.25"]);
  await restart();
  await expect.poll(() => getEditedLeads()[3]?.notes, { timeout: 45_000 }).toBe("Last words");
});

test("an edit that couldn't be saved before the window closed is saved at the next start", async () => {
  const { control, page, getStoredLeads, closeWindow, restart } = await openRestartableApp();
  const [lead] = getStoredLeads();
  await page.evaluate((id) => location.assign(`/leads?lead=${id}`), lead!.id);
  await page.getByLabel("Notes").waitFor();
  control.fault({ path: "/*", status: 503 });
  await page.getByLabel("Notes").fill("Last words");
  await closeWindow();

  // The service recovers only after the window has closed, so the edit can only have been saved by
  // the next start.
  control.clearFaults();
  await restart();
  const getNotes = () => getStoredLeads().find(({ id }) => id === lead!.id)?.notes;
  await expect.poll(getNotes, { timeout: 45_000 }).toBe("Last words");
});
