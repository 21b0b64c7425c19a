/*
 * Drives the rendered repricer page as a user would, and checks both the texts it shows and the
 * requests it sends. Setup in `beforeRender` runs before the first render, so the page already
 * finds the views, prices and settings that a test needs. A bare `getBy…` call is an assertion
 * too, because it throws unless exactly one element matches. Where the order of events matters, a
 * test holds a response back and releases it later.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * Returns the query of the newest dashboard request, or undefined if there was none. Its values
 * are strings, such as "50" for the limit.
 */
const getLastQuery = (page: OpenPage) => page.getRequests("GET /repricer/dashboard").at(-1)?.query;

/**
 * Waits after the click, so that the next assertion sees the finished result. Tests that have to
 * act while a request is still open click without this helper. The element may be typed as
 * undefined because callers pick it from a list by index.
 */
async function click(page: OpenPage, element: Element | undefined) {
  await page.user.click(element!);
  await page.waitUntilSettled();
}

test("applies the default view once, without filters that the service can't read", async () => {
  // "12,50" isn't readable as a number, so `price_min` must be absent from the request, while "
  // 90.50" only loses its space. `enabled: false` has to arrive as "false", because null, not
  // false, means that a filter is off.
  const config = {
    filters: { enabled: false, price_min: "12,50", price_max: " 90.50" },
    sort: { key: "quantity", dir: "desc" },
  };
  const page = await openPage("/repricer", {
    beforeRender: ({ callService }) =>
      callService("POST /repricer/views", { name: "Idle", is_default: true, config }),
  });
  expect(getLastQuery(page)).toEqual({
    enabled: "false",
    price_max: "90.50",
    sort: "quantity",
    dir: "desc",
    limit: "50",
    offset: "0",
  });

  // After the user sorts by another column, adding listings must not bring the default view back,
  // which would return the sort to "quantity".
  await click(page, page.main.getByText("Price", { selector: "th span" }));
  await click(page, page.main.getByText("Add stored listings"));
  expect(getLastQuery(page)?.sort).toBe("price");
  expect(page.main.queryByText("Idle")).toBeNull();
});

test("keeps the selection across pages, and goes back to the last page if the current one becomes empty", async () => {
  const config = { filters: { enabled: true } };
  const page = await openPage("/repricer", {
    beforeRender: ({ callService }) =>
      callService("POST /repricer/views", { name: "On", is_default: true, config }),
  });
  const { total } = await page.callService<RepricerDashboard>("GET /repricer/dashboard?enabled=true");
  // Pages count from 0. With 120 listings, the last page is ceil(120 / 50) - 1 = 2, and two clicks
  // on "Next page" lead there. The test needs more than 50 enabled listings, or there is no other
  // page for the selection to survive on.
  const lastPage = Math.ceil(total / 50) - 1;
  // The lookahead leaves out the header's checkbox, "Select every listing on this page", so index
  // 0 is the first row.
  await click(page, page.main.getAllByLabelText(/^Select (?!every)/)[0]);
  for (let i = 0; i < lastPage; i++) await click(page, page.main.getByLabelText("Next page"));
  await click(page, page.main.getByLabelText("Select every listing on this page"));
  await page.user.selectOptions(page.main.getByLabelText("Action"), "Turn repricing off");
  // All rows of the last page plus the one from the first page: with 120 listings, 120 - 100 + 1 =
  // 21.
  const selectedCount = total - lastPage * 50 + 1;
  await click(page, page.main.getByText(`Apply to ${selectedCount}`));
  expect(page.getToasts()).toEqual([`Updated ${selectedCount} listings.`]);
  // The edited listings no longer match the filter for enabled ones. Of 120, 99 remain, so offset
  // 100 has no rows and the page has to ask for offset 50 instead.
  expect(getLastQuery(page)?.offset).toBe(String((lastPage - 1) * 50));
});

test("warns that turning repricing on in bulk ends fixed prices", async () => {
  const page = await openPage("/repricer", {
    async beforeRender({ callService }) {
      // Gives one listing a fixed price without an end. It has to be among the first two rows that
      // the test selects below, or the note wouldn't say "1 of 2".
      const [first] = (await callService<RepricerDashboard>("GET /repricer/dashboard")).items;
      await callService(`POST /repricer/listings/${first!.settings_id}/manual-price`, {
        price: "20",
        until: null,
      });
    },
  });
  for (const row of [0, 1]) await click(page, page.main.getAllByLabelText(/^Select (?!every)/)[row]);
  await page.user.selectOptions(page.main.getByLabelText("Action"), "Turn repricing on");
  page.main.getByText("1 of 2 will no longer have a fixed price.");
  await click(page, page.main.getByText("Apply to 2"));
  expect(page.getToasts()).toEqual(["Updated 2 listings."]);
});

