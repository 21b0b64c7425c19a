/*
 * Exports a CSV from the leads page twice, with `wasSaved` replaced by promises that the test
 * settles itself, so that the moment before the save is confirmed can be observed.
 */
import { act, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

test("reports success only once the file is saved, and says so if it isn't", async () => {
  const page = await openPage("/leads");
  const dialogs: PromiseWithResolvers<boolean>[] = [];
  page.bridge.shell.wasSaved = () => {
    dialogs.push(Promise.withResolvers<boolean>());
    return dialogs.at(-1)!.promise;
  };
  for (const [isSaved, message] of [
    [false, "The file wasn't saved."],
    [true, "CSV export downloaded"],
  ] as const) {
    await page.user.click(screen.getByRole("button", { name: "Export CSV" }));
    await page.waitUntilSettled();
    // The save is still undecided here, so its outcome must not be announced yet.
    expect(page.getToasts()).not.toContain(message);
    await act(async () => dialogs.at(-1)!.resolve(isSaved));
    await page.waitUntilSettled();
    expect(page.getToasts()).toEqual([message]);
  }
});
