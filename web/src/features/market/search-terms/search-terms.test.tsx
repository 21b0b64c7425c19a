/*
 * Checks the share format directly and the rest through the opened page: polling and recovery,
 * choosing a report, and a refusal by Amazon. The page tests move the clock forward instead of
 * waiting for the refresh interval.
 */
import { expect, test } from "vitest";
import { openPage, type PageOptions } from "#testing/open-page.tsx";
import { formatShare } from "../search-term-reports.ts";

const openReports = (options?: PageOptions) => openPage("/market?tab=search-terms", options);

// Shares come as fractions or as percentages: 0.125 and 12.5 give the same text. The value 1
// counts as a fraction, so it means 100%.
test.each([
  [0.125, "12.5%"],
  [12.5, "12.5%"],
  [1, "100.0%"],
  [0, "0.0%"],
  [null, "Unknown"],
])("formats a share of %s as %s", (share, text) => {
  expect(formatShare(share)).toBe(text);
});

test("refetches a requested report until it's ready, and keeps the search after a failed refetch", async () => {
  const page = await openReports();
  // The leading space checks that the search is trimmed before it filters.
  await page.user.type(page.main.getByLabelText("Search rows"), " B0");
  await page.user.click(page.main.getByRole("button", { name: "Request search terms" }));
  await page.main.findByText(/^1 report is still processing/);

  // Only one request fails. The first 31 seconds pass the 30-second interval and hit the failure,
  // which removes the table; the next 31 reach a poll that succeeds. The text "match" appears only
  // with a search, so it proves that the search survived.
  page.control.fault({ path: "/keywords/reports", status: 400, times: 1 });
  await page.advanceTime(31_000);
  expect(page.main.queryByRole("table")).toBeNull();
  await page.advanceTime(31_000);
  page.main.getByRole("table", { name: "Search term rows" });
  page.main.getByText(/^(\d+) of \1 rows match\.$/);

  const requestCount = page.getRequests("GET /keywords/reports").length;
  // Covers two intervals, so an unchanged request count shows that polling has stopped.
  await page.advanceTime(61_000);
  expect(page.getRequests("GET /keywords/reports")).toHaveLength(requestCount);
});

test("clicking a report shows its rows, and says if some are left out", async () => {
  const page = await openReports({ role: "viewer" });
  expect(page.main.queryByRole("region", { name: "Request a report" })).toBeNull();
  await page.user.click(page.main.getByTitle(/^The first 60 of \d+ rows are kept$/));
  page.main.getByText(/the first 60 are kept here/);
});

test("Amazon's refusal is shown instead of a report", async () => {
  const page = await openReports({ workspace: "quiet" });
  page.main.getByText("No search term reports yet");
  // The blank entries after the comma must not stop the request.
  await page.user.type(page.main.getByLabelText("Your ASINs (up to 18)"), "b0sb000001, ,");
  await page.user.click(page.main.getByRole("button", { name: "Request Search Query Performance" }));
  await page.main.findByText("Not eligible");
  expect(page.getToasts().join()).toMatch(/Amazon refused the report/);
});
