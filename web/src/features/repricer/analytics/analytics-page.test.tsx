/*
 * Takes the analytics page through its empty states, then checks that a reversed date range sends
 * nothing.
 */
import { fireEvent } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

test("says why each view is empty, and sends no request while the dates are in the wrong order", async () => {
  const page = await openPage("/repricer/analytics");
  page.main.getByLabelText("Repricer results");
  await page.user.click(page.main.getByText("Walmart"));
  await page.main.findByText("No sales in this period");

  await page.user.click(page.main.getByText("Custom"));
  const [start, end] = document.querySelectorAll("input[type=date]");
  fireEvent.change(start!, { target: { value: "2024-02-01" } });
  fireEvent.change(end!, { target: { value: "2024-02-10" } });
  await page.main.findByText(/stored for these listings from 2024-02-01 to 2024-02-10/);
  await page.user.selectOptions(page.main.getByLabelText("Marketplace"), "Amazon MX");
  await page.main.findByText("No repriced listings in this view");

  // Counted after the last valid view has loaded, so that the comparison below covers just the
  // reversed dates.
  const requestCount = page.getRequests("GET /repricer/analytics").length;
  // The end now falls before the start of 2024-02-01. The page hides its content as well, so the
  // link of the empty state disappears.
  fireEvent.change(end!, { target: { value: "2024-01-10" } });
  // Gives an unwanted request time to be recorded before the count is compared.
  await page.waitUntilSettled();
  expect(page.getRequests("GET /repricer/analytics")).toHaveLength(requestCount);
  expect(page.main.queryByText("Start repricing")).toBeNull();
});
