/*
 * Runs the reports page as a user would, against a simulated service, and checks the requests,
 * files and messages that result. The focus is on moments when the form and the preview disagree:
 * changed options, a switch of type during a build, and a failed rebuild. Queries that start with
 * getBy throw if nothing matches, so a line with only such a query is also a check.
 */
import { fireEvent } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * Advances the test's clock after the click so that the work it started can proceed.
 */
async function press(page: OpenPage, name: string) {
  await page.user.click(page.main.getByRole("button", { name }));
  await page.advanceTime(1);
}

test("disables the preview's actions while the options are different", async () => {
  const page = await openPage("/reports?type=product_profitability&period=7d");
  page.main.getByText(/^Restored period: Last 7 days/);
  await press(page, "Generate report");
  page.main.getByText(/^Product profitability: Mar 5/);

  await page.user.selectOptions(page.main.getByLabelText("Period"), "30d");
  page.main.getByText(/^You changed the options/);
  expect(page.main.queryByTestId("restored-period")).toBeNull();
  // This click must do nothing, because the button is disabled while the options differ from the
  // preview.
  fireEvent.click(page.main.getByText("Export CSV"));

  // Going back to 7d makes the preview current again without a new build.
  await page.user.selectOptions(page.main.getByLabelText("Period"), "7d");
  await press(page, "Export CSV");
  // One request is the report and the other is the second export. A third would mean that the
  // disabled button had worked.
  expect(page.getRequests("POST /reports/*").map(({ body }) => body)).toEqual([
    { period: "7d" },
    { period: "7d" },
  ]);
  expect(page.files.map(({ name }) => name)).toEqual([
    "zanquill-product-profitability-harbor-lane-2026-03-05-to-2026-03-08.csv",
  ]);
});

test.each(["release", "lose"] as const)(
  "ignores the result of a report if the user has chosen another type: %s",
  async (end) => {
    const page = await openPage("/reports");
    const build = page.holdResponse("POST /reports/seller_performance");
    await press(page, "Generate report");
    page.main.getByText("Building the report…");
    await page.user.click(page.main.getByRole("radio", { name: /^Inventory/ }));
    // The response arrives or fails only after the switch to Inventory. Neither outcome may show a
    // preview or a toast.
    await build[end]();
    await page.waitUntilSettled();
    page.main.getByText("Choose a report, then Generate report");
    expect(page.getToasts()).toEqual([]);
  },
);

test("shows errors from the page and the service at their field until the next edit", async () => {
  const page = await openPage("/reports?type=brand");
  await press(page, "Generate report");
  page.main.getByText("Choose a brand.");
  // The page's own check must stop the form before a request is sent.
  expect(page.getRequests("POST /reports/*")).toEqual([]);

  await page.user.type(page.main.getByLabelText("Brand"), "Nobody");
  expect(page.main.queryByRole("alert")).toBeNull();
  await press(page, "Generate report");
  expect(page.main.getByRole("alert").textContent).toMatch(/^No brand named “Nobody”/);
});

test("suggests a name for the PDF that includes the report, the seller and the dates", async () => {
  const page = await openPage("/reports?period=7d");
  await press(page, "Generate report");
  let name = "";
  // Reads the title at the moment of printing, since it is only set for that purpose.
  vi.stubGlobal("print", () => {
    name = document.title;
  });
  await press(page, "Save as PDF");
  expect(name).toMatch(/^Seller performance, Mar 5 – Mar 8, 2026 · Harbor & Lane/);
});

test("the previous preview stays usable if a new report fails", async () => {
  const page = await openPage("/reports?type=sourcing");
  await press(page, "Generate report");
  page.control.fault({ path: "/reports/sourcing", status: 500 });
  await press(page, "Generate report");
  page.main.getByText("Couldn't generate the updated report. The preview below is the previous one.");
  // The options haven't changed since the first build, so its snapshot can still be exported.
  await press(page, "Export CSV");
  expect(page.files).toHaveLength(1);
});