test("warns that turning repricing on in bulk doesn't reprice listings without limits", async () => {
  const page = await openPage("/repricer", {
    async beforeRender({ callService }) {
      const { items } = await callService<RepricerDashboard>("GET /repricer/dashboard?limit=500");
      // Looks for a listing with neither limit among up to 500, as it may not be on the first
      // page. The default view then searches for its SKU, so that selecting the whole page selects
      // just this listing.
      const listingWithoutLimits = items.find(({ min_price, max_price }) => !min_price && !max_price)!;
      const config = { filters: { q: listingWithoutLimits.sku } };
      await callService("POST /repricer/views", { name: "Bare", is_default: true, config });
    },
  });
  await click(page, page.main.getByLabelText("Select every listing on this page"));
  // The note depends on the chosen action, so the selection alone must not bring up the warning.
  expect(page.main.queryByText(/won't be repriced yet/)).toBeNull();
  await page.user.selectOptions(page.main.getByLabelText("Action"), "Turn repricing on");
  page.main.getByText(/^1 of 1 won't be repriced yet/);
});

test("asks before setting a max that is far too low on several listings", async () => {
  const page = await openPage("/repricer");
  for (const row of [0, 1]) await click(page, page.main.getAllByLabelText(/^Select (?!every)/)[row]);
  await page.user.selectOptions(page.main.getByLabelText("Action"), "Set min / max");
  await page.user.type(page.main.getByLabelText("Min"), "0.40");
  await page.user.type(page.main.getByLabelText("Max"), "0.50");
  await click(page, page.main.getByText("Apply to 2"));
  // The max of 0.50 is compared with the highest current price of the selected listings. Until the
  // user confirms the low price, no bulk request may go out.
  expect(page.getRequests("POST /repricer/listings/bulk")).toEqual([]);
  await click(page, screen.getByText("Set $0.50"));
  expect(page.getToasts()).toEqual(["Updated 2 listings."]);
});

test("ignores the check of an earlier text, and applies the text that was checked", async () => {
  const page = await openPage("/repricer");
  const { sku } = (await page.callService<RepricerDashboard>("GET /repricer/dashboard")).items[0]!;
  await page.user.click(page.main.getByText("Bulk edit CSV"));
  const paste = (value: string) =>
    fireEvent.change(screen.getByLabelText("Or paste it"), { target: { value } });
  const getCheckButton = () => screen.getByText("Check the rows", { selector: "button" });

  paste(`sku,min\n${sku},1`);
  // Holds the answer to the first check, so that the text can change while that check is still
  // open. The click after this doesn't use `click`, which would wait for the page to settle.
  const heldPreview = page.holdResponse("POST /repricer/listings/csv/preview");
  await page.user.click(getCheckButton());
  // The max is in quotes because it contains a comma, and is expected to be read as 1000.00. The
  // second row has an unknown SKU, which leaves one row to apply.
  const csv = `SKU,Min,Max\n${sku},2,"$1,000"\nNOPE,1,2`;
  paste(csv);
  await heldPreview.release();
  await click(page, getCheckButton());
  screen.getByText("Min price: 2.00 · Max price: 1000.00");
  screen.getByText("No repriced listing on this channel has this SKU");

  await click(page, screen.getByText("Apply 1 rows"));
  // The request carries the whole pasted text, including the row that can't be applied, and it
  // must be the second text rather than the one from the held check.
  expect(page.getRequests("POST /repricer/listings/csv/apply").map(({ body }) => body)).toEqual([
    { csv, channel: "amazon" },
  ]);
  screen.getByText("Updated (2)");
});

test("guides a workspace without repriced listings to its first ones", async () => {
  const page = await openPage("/repricer", { workspace: "europe" });
  page.main.getByText(/New Amazon listings get “Win the Buy Box”/);
  await click(page, page.main.getByText("Add stored listings"));
  page.main.getByLabelText("Repricer summary");
  expect(page.main.queryByText("Waiting to run")).toBeNull();
});

test("shows how many listings have repricing on, but no min or max", async () => {
  let missingLimitCount = 0;
  const page = await openPage("/repricer", {
    workspace: "europe",
    async beforeRender({ callService }) {
      await callService("POST /repricer/listings/sync");
      const { items } = await callService<RepricerDashboard>("GET /repricer/dashboard?limit=500");
      const settings_ids = items.map(({ settings_id }) => settings_id);
      await callService("POST /repricer/listings/bulk", { settings_ids, action: "enable" });
      // Either missing limit counts here. Every fetched listing has just been turned on, so this
      // number should match the one in the summary.
      missingLimitCount = items.filter(({ min_price, max_price }) => !min_price || !max_price).length;
    },
  });
  // With a count of 0 the summary leaves the text out, so the test data must contain at least one
  // such listing.
  expect(missingLimitCount).toBeGreaterThan(0);
  page.main.getByText(`${missingLimitCount} lack min or max`);
});

test("a viewer can't change anything", async () => {
  const page = await openPage("/repricer", { role: "viewer" });
  page.main.getByText(/Your role can view the repricer/);
  // The single null is the missing CSV button. The spread adds an element for each selection
  // checkbox, so the array equals [null] only if there are none.
  expect([page.main.queryByText("Bulk edit CSV"), ...page.main.queryAllByLabelText(/^Select /)]).toEqual([
    null,
  ]);
});

test("doesn't call an owner a viewer if the workspace can't be loaded", async () => {
  const page = await openPage("/repricer", {
    // If `/me` fails, the role is unknown, and the page must not claim that it only allows
    // viewing.
    beforeRender: ({ control }) => control.fault({ path: "/me", status: 500 }),
  });
  expect(page.main.queryByText(/Your role can view the repricer/)).toBeNull();
});

test("doesn't show automatic repricing as running while Amazon is disconnected", async () => {
  const page = await openPage("/repricer", {
    // The setting stays on while the connection is revoked, so the badge has to look at both.
    async beforeRender({ callService }) {
      await callService("PUT /repricer/automation", { enabled: true });
      await callService("POST /integrations/amazon_spapi/revoke");
    },
  });
  await click(page, page.main.getByText("Automatic repricing is waiting for Amazon"));
  screen.getByText("Connect your Amazon seller account first.");
});

test("says if automatic repricing doesn't run for the workspace yet after it is turned on", async () => {
  const page = await openPage("/settings/repricer", {
    beforeRender: ({ control }) => control.flip({ "repricer.schedule": "waiting" }),
  });
  await click(page, page.main.getByRole("switch", { name: "Automatic repricing" }));
  expect(page.getToasts()).toEqual([expect.stringContaining("aren't switched on for your workspace yet")]);
});

test.each([
  [false, "Nothing is sent to Amazon."],
  [true, "enabled listings get new prices from their strategy."],
])("figures and bulk edits say what is sent (automatic repricing: %s)", async (enabled, words) => {
  const page = await openPage("/repricer", {
    beforeRender: ({ callService }) => callService("PUT /repricer/automation", { enabled }),
  });
  // `queryAllByText` returns an empty list instead of throwing, so one assertion covers both
  // cases.
  expect(page.main.queryAllByText("Waiting to run")).toHaveLength(enabled ? 0 : 1);
  await click(page, page.main.getAllByLabelText(/^Select (?!every)/)[0]);
  expect(page.main.getByText(/^Use one strategy/).textContent).toContain(words);
  await click(page, page.main.getByText("Bulk edit CSV"));
  expect(screen.getByText(/^Columns: sku/).textContent).toContain(words);
});

test("turning repricing off in bulk works while it is still being turned on", async () => {
  const page = await openPage("/repricer");
  await click(page, page.main.getByLabelText("Select every listing on this page"));
  // Keeps the first request, "Turn repricing on", open while the second is sent. The Apply button
  // must therefore be blocked per action and not for every bulk edit.
  const turningOn = page.holdResponse("POST /repricer/listings/bulk");
  for (const action of ["Turn repricing on", "Turn repricing off"]) {
    await page.user.selectOptions(screen.getByLabelText("Action"), action);
    await page.press(/^Apply to/);
  }
  await turningOn.release();
  const { items } = await page.callService<RepricerDashboard>("GET /repricer/dashboard");
  // Turning off was the user's last choice, so it must win even though the first answer arrives
  // after it was requested.
  expect(items.filter(({ enabled }) => enabled)).toEqual([]);
});
