/*
 * Exercises the tracking page as a user would, by opening it at a URL, clicking and typing, then
 * checking the screen and the requests sent. Responses can be made to fail or be held back through
 * the page helper, which is how the tests reach failures and late answers. Each test opens its own
 * page, so none depends on what another one selected or changed.
 */
import { screen, within } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { HOUR_MS, MINUTE_MS } from "#shared/durations.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

const BULK_REQUEST = "POST /keepa/competitors/bulk";

/**
 * For clicks whose effects must be complete before the next step. Tests click directly where no
 * such wait is needed.
 */
async function press(page: OpenPage, element: HTMLElement) {
  await page.user.click(element);
  await page.waitUntilSettled();
}

it("without Keepa, requests no data and explains why", async () => {
  const page = await openPage("/competitors?tab=changes", { workspace: "quiet" });
  page.main.getByText("No storefront changes to show");
  page.main.getByText(/Keepa isn't connected to this workspace\. Track the sellers/);
  expect([page.getRequests("GET */events"), screen.queryByText("Analyze a storefront…")]).toEqual([[], null]);
});

it("changes the selected sellers, and keeps the dialog and the selection if that fails", async () => {
  const page = await openPage("/competitors?tab=sellers");
  // The negative lookahead skips the "Select all" checkbox, which would otherwise be the first
  // match and select every seller.
  for (const box of page.main.getAllByLabelText(/^Select (?!all)/).slice(0, 2)) await page.user.click(box);
  await page.user.click(within(screen.getByRole("toolbar", { name: "Bulk actions" })).getByText("Tags"));
  await page.user.click(screen.getByText("Add tags…"));
  await page.user.type(screen.getByRole("textbox", { name: "Tags" }), "a, b,,a");
  // Fails one request only, so the first "Apply" shows the failure and the second one succeeds
  // with the same dialog and selection.
  page.control.fault({ path: "/keepa/competitors/bulk", status: 500, times: 1 });
  await press(page, screen.getByText("Apply"));
  screen.getByText("2 selected");

  await press(page, screen.getByText("Apply"));
  // Index 1 is the retry. The typed "a, b,,a" is trimmed and loses its empty entry, but the
  // repeated "a" is still sent.
  expect(page.getRequests(BULK_REQUEST)[1]!.body).toMatchObject({
    action: "add_tags",
    tags: ["a", "b", "a"],
  });
  expect([page.getToasts().at(-1), screen.queryByText("2 selected")]).toEqual(["Updated 2 sellers", null]);
});

it("a late response doesn't affect what was selected and opened since", async () => {
  const page = await openPage("/competitors?tab=sellers");
  const [first, second] = page.main.getAllByLabelText(/^Select (?!all)/);
  await page.user.click(first!);
  await page.user.click(screen.getByText("Alert preferences"));
  await page.user.clear(screen.getByLabelText("Notifications per day"));
  await page.user.keyboard("7");
  // Has to be in place before "Apply" is pressed, or the response would arrive before the second
  // seller is selected.
  const heldResponse = page.holdResponse(BULK_REQUEST);
  await press(page, screen.getByText("Apply 1 change"));
  await page.user.click(screen.getByText("Cancel"));
  await page.user.click(second!);
  await page.user.click(screen.getByText("Alert preferences"));
  // Both checkboxes have been clicked by now. After the release, one seller must remain selected
  // and the dialog opened in the meantime must still be there.
  await heldResponse.release();
  screen.getByText("Alert preferences for 1 seller");
  await page.user.keyboard("{Escape}");
  screen.getByText("1 selected");
});

it("reopens a seller's details after a search that hid it, and closes them when it's removed", async () => {
  const page = await openPage("/competitors?tab=sellers");
  // Looks the panel up again on every call, because it disappears and returns during the test and
  // an element kept from earlier would be stale.
  const getPanel = () => document.querySelector<HTMLElement>("[data-slot=inspector]");
  await press(page, page.main.getAllByText("Monitoring")[0]!);
  const name = getPanel()!.getAttribute("aria-label");
  await page.user.type(screen.getByLabelText("Search tracked sellers"), "zz");
  await page.main.findByText("No tracked sellers match");
  // Nothing is clicked to reopen the panel: clearing the search has to bring it back by itself.
  await press(page, screen.getByLabelText("Clear the search"));

  await page.user.click(within(getPanel()!).getByText("Stop tracking"));
  await press(
    page,
    within(screen.getByRole("dialog", { name: `Stop tracking ${name}?` })).getByText("Stop tracking"),
  );
  expect([page.getToasts(), getPanel()]).toEqual([["Stopped tracking 1 seller"], null]);
});

it("immediately removes alerts from the bell when their sellers are no longer tracked", async () => {
  const page = await openPage("/competitors?tab=sellers");
  // Reads the number from the text of the bell, whose label starts with "Notifications: ".
  const getUnreadCount = () => Number(screen.getByLabelText(/^Notifications: /).textContent);
  const previousCount = getUnreadCount();
  await page.user.click(page.main.getByLabelText(/^Select all/));
  await page.user.click(screen.getByRole("button", { name: "Remove" }));
  await press(page, within(screen.getByRole("dialog")).getByText("Stop tracking"));
  expect(getUnreadCount()).toBeLessThan(previousCount);
});

it("only sends edited preferences, and a cleared number doesn't leave a leading zero", async () => {
  const page = await openPage("/competitors?tab=alerts");
  await page.user.click(page.main.getByText(/^Edit preferences for all/));
  const limit = screen.getByLabelText<HTMLInputElement>("Notifications per day");
  await page.user.clear(limit);
  await page.user.keyboard("7");
  // Typing 7 after clearing must give "7", not "07".
  expect(limit.value).toBe("7");
  await page.user.click(screen.getByText("Cancel"));
  await page.user.click(page.main.getByText(/^Edit preferences for all/));
  // The edit made before "Cancel" is still there on reopening, which is why one change can be
  // applied without typing again.
  await press(page, screen.getByText("Apply 1 change"));
  // `toEqual` rejects extra keys in `prefs`, so sending an unedited preference fails the test.
  expect(page.getRequests(BULK_REQUEST)[0]!.body).toEqual({
    ids: expect.any(Array),
    action: "set_prefs",
    tags: [],
    prefs: { max_notifications_per_day: 7 },
  });
});

it.each(["sellers", "status"])(
  "doesn't call a check overdue that ran while the page was open: %s",
  async (tab) => {
    const page = await openPage(`/competitors?tab=${tab}`);
    // Setting the system time moves the clock without running timers. The minute that follows
    // matches the page's polling interval of 60,000 ms, giving it a chance to refresh.
    vi.setSystemTime(Date.now() + 12 * HOUR_MS);
    await page.advanceTime(MINUTE_MS);
    expect(page.main.queryAllByText("Overdue")).toEqual([]);
  },
);

it("shows the saved budget if the service has lowered it", async () => {
  const page = await openPage("/competitors?tab=alerts");
  const budget = page.main.getByLabelText<HTMLInputElement>(/^Daily storefront monitoring budget/);
  // The service answers 10,000 to a request for 15,000, so the field has to take the value from
  // the response, not the one typed.
  const body = { storefront_daily_tokens: 10_000, max_storefront_daily_tokens: 10_000, clamped: true };
  page.control.fault({ method: "PUT", path: "/keepa/competitors/settings", status: 200, body });
  await page.user.clear(budget);
  await page.user.keyboard("15000{Enter}");
  await page.waitUntilSettled();
  expect([page.getToasts(), budget.value]).toEqual([
    ["Saved as 10,000 tokens a day: the most this workspace can use."],
    "10000",
  ]);
});

it("doesn't show a number of sellers if they couldn't be loaded", async () => {
  const page = await openPage("/competitors?tab=alerts", {
    // The fault is set before rendering because the sellers are requested as soon as the page
    // opens.
    beforeRender: ({ control }) => control.fault({ path: "/keepa/competitors", status: 500 }),
  });
  page.main.getByText("Couldn't load your tracked sellers");
  expect(page.main.queryByText(/^Edit preferences for all/)).toBeNull();
});

it("a viewer can't change anything", async () => {
  const page = await openPage("/competitors", { role: "viewer" });
  // `getAllByText` throws if a text isn't found, so a missing button fails the test instead of
  // passing as disabled.
  const buttons = ["Track a seller", "Add sellers in bulk", "Save as lead"].flatMap((text) =>
    page.main.getAllByText<HTMLButtonElement>(text),
  );
  expect(buttons.filter(({ disabled }) => !disabled)).toEqual([]);
});
