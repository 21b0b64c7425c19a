import { expect, test } from "vitest";
import { openForm } from "#testing/forms.ts";

test("a save that takes long is told of in one quiet word, which goes with it", async () => {
  const page = await openForm("the buying criteria");
  const save = page.hold("PUT /settings/sourcing");
  page.type("30");
  await page.save();
  await page.pass(5000);
  expect(page.toasts()).toEqual(["Still being saved"]);
  await save.release();
  await page.pass(500);
  expect(page.toasts()).not.toContain("Still being saved");
});
