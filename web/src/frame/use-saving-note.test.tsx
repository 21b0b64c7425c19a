/*
 * Tests the message for slow saves by holding back the server's response.
 */
import { expect, test } from "vitest";
import { openForm } from "#testing/forms.ts";

test("shows a message while a save takes long, and hides it when the save is done", async () => {
  const page = await openForm("the buying criteria");
  const save = page.hold("PUT /settings/sourcing");
  page.type("30");
  await page.save();
  // Longer than the 4000 ms that a save may take without a message.
  await page.pass(5000);
  expect(page.toasts()).toEqual(["Still saving…"]);
  await save.release();
  await page.pass(500);
  expect(page.toasts()).not.toContain("Still saving…");
});
