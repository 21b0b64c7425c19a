/*
 * Tests the profit calculator from the user's side, first with the keyboard alone and then in a
 * small window. Both tests share one running application, so the second starts wherever the first
 * ended and opens the calculator itself through its link.
 */
import { expect, test } from "vitest";
import { openDemo } from "./demo.ts";

const demo = openDemo();

test("the calculator can be used with the keyboard only", async () => {
  const { page } = demo;
  const { keyboard } = page;
  const results = page.getByRole("region", { name: "Calculator results" });
  const focusField = async (name: string) => {
    const isFocused = () =>
      page.getByRole("textbox", { name, exact: true }).evaluate((field) => field === document.activeElement);
    // Gives up after 40 presses without failing. The text then lands in the wrong field, and a
    // later wait for a result fails.
    for (let presses = 0; presses < 40 && !(await isFocused()); presses++) await keyboard.press("Tab");
  };

  await keyboard.press("g");
  await keyboard.press("c");
  await results.getByText("Enter a sale price to start").waitFor();

  // The price is typed right after the shortcut, without looking for the field, so the field must
  // exist by then.
  await page.getByLabel("Sale price", { exact: true }).waitFor();
  await keyboard.press("/");
  await keyboard.type("25");
  // With the price of 25, the referral fee is 3.75. The profit is then 25 − 8 − 3.75 − 4.50 − 0.50
  // for prep = 8.25.
  const fields = { "Cost price": "8", "Referral fee rate": "15", "FBA fulfillment fee": "4.50" };
  for (const [name, value] of Object.entries(fields)) {
    await focusField(name);
    await keyboard.type(value);
  }
  // The buying criteria add $0.50 for prep, and require an ROI of 30%.
  await results.getByRole("figure", { name: "Net profit per unit: $8.25" }).waitFor();

  // Skip the other fees, and open the group with the targets.
  await focusField("Storage fee per unit");
  for (const key of ["Tab", "Tab", "Enter"]) await keyboard.press(key);
  await focusField("Minimum profit");
  await keyboard.type("3");
  await keyboard.press("Enter");
  await results.getByText("Profitable and meets your targets").waitFor();
  // This matches the highest cost with an ROI of 30%: (25 − 3.75 − 4.50 − 0.50) / 1.3 = 12.50. The
  // minimum profit of 3 alone would allow 13.25.
  await results.getByText("$12.50", { exact: true }).waitFor();
  expect(await page.getByRole("table", { name: "What-if scenarios" }).getByRole("row").count()).toBe(8);
});

test("scrolls the totals of a bulk purchase into view next to its quantity", async () => {
  const { page } = demo;
  await page.setViewportSize({ width: 1024, height: 700 });
  await page.getByRole("link", { name: "Profit Calculator" }).first().click();
  await page.getByLabel("Sale price", { exact: true }).fill("25");
  for (const group of [/^Your cost/, /^Fulfilment & fees/, /^Buying in bulk/])
    await page.getByRole("button", { name: group }).click();
  const quantity = page.getByLabel("Quantity");
  await quantity.fill("48");
  // The quantity is checked again after the totals, because scrolling to them could push it out of
  // the window.
  for (const part of [page.getByRole("region", { name: "Buying 48 units" }), quantity]) {
    const isInSight = () =>
      part.evaluate((element) => {
        const { top, bottom } = element.getBoundingClientRect();
        return top > 0 && bottom <= innerHeight;
      });
    // Polls, because the scrolling may still be going on after the quantity is filled in.
    await expect.poll(isInSight).toBe(true);
  }
});
