/*
 * Operates the notification settings page through its labelled controls, and checks both what it
 * shows and which PUT requests it sends.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

test("shows a change immediately and keeps the focus, sends the whole record, and reverts a change that fails", async () => {
  const page = await openPage("/settings/notifications", {
    // The page has no control for this stored field, so finding it in the request body proves that
    // a save keeps fields it didn't change.
    beforeRender: ({ callService }) => callService("PUT /me/notifications", { quiet_hours: "22-7" }),
  });
  const inApp = screen.getByLabelText("Price in app");
  const popUp = screen.getByLabelText("Price desktop pop-up");
  // Holding the response keeps the save pending, so the next checks see the state before the
  // server has answered.
  const save = page.holdResponse("PUT /me/notifications");
  await page.user.click(inApp);
  // The space goes to the focused switch during the save. It must not turn the switch back on or
  // send a second request.
  await page.user.keyboard(" ");
  expect([inApp.getAttribute("aria-checked"), document.activeElement]).toEqual(["false", inApp]);
  await save.release();
  await page.waitUntilSettled();
  expect(page.getRequests("PUT /me/notifications")).toMatchObject([
    {
      body: {
        quiet_hours: "22-7",
        categories: { price: { email: "instant", in_app: false, desktop: true } },
      },
    },
  ]);
  // Without the inbox, there are no pop-ups either.
  expect([popUp.getAttribute("aria-checked"), popUp.hasAttribute("disabled")]).toEqual(["false", true]);

  // This click tries to turn the inbox on again, so after the failure the switch must return to
  // the saved "false".
  page.control.fault({ method: "PUT", path: "/me/notifications", status: 409, body: { detail: "Busy" } });
  await page.user.click(inApp);
  await screen.findByText("Busy");
  await page.waitUntilSettled();
  expect(inApp.getAttribute("aria-checked")).toBe("false");
});

test("only saves a low-stock threshold that is a whole number in the allowed range", async () => {
  const page = await openPage("/settings/notifications");
  // Only 100000, the upper limit itself, may lead to a request. 12.5 isn't whole, and -1 and
  // 100001 are out of range.
  for (const text of ["12.5", "-1", "100001", "10", "100000"]) {
    await page.user.clear(screen.getByLabelText("Low-stock threshold"));
    await page.user.keyboard(`${text}{Enter}`);
  }
  await page.waitUntilSettled();
  expect(page.getRequests("PUT /me/notifications")).toMatchObject([{ body: { low_stock_units: 100_000 } }]);
});

test("says that there are no low-stock alerts while Inventory is off in every channel", async () => {
  const page = await openPage("/settings/notifications");
  const isWarningShown = () => screen.queryByText(/You won't be alerted/) !== null;
  await page.user.click(screen.getByLabelText("Inventory in app"));
  await page.waitUntilSettled();
  expect(isWarningShown()).toBe(false);
  // Email was still on until here, so the warning may only appear after this second step.
  await page.user.selectOptions(screen.getByLabelText("Inventory email"), "Off");
  await page.waitUntilSettled();
  expect(isWarningShown()).toBe(true);
});
