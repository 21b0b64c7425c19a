/*
 * Checks the slow-save message from start to end: a held PUT keeps the save running past the 4000
 * ms limit, and its release removes the toast.
 */
import { expect, test } from "vitest";
import { openForm } from "#testing/forms.ts";

test("shows a message while a save takes long, and hides it when the save is done", async () => {
  const page = await openForm("the buying criteria");
  const save = page.holdResponse("PUT /settings/sourcing");
  page.type("30");
  await page.save();
  await page.advanceTime(5000);
  expect(page.getToasts()).toEqual(["Still saving…"]);
  await save.release();
  await page.advanceTime(500);
  expect(page.getToasts()).not.toContain("Still saving…");
});
