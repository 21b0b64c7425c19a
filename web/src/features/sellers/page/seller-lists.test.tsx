/*
 * Checks how the seller lists behave when filters are invalid, pages vanish or data is missing.
 * The tests drive the real page, then compare what is on screen with the requests that were
 * recorded.
 */
import { fireEvent } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

const DIRECTORY = "/keepa/discover/sellers/directory";

test("the directory ignores invalid filters, and goes to the last page if the current one no longer exists", async () => {
  const page = await openPage("/sellers?tab=database");
  const getQueries = () => page.getRequests(`GET ${DIRECTORY}`).map(({ query }) => query);
  // One response claims 30 sellers and has no rows. At 50 per page that leaves only the first
  // page, so the list has to return there from page 2, where the normal data shows 120 again.
  page.control.fault({ path: DIRECTORY, status: 200, body: { items: [], total: 30 }, times: 1 });
  await page.user.click(page.main.getByLabelText("Next page"));
  await page.waitUntilSettled();
  page.main.getByText("1–50 of 120");

  fireEvent.change(page.main.getByLabelText("Minimum rating"), { target: { value: "abc" } });
  fireEvent.change(page.main.getByLabelText("Country"), { target: { value: "zz" } });
  await page.main.findByText("No sellers match these filters");
  // The whole query is compared, which proves that the unreadable rating was left out. The country
  // is still sent, in capitals.
  expect(getQueries().at(-1)).toEqual({ country: "ZZ", sort: "recent", page: "1", page_size: "50" });
});

test("without Keepa, the directory explains why it's empty", async () => {
  const page = await openPage("/sellers?tab=database", { workspace: "quiet" });
  page.main.getByText(/this workspace\. Keepa isn't connected to this workspace\. Meanwhile/);
});

test("the details close and reopen with their row, and invalid text only stops the request", async () => {
  const page = await openPage("/sellers?tab=observed");
  const changeMinProducts = async (value: string) => {
    fireEvent.change(page.main.getByLabelText("Minimum products"), { target: { value } });
    await page.waitUntilSettled();
  };
  // This label exists only in the details, so it shows whether they are open.
  const findDetails = () => page.main.queryByText("Featured Offers held");
  await page.user.click(page.main.getAllByLabelText(/^Show details for/)[0]!);
  await changeMinProducts("1,000");
  expect(findDetails()).toBeNull();
  await changeMinProducts("2.5");
  // The details return without another click, because the selected ID outlived the filter that hid
  // its row.
  expect(findDetails()).not.toBeNull();

  const count = page.main.getByText(/^\d+ sellers$/).textContent;
  await changeMinProducts("ten");
  expect(page.main.getByText(/^\d+ sellers$/).textContent).toBe(count);
  // "2.5" is sent as 3, and "ten" adds no request at all.
  expect(page.getRequests("GET /sellers").map(({ query }) => query.min_products)).toEqual([
    undefined,
    "1000",
    "3",
  ]);
});
